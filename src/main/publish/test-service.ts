import { createServer, type IncomingMessage } from "node:http"
import type { AddressInfo } from "node:net"
import { buffer } from "node:stream/consumers"
import type { GoogleUrls } from "./youtube/google"

// The sign-in and the video service, standing in on this machine: they answer as their makers document, and as badly as a
// test or a benchmark asks for.

export interface Video {
  id: string
  channel: string
  title: string
  bytes: Buffer
  size: number
  status: Record<string, unknown>
  playlists: string[]
  thumbnail?: number
  publishedAt: string
}

export interface Trouble {
  /** Hangs up after so many bytes of a piece. */
  cutAfter?: number
  /** Answers this instead. */
  status?: number
}

export async function startTestService() {
  const videos = new Map<string, Video>()
  const sessions = new Map<string, string>()
  const revoked: string[] = []
  const asked: string[] = []
  const troubles: Trouble[] = []
  /** Whom the next person who signs in is. */
  const state = { channel: "UCone", privacy: undefined as string | undefined, dropsTime: false, processes: true }
  let count = 0

  const server = createServer(async (request, response) => {
    const url = new URL(request.url ?? "/", "http://service")
    const name = `${request.method} ${url.pathname}`
    asked.push(name)
    const json = (status: number, body?: unknown, headers: Record<string, string> = {}) =>
      response
        .writeHead(status, { "content-type": "application/json", ...headers })
        .end(body ? JSON.stringify(body) : "")
    const fail = (status: number, reason: string) =>
      json(status, { error: { message: `<b>${reason}</b>`, errors: [{ reason }] } })
    const channel = (request.headers.authorization ?? "").replace("Bearer access-", "")
    const mine = (id: string | null) => {
      const video = videos.get(id ?? "")
      return video && (video.channel === channel || video.status.privacyStatus === "public") ? video : undefined
    }

    if (name.startsWith("PUT /session/")) return take(request, url.pathname.split("/").at(-1)!)
    if (name.startsWith("DELETE /session/")) {
      sessions.delete(url.pathname.split("/").at(-1)!)
      return json(499)
    }
    const body = await buffer(request)
    const given = () => JSON.parse(String(body))
    switch (name) {
      case "POST /token": {
        const form = new URLSearchParams(String(body))
        const [grant, secret] = [form.get("grant_type"), form.get("refresh_token") ?? `refresh-${state.channel}`]
        if (revoked.includes(secret) && grant === "refresh_token") return json(400, { error: "invalid_grant" })
        const scope = "https://www.googleapis.com/auth/youtube.force-ssl"
        const access_token = `access-${secret.replace("refresh-", "")}`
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
      case "GET /api/channels":
        return json(200, { items: [{ id: channel, snippet: { title: `Channel ${channel}`, customUrl: "ada" } }] })
      case "GET /api/playlists":
        return json(200, { items: [{ id: "PL1", snippet: { title: "Films" }, status: { privacyStatus: "public" } }] })
      case "GET /api/videoCategories":
        return json(200, { items: [{ id: "22", snippet: { title: "People & Blogs", assignable: true } }] })
      case "POST /upload/videos": {
        const id = `v${++count}`
        const { snippet, status } = given()
        const applied = { ...status, ...(state.privacy && { privacyStatus: state.privacy }) }
        if (state.dropsTime) delete applied.publishAt
        videos.set(id, {
          ...{ id, channel, title: snippet.title, bytes: Buffer.alloc(0), playlists: [] },
          ...{ size: Number(request.headers["x-upload-content-length"]), status: applied },
          publishedAt: new Date().toISOString(),
        })
        sessions.set(`s${count}`, id)
        return json(200, undefined, { location: `${base}/session/s${count}` })
      }
      case "POST /upload/thumbnails/set": {
        const video = mine(url.searchParams.get("videoId"))
        if (!video) return fail(404, "videoNotFound")
        video.thumbnail = body.length
        return json(200, {})
      }
      case "POST /api/playlistItems": {
        const { playlistId, resourceId } = given().snippet
        const video = mine(resourceId.videoId)
        if (!video || playlistId !== "PL1") return fail(404, "playlistNotFound")
        video.playlists.push(playlistId)
        return json(200, {})
      }
      case "GET /api/playlistItems": {
        const own = [...videos.values()].filter((video) => video.channel === channel).reverse()
        const items = own.map(({ id, title, publishedAt }) => ({
          snippet: { title, publishedAt, resourceId: { videoId: id } },
        }))
        return json(200, { items })
      }
      case "GET /api/videos": {
        const found = (url.searchParams.get("id") ?? "").split(",").flatMap((id) => mine(id) ?? [])
        return json(200, { items: found.map(resourceOf) })
      }
      case "PUT /api/videos": {
        const { id, status } = given()
        const video = mine(id)
        if (!video) return fail(404, "videoNotFound")
        video.status = status
        return json(200, resourceOf(video))
      }
      case "DELETE /api/videos":
        if (!mine(url.searchParams.get("id"))) return fail(404, "videoNotFound")
        videos.delete(url.searchParams.get("id")!)
        return json(204)
    }
    return json(404)

    async function take(request: IncomingMessage, session: string) {
      const trouble = troubles.shift()
      const video = videos.get(sessions.get(session) ?? "")
      if (!video) return json(404)
      if (trouble?.status) {
        request.resume()
        return json(trouble.status)
      }
      const [, start = "*"] = /bytes (\d+|\*)/.exec(request.headers["content-range"] ?? "") ?? []
      if (start !== "*" && Number(start) !== video.bytes.length) return json(400)
      let received = 0
      try {
        for await (const chunk of request) {
          received += chunk.length
          video.bytes = Buffer.concat([video.bytes, chunk])
          if (trouble?.cutAfter !== undefined && received >= trouble.cutAfter) return request.socket.destroy()
        }
      } catch {
        return
      }
      if (video.bytes.length === video.size) {
        sessions.delete(session)
        return json(200, resourceOf(video))
      }
      const headers = video.bytes.length > 0 ? { range: `bytes=0-${video.bytes.length - 1}` } : undefined
      return json(308, undefined, headers)
    }
  })

  const resourceOf = ({ id, title, status, bytes, size }: Video) => {
    const isWhole = bytes.length === size
    const done = isWhole && state.processes
    return {
      id,
      snippet: { title },
      status: { ...status, uploadStatus: done ? "processed" : "uploaded" },
      contentDetails: { duration: isWhole ? "PT2S" : "P0D" },
      processingDetails: { processingStatus: done ? "succeeded" : "processing" },
    }
  }

  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready))
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  const urls: GoogleUrls = {
    auth: `${base}/consent`,
    token: `${base}/token`,
    revoke: `${base}/revoke`,
    api: `${base}/api`,
    upload: `${base}/upload`,
  }
  return {
    urls,
    videos,
    revoked,
    asked,
    troubles,
    state,
    /** What a person does in the browser. */
    async allow(consent: string, answer: Record<string, string> = { code: "once" }): Promise<Response> {
      const page = new URL(consent)
      const back = new URL(page.searchParams.get("redirect_uri")!)
      back.search = new URLSearchParams({ state: page.searchParams.get("state")!, ...answer }).toString()
      return fetch(back)
    },
    close() {
      server.closeAllConnections()
      return new Promise((closed) => server.close(closed))
    },
  }
}

export type TestService = Awaited<ReturnType<typeof startTestService>>
