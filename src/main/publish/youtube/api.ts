/*
 * Talks to YouTube's web API for one channel, whose refresh token it holds. The public methods
 * build an address and a body and go through shared private helpers: one adds the access token and
 * a time limit and repeats a request that was answered 401, another turns refusals into errors and
 * parses the answer. The access token is the one state that changes: it is renewed on demand and
 * kept for later calls. The channel's picture is fetched outside this path, without the token.
 */
import { readFile } from "node:fs/promises"
import { extname } from "node:path"
import type { youtubeVideoResource } from "../../../shared/publish/draft"
import type { Profile } from "../accounts"
import { DISCONNECTED, failure, NO_CHANNEL, YouTubeError } from "./errors"
import {
  GOOGLE_URLS,
  type GoogleClient,
  type GoogleUrls,
  OAuthError,
  requireClient,
  type TokenSet,
  tokenRequest,
} from "./google"

const TIMEOUT_MS = 30_000
/**
 * A thumbnail travels whole in one request, so it gets longer than the calls that carry a little
 * JSON.
 */
const THUMBNAIL_TIMEOUT_MS = 120_000
/** An access token that lasts no longer is renewed before it is used. */
const MARGIN_MS = 60_000
/**
 * Ends the paging in playlists(): at 50 a page, that is after 20 full pages.
 */
const MOST_PLAYLISTS = 1000
const SITE = "https://www.youtube.com"

export const watchUrl = (id: string) => `${SITE}/watch?v=${encodeURIComponent(id)}`

export interface Playlist {
  id: string
  title: string
  privacy?: string
}

export interface Category {
  id: string
  title: string
}

export interface VideoState {
  id: string
  title?: string
  privacy?: string
  publishAt?: string
  uploadStatus?: string
  failureReason?: string
  rejectionReason?: string
  processingStatus?: string
  /** From 0 to 1. */
  processingProgress?: number
}

export interface YouTubeOptions {
  fetch: typeof fetch
  refreshToken: string
  client?: GoogleClient
  urls?: GoogleUrls
  now?: () => number
  access?: TokenSet
  /** Hears that the person's permission is no more. */
  hasEnded?(): void
}

// biome-ignore lint/suspicious/noExplicitAny: the service's answers, read by their documented names
type Json = any
/**
 * timeoutMs is the app's own addition; #request takes it out before the rest reaches fetch.
 */
type Options = RequestInit & { timeoutMs?: number }
type Resource = ReturnType<typeof youtubeVideoResource>

/** What an update of each part takes. */
const WRITABLE = {
  snippet: ["title", "description", "tags", "categoryId", "defaultLanguage", "defaultAudioLanguage"],
  status: [
    ...["privacyStatus", "publishAt", "embeddable", "license", "publicStatsViewable"],
    ...["selfDeclaredMadeForKids", "containsSyntheticMedia"],
  ],
}

/** All that the app asks of the service for one connected channel. */
export class YouTubeApi {
  readonly #fetch: typeof fetch
  readonly #refreshToken: string
  readonly #client: GoogleClient
  readonly #urls: GoogleUrls
  readonly #now: () => number
  readonly #hasEnded: () => void
  /**
   * Replaced at each renewal, and undefined until the first one if the caller passed no token.
   */
  #access: TokenSet | undefined

  constructor({ fetch, refreshToken, client, urls, now, access, hasEnded }: YouTubeOptions) {
    this.#fetch = fetch
    this.#refreshToken = refreshToken
    // requireClient runs only if no client was passed, so a caller with its own doesn't depend on
    // it.
    this.#client = client ?? requireClient()
    this.#urls = urls ?? GOOGLE_URLS
    this.#now = now ?? Date.now
    this.#access = access
    this.#hasEnded = hasEnded ?? (() => {})
  }

  /** A token that is good for a while. */
  async token(force = false): Promise<string> {
    // With the margin of 60,000 ms, a token that ends exactly 60 seconds from now is renewed, and
    // one that ends a millisecond later is still used. force skips the test, for a token that the
    // service refused although its time wasn't up.
    if (!force && this.#access && this.#access.expiresAt > this.#now() + MARGIN_MS) return this.#access.accessToken
    const { clientId: client_id, clientSecret: client_secret } = this.#client
    const fields = { refresh_token: this.#refreshToken, client_id, client_secret, grant_type: "refresh_token" }
    // The new token is stored only when the renewal succeeds. Of the failures, invalid_grant alone
    // means that the permission is gone: it calls hasEnded and becomes a fatal 401, which
    // hasNoAccess recognises. A dropped connection, say, passes through unchanged and leaves the
    // account connected.
    this.#access = await tokenRequest(this.#fetch, this.#urls.token, fields, this.#now()).catch((error) => {
      if (!(error instanceof OAuthError) || error.code !== "invalid_grant") throw error
      this.#hasEnded()
      throw new YouTubeError(DISCONNECTED, { fatal: true, status: 401, reason: "invalid_grant", help: "reconnect" })
    })
    return this.#access.accessToken
  }

