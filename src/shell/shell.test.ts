import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { build } from "esbuild"
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest"
import { createShell } from "."
import type { Caller, Navigation } from "./shell"

const folder = mkdtempSync(join(tmpdir(), "pelmor-shell-"))
const indexFile = join(folder, "page", "index.html")
const bridgeFile = join(folder, "bridge.js")

beforeAll(async () => {
  mkdirSync(join(folder, "page"))
  writeFileSync(indexFile, '<title>Pelmor</title><script src="index.js"></script>')
  writeFileSync(
    join(folder, "page", "index.js"),
    `const frame = document.createElement("iframe")
     frame.sandbox = "allow-scripts"
     frame.src = pelmorAddress("pelmor-sandbox://composition/")
     const worker = new Worker("data:text/javascript,postMessage(0)")
     const workerRuns = new Promise((runs) => { worker.onmessage = runs })
     const workletRuns = new AudioContext().audioWorklet.addModule("worklet.js")
     frame.onload = async () => {
       await Promise.all([workerRuns, workletRuns])
       pelmor.send("worker:ready", await pelmor.invoke("app:greet", "window"))
     }
     addEventListener("DOMContentLoaded", () => document.body.append(frame))`,
  )
  writeFileSync(join(folder, "page", "worklet.js"), "")
  await build({ entryPoints: ["src/preload/preload.ts"], bundle: true, format: "iife", outfile: bridgeFile })
})
afterAll(() => rmSync(folder, { recursive: true, force: true }))

const look = { title: "Pelmor", width: 800, height: 600 }

test.each([
  { kind: "hidden", isPrepared: false },
  ...(process.env.DISPLAY ? [{ kind: "visible", isPrepared: true }] : []),
])(
  "a window that is $kind shows the app's page, which talks with the main process and frames a scheme",
  async (asked) => {
    const shell = createShell({ profile: join(folder, asked.kind), indexFile, bridgeFile, args: [] })
    onTestFinished(() => shell.stop())
    shell.schemes.serve("pelmor-sandbox", async () => ({
      status: 200,
      headers: { "content-type": "text/html" },
      body: "<title>Composition</title>",
    }))
    shell.calls.handle("app:greet", (_caller: Caller, name: string) => `Hello, ${name}`)
    const ready = new Promise((resolve) =>
      shell.calls.listen("worker:ready", (caller, text) => resolve([caller, text])),
    )
    const seen: Navigation[] = []
    shell.windows.onPage((page) => page.guard((navigation) => seen.push(navigation) > 0))
    await shell.start()
    if (asked.isPrepared) await shell.windows.prepare(look)

    const address = `${pathToFileURL(indexFile)}?role=worker`
    const { page } = shell.windows.open({ ...look, address, hidden: asked.kind === "hidden" })
    expect(await ready).toEqual([{ page, isMainFrame: true, address }, "Hello, window"])
    expect(page.address).toBe(address)
    expect(seen).toContainEqual({ address, isMainFrame: true })
    expect(seen).toContainEqual({ address: "pelmor-sandbox://composition/", isMainFrame: false })

    const closed = new Promise((resolve) => page.on("closed", resolve))
    await shell.stop()
    await closed
    expect(page.isGone).toBe(true)
  },
)
