/*
 * Runs a small HTTP server that plays the speech services for the tests. A request that goes
 * through the returned fetch loses its https host and lands here with its path, headers and body
 * intact. The server records it in asked, then lets the test's answer function decide, and falls
 * back to answerOf if that gives undefined. Two special answers misbehave on purpose, one by
 * breaking off and one by never ending. Whoever starts the server has to close it.
 */
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { encodeWav } from "../../sound/effects/wav"
import type { Fetch } from "./call"

/** Half a second of a steady tone. */
export const TONE = new Float32Array(22_050).map((_, i) => 0.2 * Math.sin(i / 20))

const wav = () => Buffer.from(encodeWav([TONE], 44_100))
/**
 * Half a second of 16-bit samples: a rate of 24,000 gives 12,000 samples, or 24,000 bytes.
 */
const pcm = (rate: number) => Buffer.from(new Int16Array(rate / 2).fill(4000).buffer)

/**
 * One MiB, so that an endless answer passes the limit of 256 MiB in few writes.
 */
const NOISE = Buffer.alloc(1 << 20, 7)

export interface Asked {
  method: string
  /**
   * With the query, as the request line has it.
   */
  path: string
  headers: Record<string, string | string[] | undefined>
  body: Record<string, unknown>
}

/** Answers in the place of a request; none leaves it to the service. */
type Answer = { status: number; body: string | object } | "cut" | "endless" | undefined

/** All services that read text aloud, as they document it, on one port of this machine; their keys are "good" and "free". */
export async function startTestServices() {
  const asked: Asked[] = []
  // The handler looks answer up at each request, and the object returned below is this same one,
  // so a test can replace the function at any time.
  const services = { answer: (_request: Asked): Answer => undefined }
  const server = createServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk)
    const text = Buffer.concat(chunks).toString()
    const { method = "", url: path = "", headers } = request
    // A GET has no body and is recorded with an empty record.
    const call = { method, path, headers, body: text ? JSON.parse(text) : {} }
    asked.push(call)
    const own = services.answer(call)
    if (own === "cut") {
      // Promises far more than the four bytes that follow, so the client can tell that the answer
      // was cut. The short wait lets the headers and those bytes get out first.
      response.writeHead(200, { "content-length": "100000" })
      response.write("RIFF")
      setTimeout(() => response.destroy(), 20)
      return
    }
    if (own === "endless") {
      response.writeHead(200)
      // Writes until the buffer is full, and goes on at each drain. Once the client hangs up the
      // response is destroyed, which ends the loop.
      const more = () => {
        while (!response.destroyed && response.write(NOISE));
      }
      response.on("drain", more)
      return more()
    }
    const { status, body } = own ?? answerOf(call)
    // Bytes and strings are sent as they are, and anything else as JSON.
    const isBytes = Buffer.isBuffer(body)
    response.writeHead(status, { "content-type": isBytes ? "audio/wav" : "application/json" })
    response.end(isBytes || typeof body === "string" ? body : JSON.stringify(body))
  })
  // Port 0 lets the system pick a free one, so the address is known only after this.
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  // Only https addresses are turned round. The user's own server is given by its http address,
  // which already leads here.
  const reach: Fetch = (url, init) => fetch(url.replace(/^https:\/\/[^/]+/, address), init)
  return Object.assign(services, {
    asked,
    address,
    fetch: reach,
    close: () => new Promise((closed) => server.close(closed)),
  })
}

function answerOf({ path, headers }: Asked): { status: number; body: string | object } {
  const url = new URL(path, "http://x")
  // Each service has its own header for the key. The check below looks for the word anywhere in
  // it, so "Bearer good" passes too.
  const key = String(headers["xi-api-key"] ?? headers["x-goog-api-key"] ?? headers.authorization ?? "")
  // The user's own server works without a key, so its paths are let through.
  if (!/good|free/.test(key) && !url.pathname.startsWith("/own")) {
    return { status: 401, body: { detail: { status: "invalid_api_key", message: `Invalid API key ${key}` } } }
  }
  if (url.pathname.startsWith("/v1/text-to-speech/")) {
    const format = url.searchParams.get("output_format")!
    // The word "tier" in this message is what makes elevenSpeak fall back to the lower rate.
    if (format === "pcm_44100" && key === "free") {
      const message = "Output format pcm_44100 is only available on the Pro tier and above"
      return { status: 403, body: { detail: { status: "output_format_not_allowed", message } } }
    }
    return { status: 200, body: pcm(Number(format.replace("pcm_", ""))) }
  }
  if (url.pathname === "/v1beta/interactions") {
    // The text and the thought around the sound are there to be skipped by geminiSpeak.
    const content = [
      { type: "text", text: "Sure." },
      { type: "audio", mime_type: "audio/wav", data: wav().toString("base64") },
    ]
    return { status: 200, body: { steps: [{ type: "thought" }, { type: "model_output", content }] } }
  }
  if (url.pathname === "/v2/voices") return { status: 200, body: elevenPage(url.searchParams.get("next_page_token")) }
  if (url.pathname === "/v1/models") return { status: 200, body: ELEVEN_MODELS }
  if (url.pathname === "/voices") return { status: 200, body: cartesiaPage(url.searchParams.get("starting_after")) }
  // Serves both Cartesia's speech and that of the user's own server, whose path ends in
  // /audio/speech.
  if (/\/(tts\/bytes|audio\/speech)$/.test(url.pathname)) return { status: 200, body: wav() }
  // Here detail is a plain string and not a record, a second form that call has to read. The voice
  // lists of the user's own server end here unless a test answers them.
  return { status: 404, body: { detail: "Not Found" } }
}

/**
 * Two pages: a request without a token gets the first, and any token gets the last. The second
 * voice has empty labels and no preview.
 */
const elevenPage = (token: string | null) =>
  token
    ? { voices: [{ voice_id: "b", name: "Mine", category: "cloned", labels: {} }], has_more: false }
    : {
        voices: [
          {
            voice_id: "a",
            name: "George",
            category: "premade",
            labels: { gender: "male", accent: "british", age: "middle aged", use_case: "narration" },
            preview_url: "https://example.com/a.mp3",
          },
        ],
        has_more: true,
        next_page_token: "2",
      }

/**
 * Only the first may be offered: the second can't read text, and the third can but needs alpha
 * access.
 */
const ELEVEN_MODELS = [
  { model_id: "eleven_v4", name: "v4", can_do_text_to_speech: true },
  { model_id: "eleven_sts", name: "Speech to speech", can_do_text_to_speech: false },
  { model_id: "eleven_next", name: "Next", can_do_text_to_speech: true, requires_alpha_access: true },
]

/**
 * Paged like the list above, but with the cursor under next_page. The first voice has an accent
 * that is more exact than its language; the second has none, and no owner mark.
 */
const cartesiaPage = (cursor: string | null) =>
  cursor
    ? { data: [{ id: "y", name: "Ben", gender: "masculine", language: "de" }], has_more: false }
    : {
        data: [
          {
            id: "x",
            name: "Ada",
            gender: "feminine",
            language: "en",
            accents: [{ locale: "en-GB" }],
            tagline: "Calm guide",
            is_owner: true,
          },
        ],
        has_more: true,
        next_page: "x",
      }
