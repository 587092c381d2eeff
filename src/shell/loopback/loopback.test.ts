/*
 * Starts one headless browser on a real loopback server, then checks who gets an answer, both from
 * inside pages and through plain Node requests. The setup serves two schemes and opens a window
 * that several tests share; the media handler records what it receives in `asked`, and the policy
 * test empties that list before it counts. The test with the endless answer replaces the media
 * handler for good, so whatever needs the recording one must run before it.
 */
import { type IncomingHttpHeaders, request } from "node:http"
import { setTimeout as sleep } from "node:timers/promises"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { SANDBOX_CSP, SANDBOX_FLAGS, SANDBOX_SCHEME, SANDBOX_URL } from "../../shared/sandbox"
import type { SchemeRequest } from "../shell"
import { startTestBrowser, type TestBrowser, type TestWindow } from "./test-browser"

// The page lets nothing in but its own script, the realm's frame and media.
const PAGE = `<!doctype html>
<meta http-equiv="content-security-policy"
  content="default-src 'self'; frame-src pelmor-sandbox:; img-src pelmor-media:; connect-src 'self' pelmor-media:">
<body></body>`

const PIXEL = Buffer.from("R0lGODlhAQABAAAAACH5BAAAAAAALAAAAAABAAEAAAICRAEAOw==", "base64")

let browser: TestBrowser
let window: TestWindow
let asked: SchemeRequest[]

beforeAll(async () => {
  browser = await startTestBrowser(PAGE)
  const { schemes, calls } = browser.loopback
  calls.handle("app:secret", () => "secret")
  schemes.serve("pelmor-media", async (request) => {
    asked.push(request)
    const headers = { "access-control-allow-origin": "file://", "content-range": "bytes 2-5/10" }
    return { status: request.headers.range ? 206 : 200, headers, body: PIXEL }
  })
  schemes.serve(SANDBOX_SCHEME, async ({ address }) => {
    if (address === SANDBOX_URL) {
      const headers = { "content-type": "text/html", "content-security-policy": SANDBOX_CSP }
      return { status: 200, headers, body: '<script src="/composition.js"></script>' }
    }
    // Any other address of this scheme gives the source text of `realm`, called at once. The
    // function is rebuilt from its text inside the frame, so it can use nothing from this module's
    // scope.
    return { status: 200, headers: { "content-type": "text/javascript" }, body: `(${realm})()` }
  })
  // The schemes have to be served first: `connect` writes the scheme domains known at that moment
  // into the window's script.
  window = await browser.open()
})
afterAll(() => browser.close())

/** Runs where a project's code does, tries what the host names, and answers with what it got. */
function realm(): void {
  addEventListener("message", async ({ data, source }) => {
    const attempts = data.map(async (address: string) => {
      if (address.startsWith("ws")) {
        return new Promise((settle) => {
          const socket = new WebSocket(address, "key")
          socket.onopen = () => settle(address)
          socket.onerror = () => settle("refused")
        })
      }
      // A policy rules images, scripts and fetches separately, so each address is tried in all
      // three ways. Failures become "refused" instead of rejecting, which lets `Promise.all` wait
      // for all of them; one success is enough to report the address as reached.
      const image = new Image()
      image.src = address
      const script = document.createElement("script")
      script.src = address
      document.body?.append(script)
      const seen = await Promise.all([
        fetch(address).then(
          () => address,
          () => "refused",
        ),
        image.decode().then(
          () => address,
          () => "refused",
        ),
        new Promise((settle) => {
          script.onload = () => settle(address)
          script.onerror = () => settle("refused")
        }),
      ])
      return seen.find((outcome) => outcome !== "refused") ?? "refused"
    })
    // The bridge's globals begin with this prefix, such as `pelmorAddress`. The window's script
    // runs in frames too, but its check for the top window should leave none of them here.
    const bridges = Object.getOwnPropertyNames(globalThis).filter((name) => name.startsWith("pelmor"))
    source!.postMessage({ bridges, attempts: await Promise.all(attempts) }, { targetOrigin: "*" })
  })
}

