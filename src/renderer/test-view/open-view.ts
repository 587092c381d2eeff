// Shows one view of the editor by itself, in a page like the app's.

import { readdir, readFile, symlink } from "node:fs/promises"
import { dirname, join, resolve } from "node:path"
import { fileURLToPath } from "node:url"
import * as esbuild from "esbuild"
import type { Page } from "puppeteer-core"
import { page as pageBuild } from "../../../scripts/page-build.mjs"
import { startTestBrowser } from "../../shell/loopback/test-browser"
import type { BuildPage, OpenView } from "./open-on-film"

const VIEWS = "src/renderer/editor"
const ENDING = ".sample.tsx"

export interface ViewOptions {
  width?: number
  height?: number
  /** Device pixels for each pixel. */
  scale?: number
  /** Opens a window for a person. */
  isVisible?: boolean
}

/** `name` is that of a sample file, or of one of its samples: "controls" or "controls/buttons". */
export async function openView(name: string, options: ViewOptions = {}): Promise<OpenView> {
  const { width = 1200, height = 800, scale = 1, isVisible } = options
  const { file, sample, takesProject } = await findSample(name)
  const build: BuildPage = (folder) => buildPage(folder, file, sample)
  // Only a view that shows a project waits for the whole app.
  const open = takesProject ? (await import("./open-on-film")).openOnFilm : openPlain
  const { page, close } = await open(build, isVisible)
  page.on("pageerror", (error) => console.error(error))
  await page.setViewport(isVisible ? null : { width, height, deviceScaleFactor: scale })
  const fault = new Promise<never>((_, fail) => page.once("pageerror", fail))
  await Promise.race([page.waitForSelector("[data-is-shown]"), fault])
  // By then it has heard of its size, which closes menus.
  await page.evaluate(() => new Promise((next) => requestAnimationFrame(() => requestAnimationFrame(next))))
  await forceStates(page)
  return { page, close }
}

async function openPlain(build: BuildPage, isVisible?: boolean): Promise<OpenView> {
  const browser = await startTestBrowser(await readFile("src/renderer/index.html", "utf8"), { isVisible })
  const folder = dirname(fileURLToPath(browser.address))
  await Promise.all([build(folder), symlink(resolve("dist/renderer/assets"), join(folder, "assets"))])
  const { page } = await browser.open()
  return { page, close: () => browser.close() }
}

/** Samples show states that only a hand brings about: what has `data-forced="hover"` looks as if the pointer was on it. */
async function forceStates(page: Page): Promise<void> {
  const session = await page.createCDPSession()
  await session.send("DOM.enable")
  await session.send("CSS.enable")
  const { root } = await session.send("DOM.getDocument")
  const { nodeIds } = await session.send("DOM.querySelectorAll", { nodeId: root.nodeId, selector: "[data-forced]" })
  for (const nodeId of nodeIds) {
    const { attributes } = await session.send("DOM.getAttributes", { nodeId })
    const states = attributes[attributes.indexOf("data-forced") + 1]!.split(" ")
    await session.send("CSS.forcePseudoState", { nodeId, forcedPseudoClasses: states })
  }
}

/** The names of all sample files. */
export async function listViews(): Promise<string[]> {
  return (await sampleFiles()).map(nameOf).sort()
}

const nameOf = (file: string) => file.slice(file.lastIndexOf("/") + 1, -ENDING.length)

async function sampleFiles(): Promise<string[]> {
  const files = await readdir(VIEWS, { recursive: true })
  return files.filter((file) => file.endsWith(ENDING)).map((file) => join(VIEWS, file))
}

interface FoundSample {
  file: string
  sample: string
  takesProject: boolean
}

async function findSample(name: string): Promise<FoundSample> {
  const [view, asked] = name.split("/")
  const file = (await sampleFiles()).find((file) => nameOf(file) === view)
  if (!file) throw new Error(`There is no ${view}${ENDING}. There are: ${(await listViews()).join(", ")}`)
  const source = await readFile(file, "utf8")
  const samples = [...source.matchAll(/^export (?:function|const) (\w+)(?: = )?\((\w*)/gm)]
  const found = asked ? samples.find(([, sample]) => sample === asked) : samples[0]
  if (!found)
    throw new Error(`${file} has no sample ${asked}. It has: ${samples.map(([, sample]) => sample).join(", ")}`)
  return { file, sample: found[1]!, takesProject: found[2] !== "" }
}

/** Bundles this one sample, so that nobody's half-written view is in the way. */
async function buildPage(folder: string, file: string, sample: string): Promise<void> {
  const path = (file: string) => JSON.stringify(resolve(file))
  const contents = `
    import { showSample } from ${path("src/renderer/test-view/view-page.tsx")}
    import { ${sample} } from ${path(file)}
    void showSample(${sample})`
  await esbuild.build({
    ...pageBuild,
    format: "esm",
    stdin: { contents, resolveDir: "." },
    outfile: join(folder, "index.js"),
  })
}
