// Opens the gallery's page in a headless browser, for the tests and for `node bench/run.mjs gallery`.

import { symlink } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { fileURLToPath } from "node:url"
import * as esbuild from "esbuild"
import { startTestBrowser } from "../../../shell/loopback/test-browser"
import type { galleryPage } from "./page"

type GalleryPage = typeof galleryPage

export interface Gallery {
  /** Calls a function of the page. */
  ask<Name extends keyof GalleryPage>(
    name: Name,
    ...values: Parameters<GalleryPage[Name]>
  ): Promise<Awaited<ReturnType<GalleryPage[Name]>>>
  close(): Promise<void>
}

export async function openGallery(): Promise<Gallery> {
  const browser = await startTestBrowser('<!doctype html><script type="module" src="gallery.js"></script>')
  const folder = dirname(fileURLToPath(browser.address))
  await esbuild.build({
    entryPoints: ["src/runtime/draw/gallery/page.ts"],
    bundle: true,
    format: "esm",
    outfile: join(folder, "gallery.js"),
  })
  // The fonts that the built app brings.
  await symlink(resolve("dist/renderer/assets"), join(folder, "assets"))
  const { page } = await browser.open()
  const ask: Gallery["ask"] = (name, ...values) =>
    page.evaluate(
      (name, values) =>
        (globalThis as unknown as { gallery: Record<string, (...values: unknown[]) => never> }).gallery[name]!(
          ...values,
        ),
      name as string,
      values,
    )
  await ask("ready")
  return { ask, close: () => browser.close() }
}
