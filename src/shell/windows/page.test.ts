import { mkdtempSync, rmSync } from "node:fs"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { Browser } from "../browser/browser"
import { installedBrowser } from "../browser/installed"
import type { Tab } from "../browser/running-browser"
import type { Line, LineEnds } from "../calls/page-line"
import type { ConsoleLine, Navigation, PageEvents } from "../shell"
import { type PageOptions, WindowPage } from "./page"

const addresses = { toBrowser: (text: string) => text, toProduct: (text: string) => text, switches: [] }
const profile = mkdtempSync(join(tmpdir(), "pelmor-page-"))
const browser = new Browser(installedBrowser()!, { profile, isHidden: true, addresses })

/** What left the browser for anywhere but our own pages. */
const strays: string[] = []
const server = createServer(({ url = "", headers }, response) => {
  response.setHeader("content-type", "text/html")
  if (url.startsWith("/stray")) strays.push(url)
  if (url.startsWith("/redirect")) response.writeHead(302, { location: `/stray${url}` })
  response.end(
    url === "/frame"
      ? `<script>onmessage = ({ data }) => new Function(data)()
        console.log("from the frame")</script>`
      : `<title>Page</title><iframe sandbox="allow-scripts" src="http://localhost:${headers.host?.split(":")[1]}/frame"></iframe>`,
  )
})
let home = ""

beforeAll(async () => {
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening))
  home = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
})

afterAll(async () => {
  await browser.stop()
  server.close()
  server.closeAllConnections()
  rmSync(profile, { recursive: true, force: true })
})

/** The path of a file that a page holds; each window's line asks for it this way. */
let filePaths: LineEnds["filePaths"]

function open(address: string, script?: string): { page: WindowPage; tab: Promise<Tab> } {
  const line = { script: script ?? "", send() {}, close() {} } satisfies Line
  const connect: PageOptions["connect"] = (_page, path) => {
    filePaths = path
    return line
  }
  const tab = browser.open({ title: "Test", background: "#1e1e1e", width: 640, height: 480 })
  return {
    page: new WindowPage({ address, connect: script === undefined ? undefined : connect }, tab, addresses),
    tab,
  }
}

function next<E extends keyof PageEvents>(page: WindowPage, event: E): Promise<PageEvents[E]> {
  return new Promise((resolve) => {
    const stop = page.on(event, (detail) => {
      stop()
      resolve(detail)
    })
  })
}

/** Acts as the user would, whose click or key lets a page do more. */
async function act(tab: Promise<Tab>, expression: string): Promise<unknown> {
  const { result } = await (await tab).page.ask("Runtime.evaluate", { expression, userGesture: true })
  return result.value
}

test("a page tells how it fares, from its first document over a reload to its crash and back", async () => {
  const { page, tab } = open(home, "globalThis.bridge = [top === self, document.scripts.length]")
  const events: string[] = []
  for (const event of ["navigating", "loaded", "crashed", "closed"] as const) page.on(event, () => events.push(event))
  await next(page, "loaded")
  expect(await act(tab, "String(bridge)")).toBe("true,0")
  expect(await page.capture()).toMatchObject({ width: 640, height: 480 })

  void act(tab, "location.reload()")
  await next(page, "loaded")
  // It hears nothing any more.
  void act(tab, "for (;;);").catch(() => {})
  page.end()
  expect(await next(page, "crashed")).toEqual({ reason: "crashed", exitCode: expect.any(Number) })
  expect(page.isGone).toBe(true)
  ;(await tab).page.tell("Page.reload")
  await next(page, "loaded")
  expect(page.isGone).toBe(false)

  ;(await tab).browser.tell("Target.closeTarget", { targetId: (await tab).id })
  await next(page, "closed")
  expect(events).toEqual(["navigating", "loaded", "navigating", "loaded", "crashed", "navigating", "loaded", "closed"])
})

