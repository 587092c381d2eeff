import { randomBytes } from "node:crypto"
import { once } from "node:events"
import { Agent, type IncomingMessage, type RequestOptions, request } from "node:http"
import { Readable } from "node:stream"
import type { FetchLike } from "@modelcontextprotocol/sdk/shared/transport.js"
import { CHALLENGE_HEADER, PROOF_HEADER, proofOfKey, SESSION_PROOFS_HEADER } from "../main/endpoint/token"

const BODYLESS = new Set([204, 205, 304])

/** An answer, and when it has ended: with its last byte, or because the connection broke. */
export interface Exchange {
  response: Response
  ended: Promise<void>
}

/**
 * Like fetch, which gives up after five minutes without a byte, while a tool may work for an hour. Each request has a
 * connection of its own: a kept one may have been closed by an app that has since started anew.
 *
 * Any user of this machine can listen where the app does while it isn't running. So the key leaves only on a connection
 * whose other end has shown that it has the key, too.
 */
export async function exchange(...[url, init = {}]: Parameters<FetchLike>): Promise<Exchange> {
  const headers = Object.fromEntries(new Headers(init.headers))
  const options = { signal: init.signal ?? undefined, agent: new OneConnection() }
  const key = headers.authorization?.replace(/^Bearer /, "")
  if (key !== undefined && !(await hasKey(new URL(url), key, options))) {
    return { response: new Response("The key is another one.", { status: 401 }), ended: Promise.resolve() }
  }
  const sent = request(url, { ...options, method: init.method, headers: { ...headers, connection: "close" } })
  // A break after the answer has begun is told by the answer.
  sent.on("error", () => {}).end(init.body)
  const [answer] = await once(sent, "response")
  const ended = new Promise<void>((resolve) => answer.on("close", resolve))
  const { statusCode: status, statusMessage: statusText } = answer
  const body = BODYLESS.has(status) ? null : (Readable.toWeb(answer) as ReadableStream)
  return { response: new Response(body, { status, statusText, headers: answer.headers }), ended }
}

export const patientFetch: FetchLike = async (url, init) => (await exchange(url, init)).response

/** Whether the app at the other end has this key. Fails where another program answers. */
async function hasKey(url: URL, key: string, options: RequestOptions): Promise<boolean> {
  const challenge = randomBytes(32).toString("base64url")
  const asked = request(url, { ...options, headers: { [CHALLENGE_HEADER]: challenge } })
  asked.on("error", () => {}).end()
  const [answer] = (await once(asked, "response")) as [IncomingMessage]
  answer.resume()
  const proof = answer.headers[PROOF_HEADER]
  if (proof === undefined) throw neverSent(`What answers at ${url.origin} is not Pelmor.`)
  const proofs = [proof, ...String(answer.headers[SESSION_PROOFS_HEADER] ?? "").split(",")]
  return proofs.includes(proofOfKey(key, Number(url.port), challenge))
}

/** What was shown on this connection holds for all that is sent here: there is never a second one. */
class OneConnection extends Agent {
  #isUsed = false

  constructor() {
    super({ keepAlive: true, maxSockets: 1 })
  }

  override createConnection(...how: Parameters<Agent["createConnection"]>): ReturnType<Agent["createConnection"]> {
    if (this.#isUsed) throw neverSent("Pelmor closed the connection.")
    this.#isUsed = true
    return super.createConnection(...how)
  }
}

/** Whoever hears of it may send the message again. */
const neverSent = (why: string) => Object.assign(new Error(why), { code: "ECONNREFUSED" })
