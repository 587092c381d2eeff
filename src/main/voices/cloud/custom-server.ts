/*
 * Speaks through a server whose address the user gives, and asks it for its voices. Speech fails
 * with the sentences of call, but a list of voices that can't be had is just empty, since such a
 * server need not offer one. The address is trimmed before a path is added, and a key is sent only
 * if there is one.
 */
import type { EngineVoice } from "../engines/engine"
import {
  asRecord,
  asText,
  type CloudAudio,
  type CloudRequest,
  call,
  type Fetch,
  postJson,
  readBytes,
  readJson,
} from "./call"

// Any server of the user's own that reads text as OpenAI's does. Its address ends in the version, such as "/v1".

const SERVICE = "The custom server"

export async function openaiSpeak(fetch: Fetch, request: CloudRequest): Promise<CloudAudio> {
  const { text, voice, model, speed, key, url = "", signal } = request
  const body = { model, voice, input: text, response_format: "wav", speed }
  const cloud = { service: SERVICE, fetch, key, signal }
  return { bytes: await call(cloud, `${baseOf(url)}/audio/speech`, postJson(headers(key), body), readBytes) }
}

/** Servers list their voices in one of two places, or nowhere. */
export async function customVoices(
  fetch: Fetch,
  url: string,
  key?: string,
  signal?: AbortSignal,
): Promise<EngineVoice[]> {
  for (const path of ["/audio/voices", "/voices"]) {
    const cloud = { service: SERVICE, fetch, key, signal }
    // A refusal or an unreadable answer leaves undefined, so the next path gets its turn. Only a
    // cancellation goes on to the caller.
    const answer = await call(cloud, `${baseOf(url)}${path}`, { headers: headers(key) }, readJson).catch((error) => {
      if (signal?.aborted) throw error
    })
    const { voices, data } = asRecord(answer)
    // The list may be the answer itself or stand under voices or data. The first array counts, and
    // if it yields no voice the next path is tried.
    const found = [answer, voices, data].find(Array.isArray)?.flatMap(voiceOf) ?? []
    if (found.length > 0) return found
  }
  return []
}

function voiceOf(entry: unknown): EngineVoice[] {
  const { id, voice_id, name } = asRecord(entry)
  // An entry may be a bare string, which then serves as both id and name. A record with none of
  // these fields gives no voice.
  const known = asText(entry) ?? asText(id) ?? asText(voice_id) ?? asText(name)
  return known ? [{ id: known, name: asText(name) ?? known }] : []
}

/**
 * An address that ends in "/v1/" becomes "/v1", so that adding a path doesn't double the slash.
 */
const baseOf = (url: string) => url.trim().replace(/\/+$/, "")
const headers = (key?: string): Record<string, string> => (key ? { authorization: `Bearer ${key}` } : {})