test("nothing leaves a page for an address that its guards refuse, and the page stays", async () => {
  const { page, tab } = open(home, "")
  const refused: Navigation[] = []
  page.guard((navigation) => {
    const isAllowed = !navigation.address.includes("/stray")
    if (!isAllowed) refused.push(navigation)
    return isAllowed
  })
  await next(page, "loaded")

  const link = (name: string, target = "") =>
    `Object.assign(document.createElement("a"), { href: "/stray-${name}", target: "${target}" })`
  const click = (link: string, how = "") =>
    `document.body.appendChild(${link}).dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true, ${how} }))`
  const inFrame = (code: string) => `frames[0].postMessage(${JSON.stringify(code)}, "*")`
  const attempts = {
    script: `location = "/stray-script"`,
    redirect: `location = "/redirect"`,
    link: click(link("link")),
    "new frame": `document.body.appendChild(document.createElement("iframe")).src = "/stray-frame"`,
    "sandboxed frame": inFrame(`location = "/stray-sandbox"`),
    "frame in the sandbox": inFrame(
      `document.body.appendChild(document.createElement("iframe")).src = "/stray-nested"`,
    ),
    "own document": `location = URL.createObjectURL(new Blob(["<title>Stray</title>"], { type: "text/html" }))`,
    "link to a new window": click(link("blank", "_blank")),
    "link with ctrl": click(link("ctrl"), "ctrlKey: true"),
    "new window": `open("/stray-window")`,
    "form to a new window": `document.body.appendChild(Object.assign(document.createElement("form"), { action: "/stray-form", target: "_blank" })).submit()`,
  }
  /** The guards are asked about these; the others don't get that far. */
  const guarded: Record<string, [path: string, isMainFrame: boolean]> = {
    script: ["/stray-script", true],
    redirect: ["/stray/redirect", true],
    link: ["/stray-link", true],
    "new frame": ["/stray-frame", false],
    "sandboxed frame": ["/stray-sandbox", false],
    "frame in the sandbox": ["/stray-nested", false],
  }
  const seen = () => refused.map(({ address, isMainFrame }) => [new URL(address).pathname, isMainFrame])
  for (const [name, attempt] of Object.entries(attempts)) {
    await act(tab, attempt)
    if (name in guarded) await vi.waitFor(() => expect(seen()).toContainEqual(guarded[name]))
    else await sleep(100)
  }
  expect(strays).toEqual([])
  expect(seen()).toEqual(Object.values(guarded))
  // The browser says a moment later that no new document came.
  await vi.waitFor(() => expect([page.address, page.isLoaded]).toEqual([home, true]))
  expect(await act(tab, "document.title")).toBe("Page")
  // A window that appears all the same closes again.
  const { browser } = await tab
  const windows = async () => (await browser.ask("Target.getTargets", { filter: [{ type: "page" }] })).targetInfos
  await expect.poll(windows).toHaveLength(1)
})

test("a document window runs no scripts", async () => {
  const html = "<title>Words</title><script>document.title = 'Script'</script>"
  const { page, tab } = open(`data:text/html,${encodeURIComponent(html)}`)
  await next(page, "loaded")
  const { targetInfo } = await (await tab).browser.ask("Target.getTargetInfo", { targetId: (await tab).id })
  expect(targetInfo.title).toBe("Words")
})

test("what any frame prints and what nothing catches is heard", async () => {
  const { page, tab } = open(home, "")
  const lines: ConsoleLine[] = []
  page.on("console", (line) => lines.push(line))
  await next(page, "loaded")
  await act(
    tab,
    `console.warn("careful", 1, undefined, null, { a: 1 }, -0); setTimeout(() => { throw new Error("lost") })`,
  )
  await vi.waitFor(() =>
    expect(lines).toMatchObject([
      { level: "info", message: "from the frame", script: expect.stringContaining("/frame"), line: 2 },
      { level: "warning", message: "careful 1 undefined null Object -0" },
      { level: "error", message: expect.stringMatching(/^Uncaught Error: lost/) },
    ]),
  )
})

test("an element that the browser had something to say about goes with its page's view", async () => {
  const { page, tab } = open(home, "")
  const lines: string[] = []
  page.on("console", ({ message }) => lines.push(message))
  await next(page, "loaded")
  await act(
    tab,
    `globalThis.field = document.createElement("input")
     field.type = "password"
     document.body.append(field)`,
  )
  await vi.waitFor(() => expect(lines.join()).toContain("Password"))
  await act(
    tab,
    `field.remove()
     globalThis.field = new WeakRef(field)`,
  )
  const session = (await tab).page
  await vi.waitFor(async () => {
    await session.ask("HeapProfiler.collectGarbage")
    const { result } = await session.ask("Runtime.evaluate", { expression: "field.deref() === undefined" })
    expect(result.value).toBe(true)
  }, 5000)
})

test("pages have the permissions that they were granted and no other", async () => {
  browser.permit(["localFonts", "audioCapture"])
  const { page, tab } = open(home, "")
  await next(page, "loaded")
  const ask = (name: string) => `navigator.permissions.query({ name: "${name}" }).then(({ state }) => state)`
  const states = await (await tab).page.ask("Runtime.evaluate", {
    expression: `Promise.all([${["local-fonts", "microphone", "camera", "geolocation", "notifications"].map(ask)}]).then(String)`,
    awaitPromise: true,
  })
  expect(states.result.value).toBe("granted,granted,denied,denied,denied")
})

test("the path of a file that the user picked is found", async () => {
  const { page, tab } = open(home, "")
  await next(page, "loaded")
  const session = (await tab).page
  const { result } = await session.ask("Runtime.evaluate", {
    expression: `globalThis.input = Object.assign(document.createElement("input"), { type: "file" })`,
  })
  await session.ask("DOM.setFileInputFiles", { files: [import.meta.filename], objectId: result.objectId })
  await act(tab, `globalThis.held = { "a key": [...input.files] }`)
  expect(await filePaths("held", "a key")).toEqual([import.meta.filename])
})
