import { EventEmitter } from "node:events"
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import * as esbuild from "esbuild"
import type { Page as BrowserPage } from "puppeteer-core"
import { browserSwitches } from "../browser/switches"
import type { Line } from "../calls/page-line"
import type { Page } from "../shell"
import { createLoopback, type Loopback } from "./loopback"
import { launchBrowser, openSharedContext } from "./test-shared-browser"

const LONGEST_WAIT_MS = 60_000

export interface TestBrowser {
  loopback: Loopback
  /** The app's page, as the product names it. */
  address: string
  /** A size is the window's from the start: a busy browser may draw nothing more for a while after another one. */
  open(size?: { width: number; height: number }): Promise<TestWindow>
  close(): Promise<void>
}

export interface TestWindow {
  /** The page as a person's hands and eyes have it. */
  page: BrowserPage
  line: Line
  /** The page as the main process knows it when it calls. */
  caller: Page
}

export interface TestBrowserOptions {
  /** For people to see and use. */
  isVisible?: boolean
  /**
   * Its pages play, draw on the graphics card or run projects. Those of other test files would hold them up, so they have
   * a browser of the same run to themselves.
   */
  isBusy?: boolean
  /** In a browser of its own, which starts in a second: only there pages have the disk that large arrays cross by. */
  hasDisk?: boolean
}

/** Without a display a window never comes, and whoever waits for it would wait for ever. */
export function needDisplay(): void {
  if (process.platform !== "linux" || process.env.DISPLAY || process.env.WAYLAND_DISPLAY) return
  throw new Error("This opens a window, and there is no display: run it with `xvfb-run -a`.")
}

/** A headless browser with the real bridge in its windows, for tests and benchmarks. */
export async function startTestBrowser(
  html = "<!doctype html>",
  { isVisible, isBusy, hasDisk }: TestBrowserOptions = {},
): Promise<TestBrowser> {
  if (isVisible) needDisplay()
  const folder = await mkdtemp(join(tmpdir(), "pelmor-test-"))
  const [indexFile, bridge, profile] = [
    join(folder, "page", "index.html"),
    join(folder, "bridge.js"),
    join(folder, "profile"),
  ]
  await mkdir(join(folder, "page"))
  await writeFile(indexFile, html)
  await esbuild.build({ entryPoints: ["src/preload/preload.ts"], bundle: true, format: "iife", outfile: bridge })
  const loopback = createLoopback({ indexFile, bridge })
  await loopback.start()
  const { switches } = loopback.addresses
  const kind = { profile, isHidden: !isVisible, addresses: loopback.addresses }
  const browser =
    (isVisible || hasDisk ? undefined : await openSharedContext(Number(switches[0]!.split(":").at(-1)), isBusy)) ??
    (await launchBrowser(browserSwitches(kind)))
  const address = pathToFileURL(indexFile).href

  return {
    loopback,
    address,
    async open(size) {
      const page = await browser.newPage()
      if (size) await page.setViewport(size)
      // As long as all that tests wait for: it only ends what hangs.
      page.setDefaultTimeout(LONGEST_WAIT_MS)
      await page.browserContext().setPermission("*", { permission: { name: "local-fonts" }, state: "granted" })
      const events = new EventEmitter()
      page.on("request", (request) => {
        if (request.isNavigationRequest() && request.frame() === page.mainFrame()) events.emit("navigating")
      })
      const on = (event: string, listener: () => void) => {
        events.on(event, listener)
        return () => events.off(event, listener)
      }
      const send = (channel: string, ...values: unknown[]) => line.send(channel, values)
      const restartGraphics = async () => {
        const session = await page.browser().target().createCDPSession()
        await session.send("Browser.crashGpuProcess")
      }
      const caller = { on, send, restartGraphics, freeMemory() {}, isGone: false } as unknown as Page
      const line = loopback.connect(caller, {
        profile,
        filePaths: (holder, key) => filePaths(page, holder, key),
      })
      await page.setCookie(loopback.addresses.cookie)
      await page.evaluateOnNewDocument(line.script)
      await page.goto(loopback.addresses.toBrowser(address))
      return { page, line, caller }
    },
    async close() {
      await browser.close()
      await loopback.stop()
      await rm(folder, { recursive: true, force: true, maxRetries: 10 })
    },
  }
}

async function filePaths(page: BrowserPage, holder: string, key: string): Promise<string[]> {
  const session = await page.createCDPSession()
  const { result } = await session.send("Runtime.evaluate", { expression: `globalThis.${holder}["${key}"]` })
  const { result: files } = await session.send("Runtime.getProperties", {
    objectId: result.objectId!,
    ownProperties: true,
  })
  const found = files.flatMap(({ enumerable, value }) => (enumerable && value?.objectId) || [])
  const told = await Promise.all(found.map((objectId) => session.send("DOM.getFileInfo", { objectId })))
  await session.detach()
  return told.map(({ path }) => path)
}
