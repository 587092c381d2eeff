/*
 * Tries the policy of the app's page in a real browser: first that a worker, an audio worklet, a
 * compiled project and the bridge work under it, then that foreign scripts, frames and objects are
 * refused. Both tests share one page. Functions given to `evaluate` run in that page, so they
 * reach its globals and their arguments, but nothing of this module.
 */
import { tmpdir } from "node:os"
import { afterAll, beforeAll, expect, test } from "vitest"
import type { UntypedBridge } from "../preload/bridge"
import { type AppPage, openAppPage } from "./host/test-host/app-page"
import { compileScene } from "./host/test-host/open"
import type * as testPage from "./host/test-host/page"

declare const script: typeof testPage
// The channels here are the test's own.
declare const pelmor: UntypedBridge

let app: AppPage
beforeAll(async () => {
  app = await openAppPage("src/renderer/host/test-host/page.ts", tmpdir())
  // Adding up the bytes shows that the whole array arrived, not just that the call did.
  app.loopback.calls.handle("app:sum", (_caller, bytes) => (bytes as Uint8Array).reduce((sum, byte) => sum + byte, 0))
})
// `app` is still undefined if opening the page failed.
afterAll(() => app?.close())

test("all of the app's own parts run under its page's policy", async () => {
  const code = await compileScene("", '<rect id="a" />')
  const outcome = await app.page.evaluate(async (code) => {
    const worker = new Worker(URL.createObjectURL(new Blob(["postMessage('worker')"])))
    // Set in the same task that starts the worker, so its message can't come too early.
    const heard = new Promise((hear) => {
      worker.onmessage = ({ data }) => hear(data)
    })
    await new AudioContext().audioWorklet.addModule("meter-processor.js")
    const mount = await script.runProject({ ok: true, code })
    // So large that it takes the way through the bridge's own worker.
    const sum = await pelmor.invoke("app:sum", new Uint8Array(5_000_000).fill(1))
    return [await heard, script.outline(mount).length, sum]
  }, code)
  // Three lines of outline: stage, scene and rect, as the root is left out.
  expect(outcome).toEqual(["worker", 3, 5_000_000])
})

test("nothing else runs there", async () => {
  const outcome = await app.page.evaluate(async () => {
    const refused: string[] = []
    addEventListener("securitypolicyviolation", ({ effectiveDirective }) => refused.push(effectiveDirective))
    // A script made by `createElement` runs when it is appended, unlike one in `innerHTML`, so
    // only the policy stops these.
    const put = (tag: string, props: object) => document.body.append(Object.assign(document.createElement(tag), props))
    const run = "globalThis.hasRun = true"
    put("script", { textContent: run })
    put("script", { src: `data:text/javascript,${run}` })
    put("script", { src: URL.createObjectURL(new Blob([run])) })
    put("script", { src: pelmorAddress("pelmor-media://file/a.js") })
    put("div", { innerHTML: `<img src="data:," onerror="${run}">` })
    put("iframe", { src: `data:text/html,<script>${run}</script>` })
    put("iframe", { src: pelmorAddress("pelmor-media://file/a.html") })
    put("object", { data: "index.html" })
    put("img", { src: "index.js" })
    // A string given to a timer is compiled as `eval` would, which is reported as `script-src`.
    setTimeout(run)
    const end = performance.now() + 60_000
    // Reports come late and one by one; the time limit turns a lacking one into a failed
    // comparison instead of a hang.
    while (refused.length < 10 && performance.now() < end) await new Promise((passed) => setTimeout(passed, 100))
    // Sorted, since their order isn't fixed; duplicates stay, so that each attempt counts. Frames
    // have globals of their own, so they show in the reports and not in `hasRun`.
    return { refused: refused.sort(), hasRun: "hasRun" in globalThis }
  })
  expect(outcome).toEqual({
    refused: [
      ...["frame-src", "frame-src", "img-src", "object-src", "script-src", "script-src-attr"],
      ...["script-src-elem", "script-src-elem", "script-src-elem", "script-src-elem"],
    ],
    hasRun: false,
  })
})
