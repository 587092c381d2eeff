import type { IncomingHttpHeaders, IncomingMessage, ServerResponse } from "node:http"
import { pipeline } from "node:stream/promises"
import { pathToFileURL } from "node:url"
import { RING_WORKER } from "../calls/bridge-settings"
import type { SchemeAnswer, SchemeRequest } from "../shell"
import { type AddressBook, PAGE_HOST } from "./addresses"
import { answerPageFile } from "./page-files"

export type Answer = (request: SchemeRequest) => Promise<SchemeAnswer>

export interface AnswersOptions {
  addresses: AddressBook
  pageOrigin: string
  /** The file of the window bridge. */
  bridge: string
}

/** Answers the browser's requests for the app's page and for the schemes, and nobody else's. */
export class Answers {
  readonly #schemes = new Map<string, Answer>()

  constructor(private readonly options: AnswersOptions) {}

  serve(scheme: string, answer: Answer): void {
    this.options.addresses.addScheme(scheme)
    this.#schemes.set(scheme, answer)
  }

  async respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const left = new AbortController()
    response.on("close", () => response.writableFinished || left.abort())
    const { status, headers, body } = await this.#answer(request, left.signal).catch(() => refusal(404))
    response.writeHead(status, this.#headersToBrowser(headers))
    if (body === null || typeof body === "string" || body instanceof Uint8Array) response.end(body ?? undefined)
    // The page may stop reading at any time; what fails on our side shows there as a broken answer.
    else await pipeline(body, response).catch(() => {})
  }

  async #answer(request: IncomingMessage, signal: AbortSignal): Promise<SchemeAnswer> {
    const { addresses, pageOrigin, bridge } = this.options
    const { url: path = "/", method = "GET", headers } = request
    const { host = "", origin = pageOrigin, cookie = "" } = headers
    const asked = (): SchemeRequest => ({
      address: addresses.toProduct(new URL(`http://${host}${path}`).href),
      method,
      headers: this.#headersToProduct(headers),
      signal,
    })
    if (host === PAGE_HOST && origin === pageOrigin) {
      const onward = await addresses.onwardFrom(path)
      // It tells no secret: whoever isn't ours gets nothing there, either.
      if (onward) return { status: 302, headers: { location: onward }, body: null }
      if (!addresses.isOurs(cookie)) return refusal(403)
      if (path === RING_WORKER) return answerPageFile({ ...asked(), address: pathToFileURL(bridge).href })
      return this.#pageToBrowser(await answerPageFile(asked()))
    }
    const scheme = addresses.schemeOf(host)
    // A frame that is cut off from every origin names none.
    if (scheme && (origin === pageOrigin || origin === "null")) return this.#schemes.get(scheme)!(asked())
    return refusal(403)
  }

  /** The page's file states its policy itself. */
  #pageToBrowser(answer: SchemeAnswer): SchemeAnswer {
    return typeof answer.body === "string"
      ? { ...answer, body: this.options.addresses.sourcesToBrowser(answer.body) }
      : answer
  }

  #headersToProduct(headers: IncomingHttpHeaders): Record<string, string> {
    const { host: _host, cookie: _cookie, referer: _referer, ...rest } = headers
    return Object.fromEntries(
      Object.entries(rest).map(([name, value]) => [name, this.options.addresses.toProduct(String(value))]),
    )
  }

  #headersToBrowser(headers: Record<string, string>): Record<string, string> {
    const translate = ([name, value]: [string, string]) =>
      /^(content-security-policy|access-control-allow-origin)$/i.test(name)
        ? [name, this.options.addresses.sourcesToBrowser(value)]
        : [name, value]
    return Object.fromEntries(Object.entries(headers).map(translate))
  }
}

/** May be the first document of a window, so it has the window's colour. It has no part in the page's origin. */
function refusal(status: number): SchemeAnswer {
  return {
    status,
    headers: {
      "content-type": "text/html; charset=utf-8",
      "content-security-policy": "sandbox; default-src 'none'; style-src 'unsafe-inline'",
    },
    body: "<!doctype html><style>html { background: #1e1e1e }</style>",
  }
}
