// What the page of the HTML tests does: it has layers drawn and tells what came of them.

import type { Props, SceneNode } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import { htmlImage, htmlPending, type ResolveUrl, releaseHtml } from "./html-layer"

/** An element as its tag, props and children. */
export type Tree = readonly [tag: string, props?: Props, ...children: (Tree | string)[]]

/** Lays all of these out, clicks on whatever is there, and gives those that ran something in the page. */
export async function attack(attacks: readonly (string | Tree)[]) {
  const ran = new Set<number>()
  Object.assign(globalThis, { run: (index: number) => ran.add(index) })
  await Promise.all(
    attacks.map((markup, index) => {
      const tree = typeof markup === "string" ? ["div", { innerHTML: markup }] : markup
      return paint(JSON.parse(JSON.stringify(tree).replaceAll("run()", `run(${index})`)), [], { layer: `${index}` })
    }),
  )
  for (const host of document.querySelectorAll("canvas div > div")) {
    for (const element of host.shadowRoot?.querySelectorAll("*") ?? []) {
      element.dispatchEvent(new MouseEvent("click", { bubbles: true, cancelable: true }))
    }
  }
  await new Promise((passed) => setTimeout(passed, 500))
  return [...ran].map((index) => attacks[index])
}

const treeNode = ([tag, props, ...children]: Tree): SceneNode =>
  node(tag, props, ...children.map((child) => (typeof child === "string" ? child : treeNode(child))))

const layers = new Map<string, SceneNode>()

export interface Options {
  /** The layer that the markup belongs to; one of its own unless named. */
  layer?: string
  time?: number
  size?: [width: number, height: number]
  scale?: number
  /** Files of the project by the names in the markup; null for one that is not there. */
  files?: Record<string, string | null>
}

const resolveAmong =
  (files: Options["files"] = {}): ResolveUrl =>
  (src) => {
    const path = files[src]
    return path && pelmorAddress(`pelmor-media://file/${encodeURIComponent(path)}?v=${path.length}`)
  }

/** The colours at the points, as "r,g,b,a", once the layer has been painted; nothing where there is no picture. */
export async function paint(
  tree: Tree,
  points: [x: number, y: number][],
  { layer, time, size = [60, 30], scale, files }: Options = {},
) {
  const html = (layer && layers.get(layer)) || node("html")
  html.children = [treeNode(tree)]
  if (layer) layers.set(layer, html)
  const ask = () => htmlImage(html, ...size, resolveAmong(files), () => {}, time, scale)
  ask()
  await htmlPending(html)
  const picture = ask()
  if (!layer) releaseHtml([html.uid])
  return picture && colorsAt(picture, points)
}

function colorsAt(picture: CanvasImageSource, points: [x: number, y: number][]): string[] {
  const canvas = new OffscreenCanvas(1000, 1000).getContext("2d", { willReadFrequently: true })!
  canvas.drawImage(picture, 0, 0)
  return points.map(([x, y]) => canvas.getImageData(x, y, 1, 1).data.join())
}

/** Counts the pictures that come of a page that says something else on each of these frames. */
export async function countPictures(frames: number): Promise<number> {
  const html = node("html")
  let [pictures, last]: [number, unknown] = [0, null]
  for (let frame = 0; frame < frames; frame++) {
    html.children = [treeNode(["p", {}, `${frame}`])]
    const picture = htmlImage(html, 60, 30, () => null, () => {}) // biome-ignore format: one ask
    if (picture !== last) pictures++
    last = picture
    await new Promise(requestAnimationFrame)
  }
  releaseHtml([html.uid])
  return pictures
}

/** Releases a layer while it is being painted, and counts what it leaves in the document. */
export async function countLeftovers(): Promise<number> {
  const before = document.body.childElementCount
  const html = node("html", {}, node("p"))
  htmlImage(html, 60, 30, () => null, () => {}) // biome-ignore format: one ask
  const painting = htmlPending(html)
  await new Promise(requestAnimationFrame)
  releaseHtml([html.uid])
  await painting
  return document.body.childElementCount - before
}

/** From here on the page can't paint live elements. */
export function loseLivePainting(): void {
  CanvasRenderingContext2D.prototype.drawElementImage = () => {
    throw new Error("lost")
  }
}
