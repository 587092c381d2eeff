import { timeLimit } from "../../processes/time-limit"
import type { ChosenFilm } from "./chosen-film"
import { apiMessage, failure } from "./errors"
import { Patience, UploadError, type Waits } from "./patience"

// Sends a file piece by piece to a session that remembers what it has: a lost connection or a restart costs one piece at
// most, since the session is always asked first where it stands.

const CHUNK_BYTES = 8 * 1024 ** 2
const SLOWEST_BYTES_PER_S = 32 * 1024
const IDLE_MS = 90_000
const QUERY_TIMEOUT_MS = 30_000
/** So often a session may take a piece without keeping any of it. */
const MOST_STANDSTILLS = 8

export interface ResumableOptions extends Waits {
  fetch: typeof fetch
  session: string
  film: ChosenFilm
  type: string
  /** With `force` a new one, in place of one that the session refused. */
  token?: (force?: boolean) => Promise<string>
  chunkBytes?: number
  /** Hears how many bytes the session has. */
  onProgress?(sent: number): void
}

/** Gives what the session answers once it has the whole file. */
export async function sendResumable(options: ResumableOptions): Promise<Record<string, unknown>> {
  const { film, signal, chunkBytes = CHUNK_BYTES, onProgress = () => {} } = options
  const { size } = film
  const patience = new Patience(options)
  let offset: number | undefined
  let [most, standstills] = [-1, 0]
  for (;;) {
    signal?.throwIfAborted()
    try {
      const chunk = offset === undefined ? undefined : await readChunk(offset)
      // Whoever wrote into it meanwhile would have half of each film on the channel, and be told that all is well.
      const isLast = chunk !== undefined && offset! + chunk.length === size
      if (isLast || offset === undefined) await film.requireSame()
      const answer = await put({ ...options, size }, offset ?? 0, chunk)
      if ("body" in answer) {
        onProgress(size)
        return answer.body
      }
      // An answer alone is no progress: a session that tells where it stands may still refuse every piece.
      if (answer.next > most) {
        patience.renew()
        standstills = 0
        most = answer.next
      } else if (offset !== undefined && ++standstills >= MOST_STANDSTILLS) {
        throw new Error("YouTube keeps nothing of what it is sent")
      }
      offset = answer.next
      onProgress(offset)
    } catch (error) {
      await patience.outlast(error)
      // What it kept of the last piece, only the session knows.
      offset = undefined
    }
  }

  async function readChunk(from: number): Promise<Uint8Array<ArrayBuffer>> {
    const chunk = new Uint8Array(Math.min(chunkBytes, size - from))
    const { bytesRead } = await film.file.read(chunk, 0, chunk.length, from)
    if (bytesRead === chunk.length) return chunk
    await film.requireSame()
    throw new UploadError("The file got shorter while it was uploading. Export it again.", "changed")
  }
}

type Session = Pick<ResumableOptions, "fetch" | "session" | "token" | "signal"> & { size: number }

/** What a session answers that has its whole file. */
export async function videoOfSession(session: Session): Promise<Record<string, unknown> | undefined> {
  try {
    const answer = await put({ ...session, type: "" }, 0)
    return "body" in answer ? answer.body : undefined
  } catch (error) {
    if (error instanceof UploadError) return undefined
    throw error
  }
}

type Answer = { next: number } | { body: Record<string, unknown> }

/** Sends a piece; without one it asks how much is there. */
async function put(
  options: Session & { type: string },
  start: number,
  chunk?: Uint8Array<ArrayBuffer>,
): Promise<Answer> {
  const { token } = options
  const first = await request(options, start, chunk, await token?.())
  // Access may end in the middle of a long upload, whatever it was said to last.
  const reply = first.status === 401 && token ? await request(options, start, chunk, await token(true)) : first
  const { status, body, range } = reply
  if (status === 200 || status === 201) return { body: parsed(body) }
  if (status === 308) return { next: nextOffset(range) }
  if (status >= 500 || status === 429 || status === 408) throw new Error(`YouTube answered ${status}`)
  if (status === 401) throw failure(status, body)
  if (status === 404 || status === 410) {
    const why = "YouTube no longer has this upload (it keeps an unfinished one for about a week)."
    throw new UploadError(`${why} Retry to upload the file again.`, "expired", status)
  }
  throw new UploadError(apiMessage(body) ?? `YouTube refused the upload (${status}).`, "refused", status)
}

async function request(
  { fetch, session, size, type, signal }: Session & { type: string },
  start: number,
  chunk: Uint8Array<ArrayBuffer> | undefined,
  token: string | undefined,
): Promise<{ status: number; body: string; range: string | null }> {
  const end = start + (chunk?.length ?? 0)
  const limit = timeLimit(chunk ? IDLE_MS + Math.ceil((1000 * chunk.length) / SLOWEST_BYTES_PER_S) : QUERY_TIMEOUT_MS)
  const reply = await fetch(session, {
    method: "PUT",
    headers: {
      "Content-Range": `bytes ${chunk && chunk.length > 0 ? `${start}-${end - 1}` : "*"}/${size}`,
      ...(chunk && { "Content-Type": type }),
      ...(token && { Authorization: `Bearer ${token}` }),
    },
    ...(chunk && { body: chunk }),
    redirect: "manual",
    signal: signal ? AbortSignal.any([signal, limit]) : limit,
  })
  return { status: reply.status, body: await reply.text(), range: reply.headers.get("range") }
}

function parsed(body: string): Record<string, unknown> {
  try {
    return Object(JSON.parse(body))
  } catch {
    return {}
  }
}

/** The first byte that isn't there yet. */
function nextOffset(range: string | null): number {
  const last = /bytes=\d+-(\d+)/.exec(range ?? "")?.[1]
  return last === undefined ? 0 : Number(last) + 1
}