  async channel(): Promise<Profile> {
    const { items } = await this.#get("channels", { part: "snippet", mine: "true" })
    const [item] = items ?? []
    if (!item) {
      throw new YouTubeError(NO_CHANNEL, { fatal: true, status: 404, reason: "noChannel", help: "no-channel" })
    }
    const { title, customUrl, thumbnails } = item.snippet ?? {}
    const handle = typeof customUrl === "string" && customUrl ? customUrl.replace(/^@?/, "@") : undefined
    const avatar = await this.#picture(thumbnails?.default?.url ?? thumbnails?.medium?.url)
    return {
      id: item.id,
      name: title || "YouTube channel",
      ...(handle && { handle }),
      ...(avatar && { avatar }),
      url: `${SITE}/${handle ?? `channel/${item.id}`}`,
    }
  }

  async playlists(): Promise<Playlist[]> {
    const found: Playlist[] = []
    let pageToken: string | undefined
    do {
      // pageToken is left out of the first request, since an undefined value would be sent as the
      // text "undefined".
      const asked = { part: "snippet,status", mine: "true", maxResults: "50", ...(pageToken && { pageToken }) }
      const page = await this.#get("playlists", asked)
      for (const { id, snippet, status } of page.items ?? []) {
        found.push({ id, title: snippet?.title || id, privacy: status?.privacyStatus })
      }
      pageToken = page.nextPageToken
    } while (pageToken && found.length < MOST_PLAYLISTS)
    return found
  }

  async categories(regionCode: string): Promise<Category[]> {
    const { items = [] } = await this.#get("videoCategories", { part: "snippet", regionCode })
    return items
      .filter(({ snippet }: Json) => snippet?.assignable === true)
      .map(({ id, snippet }: Json) => ({ id, title: snippet.title }))
  }

