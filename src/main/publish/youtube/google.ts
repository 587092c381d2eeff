/*
 * Supplies the addresses for Google's sign-in and YouTube services and makes the token requests
 * against them. The addresses are a fixed set or, for trials, matching paths on a loopback host,
 * so code that takes a GoogleUrls needn't know which. A token request gives a TokenSet or throws
 * an OAuthError, while a missing client ID or secret gives a fatal YouTubeError.
 */
import { appEnv } from "../../../shared/env"
import { isRecord } from "../../../shared/is-record"
import { YouTubeError } from "./errors"

// Signing in with Google: the app's own identity there, and the tokens that stand for the person's permission.

export interface GoogleClient {
  clientId: string
  clientSecret: string
}

export interface GoogleUrls {
  auth: string
  token: string
  revoke: string
  api: string
  upload: string
}

export const GOOGLE_URLS: GoogleUrls = {
  auth: "https://accounts.google.com/o/oauth2/v2/auth",
  token: "https://oauth2.googleapis.com/token",
  revoke: "https://oauth2.googleapis.com/revoke",
  api: "https://www.googleapis.com/youtube/v3",
  upload: "https://www.googleapis.com/upload/youtube/v3",
}

/**
 * Where a stand-in for Google on this machine answers, for trials without an account. No other address is taken: whoever
 * can set a variable shall not lead the person's permission elsewhere.
 */
export function trialUrls(address = appEnv("YOUTUBE_SERVICE")): GoogleUrls | undefined {
  if (!address) return undefined
  // Text that doesn't parse gets an empty hostname, so it fails the check below with the same
  // message as a foreign host, not with a bare URL error.
  const { origin, hostname } = URL.canParse(address) ? new URL(address) : { origin: "", hostname: "" }
  // The whole hostname must match, so a longer name that merely begins with localhost doesn't
  // pass. URL keeps the brackets of an IPv6 host.
  if (!["127.0.0.1", "[::1]", "localhost"].includes(hostname)) {
    throw new Error("PELMOR_YOUTUBE_SERVICE takes an address of this machine only, such as http://127.0.0.1:8080.")
  }
  return {
    auth: `${origin}/o/oauth2/v2/auth`,
    token: `${origin}/token`,
    revoke: `${origin}/revoke`,
    api: `${origin}/youtube/v3`,
    upload: `${origin}/upload/youtube/v3`,
  }
}

/** The narrowest permission that covers a whole publish: playlists, and deleting what a canceled one left. */
export const YOUTUBE_SCOPES = ["https://www.googleapis.com/auth/youtube.force-ssl"]

const TOKEN_TIMEOUT_MS = 20_000
const HOUR_MS = 3_600_000

export interface TokenSet {
  accessToken: string
  /**
   * A point in time in milliseconds, on the same clock as the now given to tokenRequest, not a
   * duration.
   */
  expiresAt: number
  refreshToken?: string
  scope?: string
}

export class OAuthError extends Error {
  constructor(
    message: string,
    readonly code: string | undefined,
    readonly status: number,
  ) {
    super(message)
  }
}

function youtubeClient(): GoogleClient | undefined {
  const clientId = appEnv("YOUTUBE_CLIENT_ID")
  const clientSecret = appEnv("YOUTUBE_CLIENT_SECRET")
  return clientId && clientSecret ? { clientId, clientSecret } : undefined
}

export function requireClient(): GoogleClient {
  const client = youtubeClient()
  if (client) return client
  throw new YouTubeError(
    "This copy of Pelmor was built without a YouTube connection, so it cannot publish to YouTube. Use a release from Pelmor's makers, or build with PELMOR_YOUTUBE_CLIENT_ID and PELMOR_YOUTUBE_CLIENT_SECRET set.",
    { fatal: true, reason: "no_client" },
  )
}

export async function tokenRequest(
  http: typeof fetch,
  address: string,
  fields: Record<string, string>,
  now: number,
): Promise<TokenSet> {
  const reply = await http(address, {
    method: "POST",
    headers: { "Content-Type": "application/x-www-form-urlencoded", Accept: "application/json" },
    body: new URLSearchParams(fields).toString(),
    signal: AbortSignal.timeout(TOKEN_TIMEOUT_MS),
  })
  // A reply that isn't JSON becomes an empty object, so the failure below can still be told by its
  // status.
  const body: unknown = await reply.json().catch(() => ({}))
  const answer = isRecord(body) ? body : {}
  const text = (name: string) => (typeof answer[name] === "string" ? (answer[name] as string) : undefined)
  const accessToken = text("access_token")
  if (!reply.ok || !accessToken) {
    const why = text("error_description") ?? text("error") ?? `The token request failed (${reply.status}).`
    throw new OAuthError(why, text("error"), reply.status)
  }
  // A missing or unreadable lifetime gives NaN, which isn't above 0, so one hour is assumed. A
  // lifetime of 3599 gives now + 3,599,000.
  const seconds = Number(answer.expires_in)
  // Left out of the result when absent, not set to undefined, so spreading this set over an older
  // one keeps the older refresh token.
  const [refreshToken, scope] = [text("refresh_token"), text("scope")]
  return {
    accessToken,
    expiresAt: now + (seconds > 0 ? seconds * 1000 : HOUR_MS),
    ...(refreshToken !== undefined && { refreshToken }),
    ...(scope !== undefined && { scope }),
  }
}

/** Ends a permission at Google. One that has ended already is as good. */
export async function revoke(http: typeof fetch, urls: GoogleUrls, token: string): Promise<void> {
  const reply = await http(urls.revoke, {
    method: "POST",
    headers: { "Content-Type": "application/x-www-form-urlencoded" },
    body: new URLSearchParams({ token }).toString(),
    signal: AbortSignal.timeout(30_000),
  })
  // The body isn't needed, and cancelling it lets go of the connection.
  await reply.body?.cancel()
  if (!reply.ok && reply.status !== 400) throw new Error(`Google answered ${reply.status}`)
}
