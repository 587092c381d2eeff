import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { isSandboxUrl, SANDBOX_CSP, SANDBOX_HOST, SANDBOX_SCHEME } from "../../shared/sandbox"
import type { Page, SchemeAnswer, Schemes } from "../../shell/shell"
import { ifUnreadable } from "../files/if-missing"
import { log } from "../log/log"

const PAGE = `<!doctype html>
<html>
  <head><meta charset="utf-8"><title>Composition</title></head>
  <body><script src="/composition.js"></script></body>
</html>
`

const HEADERS = { "x-content-type-options": "nosniff", "referrer-policy": "no-referrer", "cache-control": "no-cache" }

const NOT_FOUND: SchemeAnswer = {
  status: 404,
  headers: { ...HEADERS, "content-type": "text/plain" },
  body: "Not found",
}

/** A file of the built app by its path in there, or nothing. */
type Read = (path: string) => Promise<Uint8Array | undefined>

/** Serves the realm's page, its script and the app's fonts from the folder of the built app. */
export function installSandboxProtocol(schemes: Schemes, distDir: string): void {
  const read: Read = (path) => readFile(join(distDir, path)).catch(ifUnreadable(undefined))
  schemes.serve(SANDBOX_SCHEME, ({ address }) => sandboxResponse(address, read))
}

/** Keeps every frame inside the app's pages on the realm; the main frame has a guard of its own. */
export function guardFrames(page: Page): void {
  page.guard(({ address, isMainFrame }) => {
    if (isMainFrame || isSandboxUrl(address)) return true
    log("warn", `[sandbox] refused a frame navigating to ${address.slice(0, 120)}`)
    return false
  })
}

/** What the realm's scheme answers; it reads nothing but the realm's script and the fonts. */
export async function sandboxResponse(address: string, read: Read): Promise<SchemeAnswer> {
  const path = pathInRealm(address)
  if (path === "/") return found("text/html; charset=utf-8", PAGE, { "content-security-policy": SANDBOX_CSP })
  if (path === "/composition.js") {
    return found("text/javascript; charset=utf-8", await read("sandbox/composition.js"))
  }
  const font = /^\/assets\/([\w-][\w.-]*\.woff2)$/.exec(path ?? "")?.[1]
  if (font) return found("font/woff2", await read(`renderer/assets/${font}`), { "access-control-allow-origin": "*" })
  return NOT_FOUND
}

function pathInRealm(address: string): string | undefined {
  if (!URL.canParse(address)) return undefined
  const { protocol, host, pathname } = new URL(address)
  return protocol === `${SANDBOX_SCHEME}:` && host === SANDBOX_HOST ? pathname : undefined
}

function found(type: string, body: string | Uint8Array | undefined, more?: Record<string, string>): SchemeAnswer {
  return body === undefined ? NOT_FOUND : { status: 200, headers: { ...HEADERS, "content-type": type, ...more }, body }
}
