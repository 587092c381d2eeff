import type { IncomingMessage } from "node:http"

export const MAX_BODY_BYTES = 16 * 1024 * 1024

export class TooLarge extends Error {}

/** Reads a request's JSON; undefined when it has no body. */
export async function readJsonBody(request: IncomingMessage): Promise<unknown> {
  if (Number(request.headers["content-length"]) > MAX_BODY_BYTES) throw new TooLarge()
  let chunks: Buffer[] = []
  let bytes = 0
  // Read to its end even when too large: an answer in the middle of an upload is lost with the connection.
  for await (const chunk of request) {
    bytes += chunk.length
    if (bytes <= MAX_BODY_BYTES) chunks.push(chunk)
    else chunks = []
  }
  if (bytes > MAX_BODY_BYTES) throw new TooLarge()
  return bytes === 0 ? undefined : JSON.parse(Buffer.concat(chunks).toString("utf8"))
}
