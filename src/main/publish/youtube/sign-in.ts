import { createHash, randomBytes } from "node:crypto"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { escapeMarkup } from "../../../shared/escape-markup"
import {
  type GoogleClient,
  type GoogleUrls,
  requireClient,
  type TokenSet,
  tokenRequest,
  YOUTUBE_SCOPES,
} from "./google"

// The person allows the app in their own browser, which then comes back to a port of this machine with a code. Only who
// holds the verifier can use that code, and only an answer to this very question is heard.

export interface SignIn {
  /** The page to open in the browser. */
  url: string
  tokens: Promise<TokenSet>
  cancel(): void
}

interface Words {
  title: string
  body: string
}

const DONE: Words = { title: "YouTube is connected", body: "Go back to Pelmor. You can close this tab." }
const DECLINED: Words = {
  title: "Nothing was connected",
  body: "You did not allow Pelmor to use YouTube. Go back to Pelmor to try again.",
}
const TIMEOUT_MS = 600_000

export interface SignInUses {
  fetch: typeof fetch
  urls: GoogleUrls
  client?: GoogleClient
  now?: () => number
  timeoutMs?: number
}

export async function startSignIn({
  fetch,
  urls,
  client = requireClient(),
  now = Date.now,
  timeoutMs = TIMEOUT_MS,
}: SignInUses): Promise<SignIn> {
  const verifier = randomBytes(32).toString("base64url")
  const state = randomBytes(16).toString("base64url")
  const { redirectUri, code, cancel } = await listen(state, timeoutMs)
  const url = new URL(urls.auth)
  url.search = new URLSearchParams({
    client_id: client.clientId,
    redirect_uri: redirectUri,
    response_type: "code",
    scope: YOUTUBE_SCOPES.join(" "),
    state,
    code_challenge: createHash("sha256").update(verifier).digest("base64url"),
    code_challenge_method: "S256",
    access_type: "offline",
    // Otherwise only the first permission brings a lasting one.
    prompt: "consent select_account",
  }).toString()
  const tokens = code.then((code) =>
    tokenRequest(
      fetch,
      urls.token,
      {
        code,
        code_verifier: verifier,
        redirect_uri: redirectUri,
        client_id: client.clientId,
        client_secret: client.clientSecret,
        grant_type: "authorization_code",
      },
      now(),
    ),
  )
  // It may fail before anyone waits for it.
  tokens.catch(() => {})
  return { url: url.href, tokens, cancel }
}

/** Waits on this machine for the browser to come back. */
async function listen(state: string, timeoutMs: number) {
  let [resolve, reject] = [(_code: string) => {}, (_error: Error) => {}]
  const code = new Promise<string>((...settle) => {
    ;[resolve, reject] = settle
  })
  code.catch(() => {})
  const server = createServer((request, response) => {
    const url = new URL(request.url ?? "/", "http://127.0.0.1")
    // Browsers ask for an icon too, and other programs may ask for anything.
    if (url.pathname !== "/callback" || url.searchParams.get("state") !== state) {
      response.writeHead(404).end()
      return
    }
    const given = url.searchParams.get("code")
    response.writeHead(200, { "Content-Type": "text/html; charset=utf-8", "Cache-Control": "no-store" })
    response.end(page(given ? DONE : DECLINED), () => {
      if (given) end(() => resolve(given))
      else end(() => reject(new Error("YouTube was not connected: access was not allowed in the browser.")))
    })
  })
  const end = (settle: () => void) => {
    clearTimeout(timer)
    server.close()
    server.closeAllConnections()
    settle()
  }
  const late = new Error("Connecting YouTube timed out. Click Connect to try again.")
  const timer = setTimeout(() => end(() => reject(late)), timeoutMs)
  await new Promise<void>((ready, fail) => {
    server.once("error", fail).listen(0, "127.0.0.1", ready)
  }).catch((error) => {
    clearTimeout(timer)
    throw error
  })
  const { port } = server.address() as AddressInfo
  return {
    redirectUri: `http://127.0.0.1:${port}/callback`,
    code,
    cancel: () => end(() => reject(new Error("Connecting YouTube was cancelled."))),
  }
}

const page = ({ title, body }: Words) => `<!doctype html>
<html lang="en"><meta charset="utf-8"><title>${escapeMarkup(title)}</title>
<style>body{background:#1e1e1e;color:#ccc;font:15px system-ui,sans-serif;display:grid;place-content:center;min-height:100vh;margin:0;text-align:center}h1{color:#fff;font-size:20px}</style>
<h1>${escapeMarkup(title)}</h1><p>${escapeMarkup(body)}</p></html>`