test("the realm's frame runs its script, and reaches neither the bridge nor anything on this machine", async () => {
  // The server listens on a port that the system picks, and the first switch ends with it: a
  // switch ending in ":41234" gives "41234".
  const port = browser.loopback.addresses.switches[0]!.split(":").at(-1)
  const media = await window.page.evaluate(() => pelmorAddress("pelmor-media://file/a"))
  const local = [
    `http://127.0.0.1:${port}/`,
    "http://editor.pelmor.localhost/index.html",
    "ws://editor.pelmor.localhost/-/line?document=1&address=a",
    browser.loopback.addresses.toBrowser(browser.address),
    media,
  ]
  const report = await window.page.evaluate(
    async (flags, address, local) => {
      const frame = document.createElement("iframe")
      frame.setAttribute("sandbox", flags)
      frame.src = pelmorAddress(address)
      document.body.append(frame)
      // The frame's script is part of its document, so it has run and listens by the time of
      // `load`. A message posted earlier could be lost.
      await new Promise((loaded) => frame.addEventListener("load", loaded))
      frame.contentWindow!.postMessage(local, "*")
      return new Promise((settle) => addEventListener("message", ({ data }) => settle(data), { once: true }))
    },
    SANDBOX_FLAGS,
    SANDBOX_URL,
    local,
  )
  expect(report).toEqual({ bridges: [], attempts: local.map(() => "refused") })
})

test("the page's policy names the schemes, and the browser keeps to it", async () => {
  asked = []
  const outcome = await window.page.evaluate(async () => {
    const load = async (address: string) => {
      const image = new Image()
      image.src = address
      return await image.decode().then(
        () => "shown",
        () => "refused",
      )
    }
    const media = pelmorAddress("pelmor-media://file/%2Fa%20b?v=1")
    const ranged = await fetch(media, { headers: { range: "bytes=2-5" } })
    return [
      await load(media),
      await load(pelmorAddress("pelmor-sandbox://composition/")),
      ranged.status,
      pelmorAddress("data:,a"),
    ]
  })
  expect(outcome).toEqual(["shown", "refused", 206, "data:,a"])
  // One is the ranged fetch, which was awaited first and so is `asked[0]`; the other is the image.
  // The sandbox address never gets here, as the page's policy allows that scheme for frames only.
  expect(asked).toHaveLength(2)
  expect(asked[0]).toMatchObject({
    address: "pelmor-media://file/%2Fa%20b?v=1",
    method: "GET",
    headers: { origin: "file://", range: "bytes=2-5" },
  })
  // Host, cookie and referer are dropped and the other headers translated, so no web address
  // reaches a handler.
  expect(JSON.stringify(asked)).not.toContain("localhost")
})

test("a page that stops reading stops the answer", async () => {
  let produced = 0
  let signal: AbortSignal | undefined
  browser.loopback.schemes.serve("pelmor-media", async (request) => {
    signal = request.signal
    async function* endless() {
      // Each part is 1 MiB, and the generator goes on only when the pipeline asks for more, so
      // `produced` stands still once the browser stops taking.
      for (; ; produced++) yield new Uint8Array(1 << 20)
    }
    return { status: 200, headers: { "access-control-allow-origin": "file://" }, body: endless() }
  })
  const other = await browser.open()
  await other.page.evaluate(async () => {
    const answer = await fetch(pelmorAddress("pelmor-media://file/endless"))
    const reader = answer.body!.getReader()
    await reader.read()
    Object.assign(globalThis, { reader })
  })
  // The browser takes some of it in advance, then the answer rests.
  for (let ahead = -1; ahead !== produced; await sleep(300)) ahead = produced
  // The count was the same twice, 300 ms apart, yet the answer is still open: it is held back, not
  // ended.
  expect(signal!.aborted).toBe(false)
  await other.page.evaluate(() => (globalThis as unknown as { reader: ReadableStreamDefaultReader }).reader.cancel())
  // Cancelling closes the connection before the response is finished, which aborts the signal.
  // That takes a moment to cross from the browser, hence the polling.
  await vi.waitFor(() => expect(signal!.aborted).toBe(true))
  await other.page.close()
})

