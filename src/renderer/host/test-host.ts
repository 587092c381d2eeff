/*
 * Bundles the sandbox's composition script and the page's script in memory, then opens a test
 * browser whose loopback answers the sandbox scheme. The page's script is added last, and what it
 * exports becomes the global `host`.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import * as esbuild from "esbuild"
import type { Page } from "puppeteer-core"
import { sandboxResponse } from "../../main/sandbox"
import { SANDBOX_SCHEME } from "../../shared/sandbox"
import type { Loopback } from "../../shell/loopback/loopback"
import { startTestBrowser } from "../../shell/loopback/test-browser"

export interface TestHost {
  /** A page like those of the app; `host` in it holds what `test-page.ts` exports. */
  page: Page
  loopback: Loopback
  close(): Promise<void>
}

declare global {
  var host: typeof import("./test-page")
}

/** A real browser page that runs projects in real realms, for tests, benchmarks and `scripts/show-project.mjs`. */
export async function startTestHost(): Promise<TestHost> {
  const [realm, host] = await Promise.all([
    bundle("src/sandbox/composition.ts"),
    bundle("src/renderer/host/test-page.ts", "host"),
  ])
  const browser = await startTestBrowser()
  // The composition script comes from the bundle just made, everything else from `dist` under the
  // working directory. A file that can't be read gives undefined instead of a rejection.
  const read = async (path: string) =>
    path === "sandbox/composition.js" ? realm : readFile(join("dist", path)).catch(() => undefined)
  browser.loopback.schemes.serve(SANDBOX_SCHEME, ({ address }) => sandboxResponse(address, read))
  const { page } = await browser.open()
  await page.addScriptTag({ content: Buffer.from(host).toString() })
  // Closing ends the whole browser, and the page with it.
  return { page, loopback: browser.loopback, close: () => browser.close() }
}

/**
 * With `write: false` nothing reaches the disk; one entry point gives one output, hence the first.
 */
async function bundle(entry: string, globalName?: string): Promise<Uint8Array> {
  const { outputFiles } = await esbuild.build({
    entryPoints: [entry],
    globalName,
    bundle: true,
    format: "iife",
    write: false,
    logLevel: "warning",
  })
  return outputFiles[0]!.contents
}
