// One request to a service that reads text aloud with the user's own key, and what to say when it fails.

import { canceled, Failure, type FailureCode } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import { reasonOf } from "../../../shared/text/plain-words"
import { timeLimit } from "../../processes/time-limit"

const TIMEOUT_MS = 120_000
const DETAIL_MAX = 300
/** A piece of a script is read in ten minutes at most, which fit in here in any form. */
const MOST_BYTES = 256 * 1024 * 1024

export type Fetch = (address: string, init?: RequestInit) => Promise<Response>

/** A piece of a script to be read. */
export interface CloudRequest {
  text: string
  /** The service's own id. */
  voice: string
  /** Empty where there is none to choose. */
  model: string
  language: string
  /** 1 is normal. */
  speed: number
  /** The pieces around it, by which a voice can keep its intonation. */
  previous?: string
  next?: string
  key?: string
  /** The address of the user's own server. */
  url?: string
  signal?: AbortSignal
}

export interface CloudAudio {
  bytes: Uint8Array
  /** Set where the bytes are bare samples of one channel, 16 bits each. */
  raw?: { rate: number }
}

/** A service didn't do what it was asked for. The sentence is for whoever asked. */
export class CloudError extends Failure {
  constructor(
    message: string,
    code: FailureCode = "failed",
    /** The answer's, where the service refused. */
    readonly status?: number,
  ) {
    super(code, message)
  }
}

export interface CloudCall extends Pick<CloudRequest, "key" | "signal"> {
  /** As sentences call it. */
  service: string
  fetch: Fetch
}

/** Asks a service, and reads its answer to the end. */
export async function call<T>(
  { service, fetch, key, signal }: CloudCall,
  address: string,
  init: RequestInit,
  read: (response: Response) => Promise<T>,
): Promise<T> {
  const late = timeLimit(TIMEOUT_MS)
  /** A service may quote the key that it was given, and so may an error about a key with odd characters. */
  const withoutKey = (text: string) => (key ? text.replaceAll(key, "[key]") : text)
  const failed = (error: Error, sentence: (reason: string) => string) => {
    if (signal?.aborted) return canceled()
    if (error instanceof CloudError) return error
    if (late.aborted) {
      return new CloudError(`${service} did not answer within ${TIMEOUT_MS / 1000} seconds.`, "timeout")
    }
    return new CloudError(sentence(withoutKey(reasonOf(error))), "network")
  }

  const answer = await fetch(address, { ...init, signal: signal ? AbortSignal.any([signal, late]) : late }).catch(
    (error) => {
      throw failed(error, (reason) => `${service} could not be reached: ${reason}. Check the connection.`)
    },
  )
  const response = new Response(answer.body?.pipeThrough(limitedFor(service)), answer)
  if (!response.ok) {
    const body = await response.text().catch(() => "")
    const why = explain(response.status, withoutKey(body))
    throw new CloudError(`${service} refused the request: ${why}`, codeOf(response.status), response.status)
  }
  return read(response).catch((error) => {
    throw failed(error, (reason) => `${service} broke off its answer, or it can't be read (${reason}). Try again.`)
  })
}

/** Ends an answer that would fill the memory. */
function limitedFor(service: string): TransformStream<Uint8Array, Uint8Array> {
  let bytes = 0
  return new TransformStream({
    transform(chunk, answer) {
      bytes += chunk.length
      if (bytes > MOST_BYTES) throw new CloudError(`${service} sent far more than the sound that was asked for.`)
      answer.enqueue(chunk)
    },
  })
}

export const readBytes = async (response: Response) => new Uint8Array(await response.arrayBuffer())
export const readJson = (response: Response): Promise<unknown> => response.json()

export const postJson = (headers: Record<string, string>, body: object): RequestInit => ({
  method: "POST",
  headers: { ...headers, "content-type": "application/json" },
  body: JSON.stringify(body),
})

const HINTS: Record<number, string> = {
  401: " Check the API key in Settings > Voiceover.",
  402: " The account has run out of credit.",
  403: " Check the API key in Settings > Voiceover.",
  429: " The account is out of quota or sending too fast; wait, or check its plan.",
}

/** What a refusal says, and what helps. */
export function explain(status: number, body: string): string {
  const detail = detailOf(body).replace(/\s+/g, " ").trim().slice(0, DETAIL_MAX)
  return `${status}${detail && ` ${detail}`}.${HINTS[status] ?? ""}`.replaceAll("..", ".")
}

/** Services put their reason in different places. */
function detailOf(body: string): string {
  const answer = asRecord(parsed(body))
  const [detail, error] = [asRecord(answer.detail), asRecord(answer.error)]
  const reasons = [detail.message, detail.status, answer.detail, error.message, answer.message]
  return reasons.find((reason) => typeof reason === "string") ?? body
}

function parsed(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function codeOf(status: number): FailureCode {
  if (status === 429) return "rate-limited"
  return status >= 401 && status <= 403 ? "unavailable" : "failed"
}

// What a service answers is looked at piece by piece: it may leave anything out.

export const asRecord = (value: unknown): Record<string, unknown> => (isRecord(value) ? value : {})
export const asRecords = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.filter(isRecord) : []
export const asText = (value: unknown): string | undefined =>
  typeof value === "string" && value !== "" ? value : undefined
export const joined = (values: readonly unknown[], separator: string): string | undefined =>
  values.flatMap((value) => asText(value) ?? []).join(separator) || undefined
