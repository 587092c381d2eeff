// A media provider for pictures of the gallery. It makes all of its media itself:
// "photo.jpg" and "portrait.jpg" are stills, "clip.mp4" shows its time, "ring.json" is an animation,
// "footage/missing.mp4" can't be found, "broken.jpg" can't be decoded and "late.jpg" hasn't loaded yet.

import type { Transcript } from "../../runtime/captions/transcript"
import type { MediaProvider } from "../../runtime/draw/media-provider"
import type { MediaInfo } from "../../runtime/timing/media-lookup"

/**
 * Sources that aren't listed have an empty info, with neither a size nor an error.
 */
const INFO: Record<string, MediaInfo> = {
  "clip.mp4": { duration: 10, width: 640, height: 360 },
  "ring.json": { duration: 2, width: 200, height: 100 },
  "footage/missing.mp4": { error: "There is no such file." },
}

export const galleryMedia: MediaProvider = {
  info: (src) => INFO[src] ?? {},
  // Any other source gives null, "broken.jpg" and "late.jpg" alike. Only the answer of failed
  // tells the two apart.
  image: (src) => (src === "photo.jpg" ? landscape(640, 360) : src === "portrait.jpg" ? landscape(240, 400) : null),
  // The time asked for is written into the picture, so a wrong trim or cut can be read off it: 2
  // becomes "2.00 s".
  frame: (src, _node, time) => (src === "clip.mp4" ? landscape(640, 360, `${time.toFixed(2)} s`) : null),
  lottie: (_src, _node, time, width, height) => ring(time, width, height),
  html: (_node, width, height) => page(width, height),
  transcript: (node) => (node.props.words as Transcript | undefined) ?? null,
  // The same circle in the middle of a 640 by 360 frame for each mask, whatever its source is
  // called.
  mask: () => ({ path: circle(320, 180, 130), width: 640, height: 360 }),
  failed: (src) => src === "broken.jpg",
}

/** Sky, sun and hills over all hues and a grey ramp, so that any change to colours shows. */
function landscape(width: number, height: number, label = ""): OffscreenCanvas {
  return drawn(width, height, (ctx) => {
    const sky = ctx.createLinearGradient(0, 0, 0, height)
    sky.addColorStop(0, "#2b6cb0")
    sky.addColorStop(0.7, "#fbd38d")
    ctx.fillStyle = sky
    ctx.fillRect(0, 0, width, height)
    ctx.fillStyle = "#fff7d6"
    ctx.fill(circle(width * 0.72, height * 0.28, height * 0.1))
    // Centres and radii are fractions of the picture. At 640 by 360 the first hill has its centre
    // at 128, 396, below the lower edge, and a radius of 230.4, so only its top shows, from about
    // y = 166 down.
    for (const [color, x, y, radius] of [
      ["#2f855a", 0.2, 1.1, 0.6],
      ["#22543d", 0.75, 1.25, 0.7],
    ] as const) {
      ctx.fillStyle = color
      ctx.fill(circle(width * x, height * y, width * radius * 0.6))
    }
    const cells = 12
    // Hues divide by the number of cells, 30 degrees apart, since 360 would be red again. Greys
    // divide by one less, so that the ramp runs from black to full white.
    for (let i = 0; i < cells; i++) {
      ctx.fillStyle = `hsl(${(i * 360) / cells} 90% 50%)`
      // A cell can have a broken width, such as 53.33 at 640 pixels. The extra pixel closes the
      // seam, and the next cell paints over what is too much.
      ctx.fillRect((i * width) / cells, height * 0.84, width / cells + 1, height * 0.08)
      ctx.fillStyle = `hsl(0 0% ${(i * 100) / (cells - 1)}%)`
      ctx.fillRect((i * width) / cells, height * 0.92, width / cells + 1, height * 0.08)
    }
    ctx.fillStyle = "#ffffff"
    ctx.font = `600 ${height * 0.14}px sans-serif`
    ctx.fillText(label, width * 0.05, height * 0.2)
  })
}

/** A ring that closes in two seconds. */
function ring(time: number, width: number, height: number): OffscreenCanvas {
  return drawn(width, height, (ctx) => {
    ctx.lineWidth = height * 0.12
    ctx.strokeStyle = "#f6ad55"
    ctx.beginPath()
    // Half a turn for each second, starting at the right: a quarter of the ring at 0.5 s, all of
    // it at 2 s.
    ctx.arc(width / 2, height / 2, height * 0.4, 0, time * Math.PI)
    ctx.stroke()
    ctx.strokeStyle = "#718096"
    ctx.lineWidth = 1
    // The outline runs along the edge of the canvas, so the picture shows how the whole animation
    // is fitted into its box, not just the ring.
    ctx.strokeRect(0, 0, width, height)
  })
}

function page(width: number, height: number): OffscreenCanvas {
  return drawn(width, height, (ctx) => {
    ctx.fillStyle = "#edf2f7"
    ctx.fillRect(0, 0, width, height)
    ctx.fillStyle = "#2d3748"
    ctx.font = "16px monospace"
    ctx.fillText("<p>page</p>", 10, 26)
  })
}

/**
 * Each call makes a canvas of its own, so a picture handed out earlier is never painted over by a
 * later one.
 */
function drawn(width: number, height: number, draw: (ctx: OffscreenCanvasRenderingContext2D) => void): OffscreenCanvas {
  const canvas = new OffscreenCanvas(width, height)
  draw(canvas.getContext("2d")!)
  return canvas
}

function circle(x: number, y: number, radius: number): Path2D {
  const path = new Path2D()
  path.arc(x, y, radius, 0, 2 * Math.PI)
  return path
}
