// The browsers of a test run, which its files share: a start takes a second of a core, and each has its own graphics
// process. One is for all at once, and each worker of the run has one for the files whose pages need the machine.

import { mkdtemp, rm } from "node:fs/promises"
import { createServer } from "node:http"
import { connect, createServer as createSocketServer, type Socket } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import puppeteer, { type Browser, type BrowserContext } from "puppeteer-core"
import { NO_BUS } from "../browser/running-browser"
import { browserSwitches } from "../browser/switches"

/** Names the place where test files ask for a browser. */
const PLACE = "PELMOR_TEST_BROWSER"

/** A browser starts when the first test file asks for it. Gives what ends them. */
export async function offerSharedBrowsers(): Promise<() => Promise<void>> {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-browser-"))
  const browsers = new Map<string, Promise<Browser>>()
  const start = async (name: string) => {
    const switches = browserSwitches({ profile: join(folder, name), isHidden: true, addresses: { switches: [] } })
    // Each test file has a line of its own to it, which a pipe can't be.
    const browser = await launchBrowser(switches.filter((name) => name !== "--remote-debugging-pipe"))
    // One that crashed fails the file that it had, and no other.
    browser.once("disconnected", () => browsers.delete(name))
    return browser
  }
  const server = createServer(async ({ url: name = "" }, response) => {
    if (!browsers.has(name)) browsers.set(name, start(name))
    response.end((await browsers.get(name))!.wsEndpoint())
  })
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening))
  process.env[PLACE] = `http://127.0.0.1:${(server.address() as { port: number }).port}`
  return async () => {
    server.close()
    await Promise.all([...browsers.values()].map(async (browser) => (await browser).close()))
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
}

export function launchBrowser(switches: string[]): Promise<Browser> {
  return puppeteer.launch({
    executablePath: process.env.PELMOR_BROWSER || "/usr/bin/chromium",
    pipe: switches.includes("--remote-debugging-pipe"),
    ignoreDefaultArgs: true,
    args: [...switches, "about:blank"],
    env: { ...process.env, ...NO_BUS },
  })
}

/**
 * Opens a context of one's own in a browser of the run, in which the app's host names lead to that port. With `isBusy`
 * no other test file uses it meanwhile. Nothing outside a test run has such a browser.
 */
export async function openSharedContext(
  port: number,
  isBusy = false,
): Promise<Pick<Browser, "newPage" | "close"> | undefined> {
  const place = process.env[PLACE]
  if (!place) return
  const name = isBusy ? `worker-${process.env.VITEST_POOL_ID}` : "all"
  const browserWSEndpoint = await (await fetch(`${place}/${name}`)).text()
  let context: BrowserContext | undefined
  const browser = await puppeteer.connect({
    browserWSEndpoint,
    // The pages of other test files are none of ours.
    targetFilter: (target) => target.type() === "browser" || target.browserContext() === context,
  })
  const relay = await startRelay(port)
  context = await browser.createBrowserContext({
    proxyServer: `socks5://127.0.0.1:${relay.port}`,
    proxyBypassList: ["<-loopback>"],
  })
  return {
    async newPage() {
      const page = await context!.newPage()
      // Pages of other test files would take the focus from it.
      if (!isBusy) await page.emulateFocusedPage(true)
      return page
    },
    async close() {
      await context!.close()
      await browser.disconnect()
      relay.close()
    },
  }
}

/** Does for one context what the switch for host names does for a browser. It speaks as much SOCKS as browsers ask for. */
async function startRelay(port: number): Promise<{ port: number; close(): void }> {
  const sockets = new Set<Socket>()
  const server = createSocketServer((socket) => {
    sockets.add(socket.on("error", () => {}).on("close", () => sockets.delete(socket)))
    socket.once("data", () => {
      socket.write(Buffer.from([5, 0]))
      socket.once("data", (request) => {
        const [host, asked] = destination(request)
        const isOurs = /\.pelmor[^.]*\.localhost$/.test(host)
        const onward = connect(isOurs ? port : asked, isOurs ? "127.0.0.1" : host, () => {
          socket.write(Buffer.from([5, 0, 0, 1, 0, 0, 0, 0, 0, 0]))
          socket.pipe(onward).pipe(socket)
        })
        onward.on("error", () => socket.destroy()).on("close", () => socket.destroy())
        socket.on("close", () => onward.destroy())
      })
    })
  })
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening))
  return {
    port: (server.address() as { port: number }).port,
    close() {
      server.close()
      for (const socket of sockets) socket.destroy()
    },
  }
}

/** The host and port that a SOCKS request names: an address of four bytes, or a name after its length. */
function destination(request: Buffer): [host: string, port: number] {
  const isName = request[3] === 3
  const end = isName ? 5 + request[4]! : 8
  const host = isName ? request.toString("latin1", 5, end) : request.subarray(4, end).join(".")
  return [host, request.readUInt16BE(end)]
}
