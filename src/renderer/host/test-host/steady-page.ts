// The page in which the steady canvas is tested: what it shows while pictures come late.

import { drawScene } from "../../../runtime/draw/draw-scene"
import type { MediaProvider } from "../../../runtime/draw/media-provider"
import { mount, node } from "../../../runtime/scene/test-tree"
import { resolveWorld } from "../../../runtime/timing/resolve"
import { SteadyCanvas } from "../steady-canvas"

const later = (ms: number) => new Promise((passed) => setTimeout(passed, ms))

export const steadyPage = {
  /** Jumps from a red clip to others, and gives the colours that the canvas shows on its way. */
  async jumpAround(): Promise<Record<string, string>> {
    // `src` is also the colour that `plain` paints, and each clip fills one second: time 0 is red,
    // 1 blue, 2 lime.
    const clip = (src: string, start: number) => node("video", { src, start, end: start + 1, width: 9, height: 9 })
    const scene = node(
      "scene",
      { width: 9, height: 9, fill: "#000000" },
      clip("red", 0),
      clip("blue", 1),
      clip("lime", 2),
    )
    const stage = node("stage", {}, scene)
    mount(stage)
    // The pictures that have come. Adding or deleting a name is how the steps below make one late.
    const there = new Set(["red"])
    const media: MediaProvider = {
      info: () => ({ duration: 9 }),
      image: () => null,
      frame: (src) => (there.has(src) ? plain(src) : null),
      html: () => null,
      transcript: () => null,
    }
    const canvas = document.createElement("canvas")
    // Without a width the pixel that `look` reads lies outside the canvas, so a colour shows there
    // only once drawing has sized it.
    canvas.width = 0
    let time = 0
    // Names `steady` before it is declared, so it must not run until the constructor below has
    // returned.
    const draw = (isPlaying = false) =>
      steady.draw({ width: 9, height: 9, media, isPlaying }, (ctx, watched = media) => {
        // As a monitor does, which shows the scene somewhere in its room.
        ctx.translate(4, 0)
        drawScene(ctx, scene, time, { media: watched, spans: resolveWorld(stage, watched), scale: 1 })
      })
    const steady = new SteadyCanvas(canvas, draw)
    const shown: Record<string, string> = {}
    // Pixel (4, 4) is in the scene's first column, as the scene is moved 4 to the right. Alpha is
    // dropped: red reads "255,0,0", while black and an empty canvas both read "0,0,0".
    const look = (when: string) => {
      shown[when] = canvas.getContext("2d")!.getImageData(4, 4, 1, 1).data.slice(0, 3).join()
    }
    draw()
    look("first")
    time = 1
    draw()
    look("after a jump")
    there.add("blue")
    draw()
    look("with its picture")
    time = 2
    draw()
    look("before one that never comes")
    // Nothing here draws during the wait, so a changed reading comes from the steady canvas
    // itself.
    await later(1500)
    look("a second later")
    time = 0
    draw()
    time = 2
    draw()
    look("at once the next time")
    there.add("lime")
    draw()
    look("when it comes after all")
    there.delete("lime")
    // Going through red puts another picture on the canvas before lime is missed again.
    time = 0
    draw()
    time = 2
    draw()
    look("before its next picture")
    there.delete("blue")
    time = 1
    draw(true)
    look("while it plays")
    time = 0
    draw()
    look("paused again")
    return shown
  },
}

Object.assign(globalThis, { page: steadyPage })

/**
 * `color` must be a CSS colour: a canvas ignores other values and would paint its default black.
 */
function plain(color: string): OffscreenCanvas {
  const ctx = new OffscreenCanvas(2, 2).getContext("2d")!
  ctx.fillStyle = color
  ctx.fillRect(0, 0, 2, 2)
  return ctx.canvas
}
