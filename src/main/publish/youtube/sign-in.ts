import { createHash, randomBytes } from "node:crypto"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { escapeMarkup } from "../../../shared/text/escape-markup"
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
//
// Every program of the machine can read the address that a browser is started with, and could answer in the person's
// place. So the browser gets one that leads to the question once: nobody learns anything from it afterwards, and if
// somebody was faster, the person's own browser is the second to ask, which ends it.

export interface SignIn {
  /** A new address to open in the browser; earlier ones lead nowhere. */
  page(): string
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
const TWICE: Words = {
  title: "Nothing was connected",
  body: "The sign-in page was opened twice, and the first time may not have been you. Go back to Pelmor and connect again.",
}
const HTML = { "Content-Type": "text/html; charset=utf-8" }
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
  const { redirectUri, code, page, cancel } = await listen(state, timeoutMs)
  const question = new URL(urls.auth)
  question.search = new URLSearchParams({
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
  return { page: () => page(question.href), tokens, cancel }
}

/** Waits on this machine for the browser to come back. */
async function listen(state: string, timeoutMs: number) {
  let [resolve, reject] = [(_code: string) => {}, (_error: Error) => {}]
  const code = new Promise<string>((...settle) => {
    ;[resolve, reject] = settle
  })
  code.catch(() => {})
  let door: { path: string; leadsTo: string; isUsed: boolean } | undefined
  const server = createServer((request, response) => {
    const url = new URL(request.url ?? "/", "http://127.0.0.1")
    if (url.pathname === door?.path) {
      response.setHeader("Cache-Control", "no-store")
      if (!door.isUsed) {
        door.isUsed = true
        response.writeHead(302, { Location: door.leadsTo }).end()
        return
      }
      response.writeHead(410, HTML).end(pageOf(TWICE), () => end(() => reject(new Error(TWICE.body))))
      return
    }
    // Browsers ask for an icon too, and other programs may ask for anything.
    if (url.pathname !== "/callback" || url.searchParams.get("state") !== state) {
      response.writeHead(404).end()
      return
    }
    const given = url.searchParams.get("code")
    response.writeHead(200, { ...HTML, "Cache-Control": "no-store" })
    response.end(pageOf(given ? DONE : DECLINED), () => {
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
  const here = `http://127.0.0.1:${port}`
  return {
    redirectUri: `${here}/callback`,
    code,
    page(leadsTo: string) {
      door = { path: `/${randomBytes(16).toString("base64url")}`, leadsTo, isUsed: false }
      return here + door.path
    },
    cancel: () => end(() => reject(new Error("Connecting YouTube was cancelled."))),
  }
}

const pageOf = ({ title, body }: Words) => `<!doctype html>
<html lang="en"><meta charset="utf-8"><title>${escapeMarkup(title)}</title>
<style>body{background:#1e1e1e;color:#ccc;font:15px system-ui,sans-serif;display:grid;place-content:center;min-height:100vh;margin:0;text-align:center}h1{color:#fff;font-size:20px}</style>
<h1>${escapeMarkup(title)}</h1><p>${escapeMarkup(body)}</p></html>`
