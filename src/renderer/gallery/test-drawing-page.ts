// Opens pages that draw in a headless browser, as the app's windows would: for tests and benchmarks.

import { symlink } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { fileURLToPath } from "node:url"
import * as esbuild from "esbuild"
import type { Page as BrowserPage } from "puppeteer-core"
import { startTestBrowser, type TestBrowser, type TestBrowserOptions } from "../../shell/loopback/test-browser"
import type { galleryPage } from "./page"

type Functions = Record<string, (...values: never[]) => unknown>

export interface DrawingPage<Page extends Functions> {
  /** Calls one of the functions that the page offers. */
  ask<Name extends keyof Page & string>(
    name: Name,
    ...values: Parameters<Page[Name]>
  ): Promise<Awaited<ReturnType<Page[Name]>>>
  browser: TestBrowser
  page: BrowserPage
  close(): Promise<void>
}

export const openGallery = () => openDrawingPage<typeof galleryPage>("src/renderer/gallery/page.ts")

/** The file of a picture that is kept to compare with. */
export const referenceFile = (room: string, name: string) =>
  `src/renderer/gallery/references/${`${room}-${name}`.replace(/[^\w.]+/g, "-")}.png`

/** `script` is the page's source; it leaves its functions in `globalThis.page`. The fonts are those of the built app. */
export async function openDrawingPage<Page extends Functions>(
  script: string,
  options?: TestBrowserOptions,
): Promise<DrawingPage<Page>> {
  const browser = await startTestBrowser('<!doctype html><script type="module" src="page.js"></script>', options)
  const folder = dirname(fileURLToPath(browser.address))
  await esbuild.build({ entryPoints: [script], bundle: true, format: "esm", outfile: join(folder, "page.js") })
  await symlink(resolve("dist/renderer/assets"), join(folder, "assets"))
  const { page } = await browser.open()
  return {
    ask: (name, ...values) =>
      page.evaluate(
        (name, values) =>
          (globalThis as unknown as { page: Record<string, (...all: unknown[]) => never> }).page[name]!(...values),
        name,
        values as unknown[],
      ),
    browser,
    page,
    close: () => browser.close(),
  }
}