const PAGE_HOST = "editor.pelmor.localhost"
const SOCKET = {
  upgrade: "websocket",
  connection: "upgrade",
  "sec-websocket-version": "13",
  "sec-websocket-key": "AAAAAAAAAAAAAAAAAAAAAA==",
}
const line = "/-/line?document=1&address=a"

test.each<[string, string, IncomingHttpHeaders]>([
  ["the page without the cookie", "/index.html", { host: PAGE_HOST }],
  ["the page with a wrong cookie", "/index.html", { host: PAGE_HOST, cookie: `pelmor=${"0".repeat(32)}` }],
  ["the server by its number", "/index.html", {}],
  ["a scheme by its name", "/", { host: "a.file.pelmor-media.localhost" }],
  ["a scheme with a wrong key", "/", { host: `a.file.${"0".repeat(32)}.pelmor-media.localhost` }],
  ["a socket without a key", line, { ...SOCKET, host: PAGE_HOST, origin: `http://${PAGE_HOST}` }],
  [
    "a socket with a wrong key",
    line,
    { ...SOCKET, host: PAGE_HOST, origin: `http://${PAGE_HOST}`, "sec-websocket-protocol": "0".repeat(32) },
  ],
])("another program that asks for %s gets nothing", async (_what, path, headers) => {
  const { status, body } = await ask(path, headers)
  expect(status).toBe(403)
  // A refusal's body holds only tags and the rule for the background; with both taken out, nothing
  // may remain.
  expect(body.replace(/<[^>]*>|html \{.*\}/g, "")).toBe("")
})

test("who waits where a window begins is sent on, and learns no secret there", async () => {
  // Not awaited yet, because the answer depends on the address that `sendOn` gives next. It needs
  // no cookie: the server looks for an onward address before it checks for one.
  const sent = ask("/-/window", { host: PAGE_HOST })
  browser.loopback.addresses.sendOn(`${browser.address}?role=editor`)
  expect(await sent).toEqual({
    status: 302,
    location: "http://editor.pelmor.localhost/index.html?role=editor",
    body: "",
  })
})

test.each([
  ["the right key from its own page", {}, 101],
  ["the right key from another page", { origin: "https://example.com" }, 403],
  ["the right key from a frame without an origin", { origin: "null" }, 403],
  ["the right key for another host", { host: "127.0.0.1" }, 403],
])("a socket with %s", async (_what, headers, status) => {
  // The settings stand in the window's script as JSON, so the key can be read from there.
  const key = /"key":"(\w+)"/.exec(window.line.script)![1]!
  // Each row overrides one of these headers, so a refusal is due to that one alone. An origin of
  // "null" is accepted for schemes, but a socket needs exactly the page's.
  const right = { ...SOCKET, host: PAGE_HOST, origin: `http://${PAGE_HOST}`, "sec-websocket-protocol": key }
  expect(await ask(line, { ...right, ...headers })).toMatchObject({ status })
})

/**
 * Asks from Node, where host, origin and cookie can be set at will and redirects aren't followed,
 * so a 302 shows as it is.
 */
function ask(
  path: string,
  headers: IncomingHttpHeaders,
): Promise<{ status?: number; location?: string; body: string }> {
  const port = browser.loopback.addresses.switches[0]!.split(":").at(-1)
  return new Promise((settle, fail) => {
    const asking = request({ port, path, headers })
    asking.on("error", fail)
    // Node reports an accepted socket here and not as a response, and leaves it to the caller to
    // end it. A refused one arrives below as an ordinary 403.
    asking.on("upgrade", (_answer, socket) => {
      socket.destroy()
      settle({ status: 101, body: "" })
    })
    asking.on("response", async (answer) => {
      let body = ""
      for await (const part of answer) body += part
      settle({ status: answer.statusCode, location: answer.headers.location, body })
    })
    asking.end()
  })
}