  /** Opens a session to upload a file in; gives its address. The video is there from then on, still empty. */
  async createUpload(resource: ReturnType<typeof youtubeVideoResource>, size: number, type: string): Promise<string> {
    const asked = { uploadType: "resumable", part: "snippet,status", notifySubscribers: "true" }
    const reply = await this.#request(addressOf(this.#urls.upload, "videos", asked), {
      method: "POST",
      headers: {
        "Content-Type": "application/json; charset=UTF-8",
        "X-Upload-Content-Length": String(size),
        "X-Upload-Content-Type": type,
      },
      body: JSON.stringify(resource),
    })
    // The session's address comes in a header, not in the body. A success without it is thrown as
    // a failure too, because there would be nowhere to send the file.
    const session = reply.headers.get("location")
    const body = await reply.text()
    if (reply.ok && session) return session
    throw failure(reply.status, body)
  }

  async setThumbnail(videoId: string, file: string): Promise<void> {
    await this.#json(addressOf(this.#urls.upload, "thumbnails/set", { videoId, uploadType: "media" }), {
      method: "POST",
      headers: { "Content-Type": /\.png$/i.test(file) ? "image/png" : "image/jpeg" },
      body: new Uint8Array(await readFile(file)),
      timeoutMs: THUMBNAIL_TIMEOUT_MS,
    })
  }

  /** Once, though it may be asked again: a playlist takes the same video any number of times. */
  async addToPlaylist(videoId: string, playlistId: string): Promise<void> {
    // Asks for this video within this playlist, so one item is enough to know that it is there.
    // This makes a retry after a lost answer harmless.
    const { items = [] } = await this.#get("playlistItems", { part: "id", playlistId, videoId })
    if (items.length > 0) return
    const snippet = { playlistId, resourceId: { kind: "youtube#video", videoId } }
    await this.#send("POST", "playlistItems", { part: "snippet" }, { snippet })
  }

  /** Nothing for a video that is no more. */
  async video(id: string): Promise<VideoState | undefined> {
    const { items } = await this.#get("videos", { part: "snippet,status,processingDetails", id })
    const [item] = items ?? []
    if (!item) return undefined
    const { privacyStatus, publishAt, uploadStatus, failureReason, rejectionReason } = item.status ?? {}
    const { processingStatus, processingProgress: parts } = item.processingDetails ?? {}
    // Progress is left out unless there is a total above zero, which also avoids dividing by zero.
    // With 3 of 4 parts processed it is 0.75.
    return {
      id: item.id,
      title: item.snippet?.title,
      privacy: privacyStatus,
      ...{ publishAt, uploadStatus, failureReason, rejectionReason, processingStatus },
      ...(parts?.partsTotal > 0 && { processingProgress: parts.partsProcessed / parts.partsTotal }),
    }
  }

  /**
   * Gives a video that is there other details. An update replaces all of a part, so the other fields go back as they are:
   * a time to go public is refused by the service where the video isn't private any more.
   */
  async change(id: string, snippet: Partial<Resource["snippet"]>, status: Partial<Resource["status"]>): Promise<void> {
    // A part without fields is neither read nor sent, so it stays untouched. For an empty snippet
    // and a status of { privacyStatus: "private" }, part becomes "status".
    const parts = Object.entries({ snippet, status }).filter(([, fields]) => Object.keys(fields).length > 0)
    if (parts.length === 0) return
    const part = parts.map(([name]) => name).join()
    const { items } = await this.#get("videos", { part, id })
    const now = items?.[0]
    if (!now) throw new YouTubeError("YouTube no longer has this video.", { status: 404, reason: "videoNotFound" })
    // The given fields are spread last, so they win over the current ones. If the video has
    // embeddable true and privacyStatus "public", a change to "private" sends embeddable true and
    // privacyStatus "private". A field given as undefined also replaces the current value, and
    // JSON then leaves it out.
    const next = parts.map(([name, fields]) => {
      const kept = WRITABLE[name as keyof typeof WRITABLE].filter((field) => now[name]?.[field] !== undefined)
      return [name, { ...Object.fromEntries(kept.map((field) => [field, now[name][field]])), ...fields }]
    })
    await this.#send("PUT", "videos", { part }, { id, ...Object.fromEntries(next) })
  }

  /** Whether nothing more can arrive there. */
  async cancelUpload(session: string): Promise<boolean> {
    try {
      // The session's address is used as it stands, being complete already.
      const reply = await this.#request(session, { method: "DELETE" })
      await reply.body?.cancel()
      // 404, 410 and 499 count as ended as well. A request that fails gives false: the session may
      // still be open.
      return reply.ok || [404, 410, 499].includes(reply.status)
    } catch {
      return false
    }
  }

  async deleteVideo(id: string): Promise<void> {
    const reply = await this.#request(addressOf(this.#urls.api, "videos", { id }), { method: "DELETE" })
    const body = await reply.text()
    // A video that is already gone counts as deleted, so asking twice ends the same way.
    if (!reply.ok && reply.status !== 404) throw failure(reply.status, body)
  }

  #get(path: string, query: Record<string, string>): Promise<Json> {
    return this.#json(addressOf(this.#urls.api, path, query))
  }

  #send(method: string, path: string, query: Record<string, string>, body: object): Promise<Json> {
    const headers = { "Content-Type": "application/json" }
    return this.#json(addressOf(this.#urls.api, path, query), { method, headers, body: JSON.stringify(body) })
  }

  async #json(address: string, options?: Options): Promise<Json> {
    const reply = await this.#request(address, options)
    // Read before the status is looked at, since a refusal's reason is in the body. An empty body,
    // as some successes have, gives an empty object instead of a parsing error.
    const body = await reply.text()
    if (!reply.ok) throw failure(reply.status, body)
    return body ? JSON.parse(body) : {}
  }

  /** A token that ended early is renewed once. */
  async #request(address: string, { timeoutMs = TIMEOUT_MS, ...options }: Options = {}): Promise<Response> {
    // Each attempt gets a fresh token and a time limit of its own. headers comes after the
    // options, or the caller's headers would replace the ones with the token. Bodies here are
    // strings or byte arrays, not streams, so they can be sent a second time.
    const ask = async (force: boolean) => {
      const headers = { ...options.headers, Authorization: `Bearer ${await this.token(force)}` }
      return this.#fetch(address, { signal: AbortSignal.timeout(timeoutMs), ...options, headers })
    }
    const reply = await ask(false)
    if (reply.status !== 401) return reply
    // Drops the unread answer, which frees its connection. The second answer is returned whatever
    // its status, so a lasting 401 can't loop.
    await reply.body?.cancel()
    return ask(true)
  }

  /** Kept as data, so that showing it asks nobody. */
  async #picture(address: unknown): Promise<string | undefined> {
    // Every failure here gives undefined, so a missing picture doesn't stop channel() from
    // answering.
    if (typeof address !== "string") return undefined
    try {
      const reply = await this.#fetch(address, { signal: AbortSignal.timeout(TIMEOUT_MS) })
      if (!reply.ok) return undefined
      const type = reply.headers.get("content-type") ?? "image/jpeg"
      return `data:${type};base64,${Buffer.from(await reply.arrayBuffer()).toString("base64")}`
    } catch {
      return undefined
    }
  }
}

/**
 * URLSearchParams escapes the values, so ids and lists can be passed raw: "snippet,status" goes
 * out as "snippet%2Cstatus".
 */
const addressOf = (base: string, path: string, query: Record<string, string>) =>
  `${base}/${path}?${new URLSearchParams(query)}`

const TYPES: Record<string, string> = {
  ".mov": "video/quicktime",
  ".webm": "video/webm",
  ".mkv": "video/x-matroska",
  ".mp4": "video/mp4",
  ".m4v": "video/mp4",
}

/**
 * The ending is lowered first, so "Film.MOV" gives "video/quicktime". An ending that isn't listed
 * gets the general type for bytes.
 */
export const videoType = (file: string) => TYPES[extname(file).toLowerCase()] ?? "application/octet-stream"
