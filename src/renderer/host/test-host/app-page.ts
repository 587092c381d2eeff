import { readFile, symlink } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { fileURLToPath } from "node:url"
import * as esbuild from "esbuild"
import type { Page } from "puppeteer-core"
import { installMediaProtocol } from "../../../main/media/serve/media-scheme"
import { installSandboxProtocol } from "../../../main/windows/sandbox"
import type { Loopback } from "../../../shell/loopback/loopback"
import { startTestBrowser } from "../../../shell/loopback/test-browser"

export interface AppPage {
  page: Page
  loopback: Loopback
  close(): Promise<void>
}

/**
 * The app's own page under its real policy, with another script in place of the app's; what that exports stands in
 * the page as `globalThis.script`. Media is served from `folder`, everything else from the built app. Without its policy
 * the page shows what the code alone keeps out.
 */
export async function openAppPage(script: string, folder: string, hasPolicy = true): Promise<AppPage> {
  const html = await readFile("src/renderer/index.html", "utf8")
  const guarded = hasPolicy ? html : html.replace("content-security-policy", "none")
  const browser = await startTestBrowser(guarded, { isBusy: true })
  const { schemes } = browser.loopback
  installMediaProtocol(schemes, { roots: () => [folder], origins: ["file://"] })
  installSandboxProtocol(schemes, "dist")
  const pages = dirname(fileURLToPath(browser.address))
  await esbuild.build({
    stdin: {
      contents: `import * as script from ${JSON.stringify(resolve(script))}; Object.assign(globalThis, { script })`,
      resolveDir: ".",
    },
    bundle: true,
    format: "esm",
    outfile: join(pages, "index.js"),
  })
  await esbuild.build({
    entryPoints: {
      "film-worker": "src/renderer/host/media/exact/film/film-worker.ts",
      "grade-worker": "src/renderer/host/media/exact/pixels/grade-worker.ts",
      "meter-processor": "src/renderer/host/sound/meters/processor.ts",
    },
    bundle: true,
    format: "iife",
    outdir: pages,
  })
  await symlink(resolve("dist/renderer/assets"), join(pages, "assets"))
  const { page } = await browser.open()
  return { page, loopback: browser.loopback, close: () => browser.close() }
}
