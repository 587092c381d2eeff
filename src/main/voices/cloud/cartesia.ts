/*
 * Has Cartesia read a text aloud, and lists the voices that a key can use. Both requests go
 * through call, which limits their time and turns failures into sentences, so nothing is caught
 * here. Speech comes back as a whole WAV file, voices as pages of loose records that voiceOf
 * brings into the app's form.
 */
import type { EngineVoice } from "../engines/engine"
import { engine, speedOf } from "../engines/engines"
import {
  asRecord,
  asRecords,
  asText,
  type CloudAudio,
  type CloudRequest,
  call,
  type Fetch,
  joined,
  postJson,
  readBytes,
  readJson,
} from "./call"

const API = "https://api.cartesia.ai"
/**
 * Ends the paging even if the service keeps promising more.
 */
const VOICE_PAGES = 20
const GENDERS: Record<string, EngineVoice["gender"]> = { feminine: "female", masculine: "male" }

export async function cartesiaSpeak(fetch: Fetch, request: CloudRequest): Promise<CloudAudio> {
  const { text, voice, model, speed, key, signal } = request
  // Only the part before the region is sent: "en-GB" becomes "en". An empty language leaves the
  // field out of the body.
  const [language] = request.language.split(/[-_]/)
  const body = {
    model_id: model,
    transcript: text,
    voice: { id: voice },
    ...(language && { language }),
    output_format: { container: "wav", encoding: "pcm_s16le", sample_rate: 44_100 },
    generation_config: { speed: speedOf(engine("cartesia"), speed) },
  }
  const cloud = { service: "Cartesia", fetch, key, signal }
  return { bytes: await call(cloud, `${API}/tts/bytes`, postJson(headers(key), body), readBytes) }
}

export async function cartesiaVoices(fetch: Fetch, key: string, signal?: AbortSignal): Promise<EngineVoice[]> {
  const voices: EngineVoice[] = []
  let cursor: string | undefined
  for (let page = 0; page < VOICE_PAGES; page++) {
    const query = new URLSearchParams({
      limit: "100",
      "expand[]": "preview_file_url",
      ...(cursor && { starting_after: cursor }),
    })
    const cloud = { service: "Cartesia", fetch, key, signal }
    const answer = asRecord(await call(cloud, `${API}/voices?${query}`, { headers: headers(key) }, readJson))
    voices.push(...asRecords(answer.data).map(voiceOf))
    cursor = asText(answer.next_page)
    // Without a cursor the next request would fetch the first page again and add its voices twice.
    if (!answer.has_more || !cursor) break
  }
  return voices
}

function voiceOf(entry: Record<string, unknown>): EngineVoice {
  // The first accent's locale is more exact than the plain language, so "en-GB" wins over "en".
  const [accent] = asRecords(entry.accents)
  return {
    id: String(entry.id),
    name: asText(entry.name) ?? String(entry.id),
    gender: GENDERS[String(entry.gender)],
    language: asText(accent?.locale) ?? asText(entry.language),
    description: joined([entry.tagline, entry.description], ". "),
    previewUrl: asText(entry.preview_file_url),
    own: entry.is_owner === true,
  }
}

const headers = (key = "") => ({ authorization: `Bearer ${key}`, "cartesia-version": "2026-08-14" })
