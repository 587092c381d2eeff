import { once } from "node:events"
import { request } from "node:http"
import { Readable } from "node:stream"
import type { FetchLike } from "@modelcontextprotocol/sdk/shared/transport.js"

const BODYLESS = new Set([204, 205, 304])

/** An answer, and when it has ended: with its last byte, or because the connection broke. */
export interface Exchange {
  response: Response
  ended: Promise<void>
}

/**
 * Like fetch, which gives up after five minutes without a byte, while a tool may work for an hour. Each request has a
 * connection of its own: a kept one may have been closed by an app that has since started anew.
 */
export async function exchange(...[url, init = {}]: Parameters<FetchLike>): Promise<Exchange> {
  const headers = Object.fromEntries(new Headers(init.headers))
  const sent = request(url, { method: init.method, headers, signal: init.signal ?? undefined, agent: false })
  // A break after the answer has begun is told by the answer.
  sent.on("error", () => {}).end(init.body)
  const [answer] = await once(sent, "response")
  const ended = new Promise<void>((resolve) => answer.on("close", resolve))
  const { statusCode: status, statusMessage: statusText } = answer
  const body = BODYLESS.has(status) ? null : (Readable.toWeb(answer) as ReadableStream)
  return { response: new Response(body, { status, statusText, headers: answer.headers }), ended }
}

export const patientFetch: FetchLike = async (url, init) => (await exchange(url, init)).response
