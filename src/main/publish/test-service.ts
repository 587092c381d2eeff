import { createServer, type IncomingMessage } from "node:http"
import type { AddressInfo } from "node:net"
import { buffer } from "node:stream/consumers"
import { setTimeout as sleep } from "node:timers/promises"
import { escapeMarkup } from "../../shared/text/escape-markup"
import { trialUrls } from "./youtube/google"

// The sign-in and the video service, standing in on this machine: they answer as their makers document, and as badly as a
// test or a benchmark asks for.

export interface Video {
  id: string
  channel: string
  title: string
  description: string
  tags?: string[]
  categoryId?: string
  bytes: Buffer
  size: number
  status: Record<string, unknown>
  playlists: string[]
  thumbnail?: number
  publishedAt: string
  wholeAt?: number
}

export interface Trouble {
  /** Hangs up after so many bytes of a piece. */
  cutAfter?: number
  /** Answers this instead. */
  status?: number
  /** Does what is asked, and hangs up in place of an answer. */
  isMute?: boolean
}

const PICTURE = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 8 8"><path fill="#3a7" d="M0 0h8v8H0z"/><circle cx="4" cy="4" r="2" fill="#fff"/></svg>`

export async function startTestService() {
  const videos = new Map<string, Video>()
  const sessions = new Map<string, { id: string; space: Buffer; heard?: IncomingMessage }>()
  const revoked: string[] = []
  const asked: string[] = []
  const troubles: Trouble[] = []
  const state = {
    /** Who the next person is who signs in. */
    channel: "UCone",
    privacy: undefined as string | undefined,
    dropsTime: false,
    processes: true,
    /** A video that is whole takes so long until it plays. */
    processesForMs: 0,
    /** Bytes that it takes in a second, of each piece. */
    speed: Number.POSITIVE_INFINITY,
    /** Whether the sign-in waits for a click. */
    asks: true,
    /** What befalls a request, beside the troubles that wait for the next pieces. */
    weather: (_request: string, _range?: string): Trouble | undefined => undefined,
  }
  let count = 0
  /** Access that was given so far, and how much of it has ended since. */
  const access = { given: 0, ended: 0 }

  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? "/", "http://service")
    const name = `${request.method} ${url.pathname}`
    asked.push(name)
    const isPiece = name.startsWith("PUT /session/")
    const trouble = (isPiece ? troubles.shift() : undefined) ?? state.weather(name, request.headers["content-range"])
    const json = (status: number, body?: unknown, headers: Record<string, string> = {}) => {
      if (trouble?.isMute) return request.socket.destroy()
      return response
        .writeHead(status, { "content-type": "application/json", ...headers })
        .end(body ? JSON.stringify(body) : "")
    }
    const fail = (status: number, reason: string) =>
      json(status, { error: { message: `<b>${reason}</b>`, errors: [{ reason }] } })
    const [channel = "", grant] = (request.headers.authorization ?? "").replace("Bearer access-", "").split("~")
    const isOver = grant !== undefined && Number(grant) <= access.ended
    const mine = (id: string | null) => {
      const video = videos.get(id ?? "")
      return video && (video.channel === channel || video.status.privacyStatus === "public") ? video : undefined
    }

    if (trouble?.status) {
      request.resume()
      return json(trouble.status)
    }
    if (isOver) {
      await buffer(request)
      return fail(401, "authError")
    }
    if (isPiece) return take(request, url.pathname.split("/").at(-1)!)
    if (name.startsWith("DELETE /session/")) {
      sessions.delete(url.pathname.split("/").at(-1)!)
      return json(499)
    }
    const body = await buffer(request)
    const given = () => JSON.parse(String(body))
    switch (name) {
      case "GET /o/oauth2/v2/auth": {
        const [back, of] = [url.searchParams.get("redirect_uri"), url.searchParams.get("state")]
        const [yes, no] = [`${back}?state=${of}&code=once`, `${back}?state=${of}&error=access_denied`].map(escapeMarkup)
        if (!state.asks) return response.writeHead(302, { location: `${back}?state=${of}&code=once` }).end()
        response.writeHead(200, { "content-type": "text/html; charset=utf-8" })
        return response.end(`<h1>May Pelmor use your channel?</h1><a href="${yes}">Allow</a> <a href="${no}">Deny</a>`)
      }
      case "POST /token": {
        const form = new URLSearchParams(String(body))
        const [grant, secret] = [form.get("grant_type"), form.get("refresh_token") ?? `refresh-${state.channel}`]
        if (revoked.includes(secret) && grant === "refresh_token") return json(400, { error: "invalid_grant" })
        // Allowed once more, it is good again.
        if (grant !== "refresh_token" && revoked.includes(secret)) revoked.splice(revoked.indexOf(secret), 1)
        const scope = "https://www.googleapis.com/auth/youtube.force-ssl"
        const access_token = `access-${secret.replace("refresh-", "")}~${++access.given}`
        return json(200, {
          access_token,
          expires_in: 3600,
          scope,
          ...(grant !== "refresh_token" && { refresh_token: secret }),
        })
      }
      case "POST /revoke":
        revoked.push(new URLSearchParams(String(body)).get("token")!)
        return json(200, {})
      case "GET /youtube/v3/channels":
        return json(200, { items: [{ id: channel, snippet: { ...snippetOf(channel), customUrl: "ada" } }] })
      case "GET /picture":
        return response.writeHead(200, { "content-type": "image/svg+xml" }).end(PICTURE)
      case "GET /youtube/v3/playlists":
        return json(200, { items: [{ id: "PL1", snippet: { title: "Films" }, status: { privacyStatus: "public" } }] })
      case "GET /youtube/v3/videoCategories":
        return json(200, { items: [{ id: "22", snippet: { title: "People & Blogs", assignable: true } }] })
      case "POST /upload/youtube/v3/videos": {
        const id = `v${++count}`
        const { snippet, status } = given()
        const applied = { ...status, ...(state.privacy && { privacyStatus: state.privacy }) }
        if (state.dropsTime) delete applied.publishAt
        videos.set(id, {
          ...{ id, channel, ...snippet },
          ...{ bytes: Buffer.alloc(0), playlists: [] },
          ...{ size: Number(request.headers["x-upload-content-length"]), status: applied },
          publishedAt: new Date().toISOString(),
        })
        sessions.set(`s${count}`, { id, space: Buffer.alloc(videos.get(id)!.size) })
        return json(200, undefined, { location: `${base}/session/s${count}` })
      }
      case "POST /upload/youtube/v3/thumbnails/set": {
        const video = mine(url.searchParams.get("videoId"))
        if (!video) return fail(404, "videoNotFound")
        video.thumbnail = body.length
        return json(200, {})
      }
      case "POST /youtube/v3/playlistItems": {
        const { playlistId, resourceId } = given().snippet
        const video = mine(resourceId.videoId)
        if (!video || playlistId !== "PL1") return fail(404, "playlistNotFound")
        video.playlists.push(playlistId)
        return json(200, {})
      }
      case "GET /youtube/v3/playlistItems": {
        const playlist = url.searchParams.get("playlistId") ?? ""
        if (playlist !== "PL1") return fail(404, "playlistNotFound")
        const isIn = mine(url.searchParams.get("videoId"))?.playlists.includes(playlist)
        return json(200, { items: isIn ? [{ id: "item" }] : [] })
      }
      case "GET /youtube/v3/videos": {
        const found = (url.searchParams.get("id") ?? "").split(",").flatMap((id) => mine(id) ?? [])
        return json(200, { items: found.map(resourceOf) })
      }
      case "PUT /youtube/v3/videos": {
        // An update replaces the whole of each part that it names.
        const { id, status, snippet } = given()
        const video = mine(id)
        if (!video) return fail(404, "videoNotFound")
        if (status?.publishAt && status.privacyStatus !== "private") return fail(400, "invalidPublishAt")
        if (status) video.status = status
        if (snippet) Object.assign(video, { description: "", tags: [], categoryId: undefined, ...snippet })
        return json(200, resourceOf(video))
      }
      case "DELETE /youtube/v3/videos":
        if (!mine(url.searchParams.get("id"))) return fail(404, "videoNotFound")
        videos.delete(url.searchParams.get("id")!)
        return json(204)
    }
    return json(404)

    async function take(request: IncomingMessage, session: string) {
      const open = sessions.get(session)
      const video = videos.get(open?.id ?? "")
      if (!video || !open) return json(404)
      const { space } = open
      // What is still on its way from an app that has ended comes too late.
      open.heard = request
      // One that has its file goes on saying so.
      if (isWhole(video)) return json(200, resourceOf(video))
      const [, start = "*"] = /bytes (\d+|\*)/.exec(request.headers["content-range"] ?? "") ?? []
      if (start !== "*" && Number(start) !== video.bytes.length) return json(400)
      let received = 0
      try {
        for await (const chunk of request) {
          if (open.heard !== request) return request.socket.destroy()
          received += chunk.length
          const length = video.bytes.length + chunk.copy(space, video.bytes.length)
          video.bytes = space.subarray(0, length)
          video.wholeAt = Date.now()
          if (trouble?.cutAfter !== undefined && received >= trouble.cutAfter) return request.socket.destroy()
          if (state.speed < Number.POSITIVE_INFINITY) await sleep((1000 * chunk.length) / state.speed)
        }
      } catch {
        return
      }
      if (isWhole(video)) return json(200, resourceOf(video))
      const headers = video.bytes.length > 0 ? { range: `bytes=0-${video.bytes.length - 1}` } : undefined
      return json(308, undefined, headers)
    }
  })

  const snippetOf = (channel: string) => ({
    title: `Channel ${channel}`,
    thumbnails: { default: { url: `${base}/picture` } },
  })
  const isWhole = ({ bytes, size }: Video) => bytes.length === size
  const resourceOf = (video: Video) => {
    const { id, title, description, tags, categoryId, status } = video
    const done = isWhole(video) && state.processes && Date.now() - video.wholeAt! >= state.processesForMs
    return {
      id,
      snippet: { title, description, tags, categoryId },
      status: { ...status, uploadStatus: done ? "processed" : "uploaded" },
      // A video that is still being looked at reads like an empty one.
      contentDetails: { duration: done ? "PT2S" : "P0D" },
      processingDetails: { processingStatus: done ? "succeeded" : "processing" },
    }
  }

  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready))
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const urls = trialUrls(base)!
  return {
    base,
    urls,
    videos,
    revoked,
    asked,
    troubles,
    state,
    /** Access that was given lasts no longer, whatever was said. */
    endAccess() {
      access.ended = access.given
    },
    /** What a person does in the browser with the page that the app opens. */
    async allow(page: string, answer: "Allow" | "Deny" = "Allow"): Promise<Response> {
      const question = await (await fetch(page)).text()
      const link = new RegExp(`href="([^"]+)">${answer}`).exec(question)![1]!
      return fetch(link.replaceAll("&amp;", "&"))
    },
    close() {
      server.closeAllConnections()
      return new Promise((closed) => server.close(closed))
    },
  }
}

export type TestService = Awaited<ReturnType<typeof startTestService>>
