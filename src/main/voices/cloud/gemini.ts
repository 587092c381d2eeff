/*
 * Has Gemini read a text aloud through one JSON request, and takes the sound out of the steps of
 * its answer. Since a successful answer may hold no sound, that case gets an error of its own
 * here, beside those of call.
 */
import {
  asRecord,
  asRecords,
  asText,
  type CloudAudio,
  CloudError,
  type CloudRequest,
  call,
  type Fetch,
  postJson,
  readJson,
} from "./call"

const API = "https://generativelanguage.googleapis.com"

/** It takes the language from the text, and has one speed. */
export async function geminiSpeak(fetch: Fetch, request: CloudRequest): Promise<CloudAudio> {
  const { text, voice, model, key = "", signal } = request
  const body = {
    model,
    input: [{ type: "user_input", content: [{ type: "text", text }] }],
    response_format: { type: "audio", mime_type: "audio/wav" },
    generation_config: { speech_config: [{ voice }] },
  }
  const answer = await call(
    { service: "Gemini", fetch, key, signal },
    `${API}/v1beta/interactions`,
    postJson({ "x-goog-api-key": key }, body),
    readJson,
  )
  // Other steps, such as a thought, and texts beside the sound are passed over. Missing or odd
  // parts count as empty lists.
  const sounds = asRecords(asRecord(answer).steps)
    .filter(({ type }) => type === "model_output")
    .flatMap(({ content }) => asRecords(content))
    .flatMap(({ type, data }) => (type === "audio" && asText(data)) || [])
  // Where there are several sounds, the last one counts.
  const last = sounds.at(-1)
  if (!last) throw new CloudError("Gemini returned no audio. Try again, or rephrase the text.")
  return { bytes: Buffer.from(last, "base64") }
}
