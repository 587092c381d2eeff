/*
 * Has ElevenLabs read a text aloud, and lists the voices and models of an account. Speech is asked
 * for at 44,100 samples a second first and at 24,000 if the key's plan doesn't allow that. Which
 * keys those are is kept in belowPro, shared by all calls while the app runs. Every request goes
 * through call, whose CloudError carries the status and the words by which a refusal over the plan
 * is told from others.
 */
import type { EngineModel, EngineVoice } from "../engines/engine"
import { engine, speedOf } from "../engines/engines"
import {
  asRecord,
  asRecords,
  asText,
  type CloudAudio,
  CloudError,
  type CloudRequest,
  call,
  type Fetch,
  joined,
  postJson,
  readBytes,
  readJson,
} from "./call"

const API = "https://api.elevenlabs.io"
const VOICE_PAGES = 10
/**
 * Categories of voices that count as the user's own; any other, such as "premade", doesn't.
 */
const OWN = ["cloned", "generated", "professional"]

/** Keys whose plan lacks the better sound. Asking for it again would cost a refusal each time. */
const belowPro = new Set<string>()

export async function elevenSpeak(fetch: Fetch, request: CloudRequest): Promise<CloudAudio> {
  const { key = "" } = request
  if (!belowPro.has(key)) {
    try {
      return await speakAt(44_100, fetch, request)
    } catch (error) {
      // A 403 can also mean a bad key, so the service's own words decide. The hint that call adds
      // to a 403 has neither "tier" nor "plan" in it, and so can't match by itself.
      const isPlan = error instanceof CloudError && error.status === 403 && /tier|plan/i.test(error.message)
      if (!isPlan) throw error
      belowPro.add(key)
    }
  }
  // Outside the try, so a refusal at this rate goes to the caller.
  return speakAt(24_000, fetch, request)
}

async function speakAt(rate: number, fetch: Fetch, request: CloudRequest): Promise<CloudAudio> {
  const { text, voice, model, language, previous, next, speed, key, signal } = request
  // The newest model reads the language and the mood from the text itself.
  const around = model.includes("v3") ? {} : { language_code: language, previous_text: previous, next_text: next }
  // Context that is undefined disappears when the body is made into JSON.
  const body = { text, model_id: model, ...around, voice_settings: { speed: speedOf(engine("elevenlabs"), speed) } }
  const bytes = await call(
    { service: "ElevenLabs", fetch, key, signal },
    `${API}/v1/text-to-speech/${encodeURIComponent(voice)}?output_format=pcm_${rate}`,
    postJson(headers(key), body),
    readBytes,
  )
  // The bytes are samples without a header, so the rate has to travel with them or they couldn't
  // be played at the right speed.
  return { bytes, raw: { rate } }
}

export async function elevenVoices(fetch: Fetch, key: string, signal?: AbortSignal): Promise<EngineVoice[]> {
  const voices: EngineVoice[] = []
  let token: string | undefined
  for (let page = 0; page < VOICE_PAGES; page++) {
    const query = new URLSearchParams({ page_size: "100", ...(token && { next_page_token: token }) })
    const answer = asRecord(await get(fetch, `/v2/voices?${query}`, key, signal))
    voices.push(...asRecords(answer.voices).map(voiceOf))
    token = asText(answer.next_page_token)
    // Going on without a token would fetch the first page again.
    if (!answer.has_more || !token) break
  }
  return voices
}

function voiceOf(entry: Record<string, unknown>): EngineVoice {
  // Labels may be missing, which leaves all of these undefined. An empty descriptive gives way to
  // description, and joined skips whatever is still empty.
  const { gender, accent, age, descriptive, description, use_case } = asRecord(entry.labels)
  return {
    id: String(entry.voice_id),
    name: asText(entry.name) ?? String(entry.voice_id),
    gender: gender === "female" || gender === "male" ? gender : undefined,
    description: joined([accent, age, descriptive || description, use_case], ", "),
    previewUrl: asText(entry.preview_url),
    own: OWN.includes(String(entry.category)),
  }
}

/** Those of the account that read text aloud, the newest first. */
export async function elevenModels(fetch: Fetch, key: string, signal?: AbortSignal): Promise<EngineModel[]> {
  // The answer is itself the array, not a record around one. Models that need alpha access are
  // left out even if they can read text.
  return asRecords(await get(fetch, "/v1/models", key, signal))
    .filter((model) => model.can_do_text_to_speech === true && !model.requires_alpha_access)
    .map(({ model_id, name }) => ({ id: String(model_id), label: asText(name) ?? String(model_id) }))
}

const get = (fetch: Fetch, path: string, key: string, signal?: AbortSignal) =>
  call({ service: "ElevenLabs", fetch, key, signal }, `${API}${path}`, { headers: headers(key) }, readJson)

const headers = (key = "") => ({ "xi-api-key": key })
