import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { SANDBOX_CSP } from "../../shared/sandbox"
import type { Navigation, Page, SchemeAnswer, SchemeRequest } from "../../shell/shell"
import { readLogs } from "../log/log"
import { guardFrames, installSandboxProtocol, sandboxResponse } from "./sandbox"

test("the realm's page comes with its policy, its script and fonts from the built app", async () => {
  // The script and the fonts lie in different folders of the build, `sandbox` and
  // `renderer/assets`, yet are served from one host.
  const dist = await mkdtemp(join(tmpdir(), "pelmor-dist-"))
  await mkdir(join(dist, "sandbox"))
  await mkdir(join(dist, "renderer/assets"), { recursive: true })
  await writeFile(join(dist, "sandbox/composition.js"), "run()")
  await writeFile(join(dist, "renderer/assets/inter-latin-wght-normal-AbC123.woff2"), "font")

  let serve: (request: SchemeRequest) => Promise<SchemeAnswer> = () => Promise.reject()
  installSandboxProtocol({ serve: (_scheme, answer) => (serve = answer) }, dist)
  const get = (path: string) =>
    serve({
      address: `pelmor-sandbox://composition/${path}`,
      method: "GET",
      headers: {},
      signal: new AbortController().signal,
    })

  // These headers come with every answer, the 404 included. As `toEqual` allows no extra ones, it
  // also shows that the policy goes with the page alone and the open access with the font alone.
  const common = { "x-content-type-options": "nosniff", "referrer-policy": "no-referrer", "cache-control": "no-cache" }
  expect(await get("")).toEqual({
    status: 200,
    headers: { ...common, "content-type": "text/html; charset=utf-8", "content-security-policy": SANDBOX_CSP },
    body: expect.stringContaining('<script src="/composition.js"></script>'),
  })
  expect(await get("composition.js")).toEqual({
    status: 200,
    headers: { ...common, "content-type": "text/javascript; charset=utf-8" },
    body: Buffer.from("run()"),
  })
  expect(await get("assets/inter-latin-wght-normal-AbC123.woff2")).toEqual({
    status: 200,
    headers: { ...common, "content-type": "font/woff2", "access-control-allow-origin": "*" },
    body: Buffer.from("font"),
  })
  // A well-formed name without a file gives a 404 instead of a rejected promise.
  expect(await get("assets/gone.woff2")).toEqual({
    status: 404,
    headers: { ...common, "content-type": "text/plain" },
    body: "Not found",
  })
  await rm(dist, { recursive: true })
})

// URL parsing folds `assets/../main.js` into `/main.js` but leaves `%2e%2e%2f` as it stands, so
// both spellings are tried.
test.each([
  ...[
    "preload.js",
    "main.js",
    "renderer/index.html",
    "assets/../main.js",
    "assets/%2e%2e%2fmain.js",
    "assets/..%2fpreload.woff2",
    "assets/.hidden.woff2",
    "assets/sub/x.woff2",
    "assets/x.js",
    "sandbox/composition.js",
  ].map((path) => `pelmor-sandbox://composition/${path}`),
  "pelmor-sandbox://elsewhere/composition.js",
  "pelmor-media://composition/composition.js",
  "not a url",
])("%s is not found, and nothing is read for it", async (address) => {
  // The reader would succeed for any path, so an address that got through would show in the
  // status, the body and the call count.
  const read = vi.fn(async () => Buffer.from("secret"))
  expect(await sandboxResponse(address, read)).toMatchObject({ status: 404, body: "Not found" })
  expect(read).not.toHaveBeenCalled()
})

test("a frame stays on the realm, the main frame is left to its own guard", () => {
  vi.spyOn(console, "warn").mockImplementation(() => {})
  let allows: (navigation: Navigation) => boolean = () => false
  // The guard's result says whether the navigation may go on.
  guardFrames({ guard: (guard) => (allows = guard) } as Partial<Page> as Page)
  expect(allows({ address: "https://example.com", isMainFrame: true })).toBe(true)
  expect(allows({ address: "pelmor-sandbox://composition/", isMainFrame: false })).toBe(true)
  // This host merely begins with the realm's name, so comparing the start of the address without
  // its closing slash would let it pass.
  expect(allows({ address: "pelmor-sandbox://composition.example.com/", isMainFrame: false })).toBe(false)
  // The address has 220 characters, and the log keeps the first 120: the 20 up to the path and 100
  // of the x's.
  expect(allows({ address: `https://example.com/${"x".repeat(200)}`, isMainFrame: false })).toBe(false)
  expect(readLogs({ tail: 1 })).toMatchObject([
    {
      level: "warn",
      message: `[sandbox] refused a frame navigating to https://example.com/${"x".repeat(100)}`,
    },
  ])
})
