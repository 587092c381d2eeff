import { cp, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import * as esbuild from "esbuild"
import type { Page } from "puppeteer-core"
import { compileProject } from "../../../main/compiler/compile"
import { sandboxResponse } from "../../../main/windows/sandbox"
import { SANDBOX_SCHEME } from "../../../shared/sandbox"
import type { Loopback } from "../../../shell/loopback/loopback"
import { startTestBrowser } from "../../../shell/loopback/test-browser"

export const SAMPLE = "src/renderer/host/test-host/sample-project"

export interface TestHost {
  /** A page like those of the app; `host` in it holds what `page.ts` exports. */
  page: Page
  loopback: Loopback
  close(): Promise<void>
}

declare global {
  var host: typeof import("./page")
}

/** Opens a real browser page that runs projects in real realms, for tests and benchmarks. */
export async function startTestHost(): Promise<TestHost> {
  const [realm, host] = await Promise.all([
    bundle("src/sandbox/composition.ts"),
    bundle("src/renderer/host/test-host/page.ts", "host"),
  ])
  const browser = await startTestBrowser(undefined, { isBusy: true })
  // The app's fonts lie in the built app; a page does without them where it isn't built.
  const read = async (path: string) =>
    path === "sandbox/composition.js" ? realm : readFile(join("dist", path)).catch(() => undefined)
  browser.loopback.schemes.serve(SANDBOX_SCHEME, ({ address }) => sandboxResponse(address, read))
  const { page } = await browser.open()
  await page.addScriptTag({ content: Buffer.from(host).toString() })
  return { page, loopback: browser.loopback, close: () => browser.close() }
}

/** Compiles a project of one file; elements without an id keep none. */
export async function compileSource(source: string): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-source-"))
  await writeFile(join(folder, "index.tsx"), source)
  const { code, error } = await compileProject(folder, { stamp: false })
  await rm(folder, { recursive: true })
  if (code === undefined) throw new Error(error)
  return code
}

/** Compiles a component that runs these lines and renders one scene with these elements. */
export function compileScene(lines: string, elements: string): Promise<string> {
  return compileSource(`
    import { useTicker } from "@pelmor/jsx"
    import { createEffect, createSignal, For, Show } from "solid-js"
    import { createStore } from "solid-js/store"
    export default function Project() {
      const { time, frame, hold } = useTicker()
      ${lines}
      return <stage id="stage"><scene id="main">${elements}</scene></stage>
    }`)
}

/** A project to try things on: a copy, since a compile writes ids into its source. */
export async function copySample(): Promise<string> {
  const copy = await mkdtemp(join(tmpdir(), "pelmor-sample-"))
  await cp(SAMPLE, copy, { recursive: true })
  return copy
}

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
