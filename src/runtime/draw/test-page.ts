// The page in which the tests of drawing run: it draws scenes that come as data, and tells what came of them.

import type { Props, SceneNode } from "../scene/node"
import { mount, node } from "../scene/test-tree"
import type { MediaInfo } from "../timing/media-lookup"
import { resolveWorld } from "../timing/resolve"
import { newCanvas } from "./canvas"
import { drawScene } from "./draw-scene"
import { holderMatrix } from "./holder"
import type { MediaProvider } from "./media-provider"

/** An element as its tag, props and children. */
export type Tree = readonly [tag: string, props?: Props, ...children: (Tree | string)[]]

export interface Drawn {
  /** The colours at the points, as eight hex digits. */
  colors: string[]
  /** What was reported as drawn: the element's id, its place on the canvas and its size. */
  boxes: { id: unknown; toDevice: number[]; width: number; height: number; holder?: readonly number[] }[]
  /** The sizes that lottie pictures were asked for. */
  lotties: string[]
  /** What GPU paints were given to run on: its size, its clocks and the colour in its middle. */
  shaderRuns: Record<string, unknown>[]
}

export interface Options {
  time?: number
  scale?: number
  background?: boolean
  /** The id of the text that someone types in, and what it says so far. */
  typed?: { id: string; text: string }
  /** The canvas has been through a draw that broke off when a video was asked for. */
  brokeOff?: boolean
}

export const testPage = {
  draw(tree: Tree, points: readonly (readonly [x: number, y: number])[], options: Options): Drawn {
    const { time = 0, scale = 1, background, typed, brokeOff } = options
    const scene = treeNode(tree)
    const stage = node("stage", {}, scene)
    mount(stage)
    const drawn: Drawn = { colors: [], boxes: [], lotties: [], shaderRuns: [] }
    const media = testMedia(drawn)
    const ctx = newCanvas(1920, 1080)
    const spans = resolveWorld(stage, media)
    const draw = (using: MediaProvider) =>
      drawScene(ctx, scene, time, {
        media: using,
        spans,
        scale,
        background,
        typed: typed && { node: [...scene.walk()].find(({ id }) => id === typed.id)!, text: typed.text },
        onBox(node, { a, b, c, d, e, f }, width, height) {
          const holder = holderMatrix(ctx, node, time, { media, spans })
          drawn.boxes.push({ id: node.id, toDevice: [a, b, c, d, e, f], width, height, holder })
        },
      })
    if (brokeOff) {
      try {
        draw({
          ...media,
          frame() {
            throw new Error("The frame can't be read.")
          },
        })
      } catch {}
      ctx.clearRect(0, 0, 1920, 1080)
    }
    draw(media)
    drawn.colors = points.map(([x, y]) => hex(ctx.getImageData(x, y, 1, 1).data))
    return drawn
  },
}

Object.assign(globalThis, { page: testPage })

function treeNode([tag, props = {}, ...children]: Tree): SceneNode {
  return node(tag, props, ...children.map((child) => (typeof child === "string" ? child : treeNode(child))))
}

/** Pictures are white, shaders paint the left half green and videos change colour each second; masks cover the left half. */
function testMedia({ lotties, shaderRuns }: Drawn): MediaProvider {
  const infos: Record<string, MediaInfo> = {
    "ring.json": { width: 200, height: 100 },
    "offline.mp4": { error: "There is no such file." },
  }
  return {
    info: (src) => infos[src] ?? { duration: 10 },
    image: (src) => (src === "white.png" ? plain("#ffffff") : null),
    frame: (src, _node, time) =>
      src === "clip.mp4" ? plain(["#ff0000", "#00ff00", "#0000ff"][Math.floor(time)]!) : null,
    lottie(_src, _node, _time, width, height) {
      lotties.push(`${width}x${height}`)
      return plain("#ffffff")
    },
    html: () => plain("#ffffff"),
    transcript: () => null,
    mask() {
      const path = new Path2D()
      path.rect(0, 0, 1, 2)
      return { path, width: 2, height: 2 }
    },
    failed: (src) => src === "broken.png",
    shader(_paint, { source, uniforms, ...facts }) {
      const middle = [source.width >> 1, source.height >> 1] as const
      shaderRuns.push({ ...facts, color: hex(source.getContext("2d")!.getImageData(...middle, 1, 1).data) })
      const output = new OffscreenCanvas(source.width, source.height)
      const ctx = output.getContext("2d")!
      ctx.fillStyle = "#00ff00"
      ctx.fillRect(0, 0, output.width / 2, output.height)
      return output
    },
    shaderError: (paint) => (paint.props.wgsl === "lost" ? "lost" : null),
  }
}

function plain(color: string): OffscreenCanvas {
  const canvas = new OffscreenCanvas(2, 2)
  const ctx = canvas.getContext("2d")!
  ctx.fillStyle = color
  ctx.fillRect(0, 0, 2, 2)
  return canvas
}

const hex = (pixel: Uint8ClampedArray) =>
  `#${Array.from(pixel, (channel) => channel.toString(16).padStart(2, "0")).join("")}`
