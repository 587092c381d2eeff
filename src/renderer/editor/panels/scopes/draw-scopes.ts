// How the scopes look: their scales, and the traces on them. All sizes are in pixels of the page.

import type { Rect } from "../../../../runtime/draw/box"
import { VECTOR_EXTENT } from "./counting"
import { type ColorTarget, colorTargets, FULL_BOX, nameSpots, TARGET_BOX } from "./targets"
import type { ScopeTraces } from "./traces"

const FONT = "10px Inter, system-ui, sans-serif"
/** Traces show through. */
const FAINT = "rgb(255 255 255 / 0.22)"
const RING = "#6a6a6a"
const LABEL = "#b4b4b4"
const SKIN = "rgb(220 170 120 / 0.43)"

/** A panel that is wider than this for its height has its scopes side by side. */
const SIDE_BY_SIDE_FROM = 1.33
const MARGIN = 2

/** The waveform's place, and the vectorscope's to its right or below it. */
export function scopePlaces(width: number, height: number): [waveform: Rect, vectorscope: Rect] {
  const isWide = width / height > SIDE_BY_SIDE_FROM
  const [w, h] = isWide ? [width / 2, height] : [width, height / 2]
  // A panel of 400 by 300 gives the waveform 196 by 296 pixels at 2, 2, and the vectorscope the
  // same size at 202, 2.
  const first = { x: MARGIN, y: MARGIN, width: w - 2 * MARGIN, height: h - 2 * MARGIN }
  return [first, isWide ? { ...first, x: w + MARGIN } : { ...first, y: h + MARGIN }]
}

/**
 * The font is set here for both scopes, and the vectorscope's names are measured with it. Without
 * traces, the scales are drawn alone.
 */
export function drawScopes(ctx: CanvasRenderingContext2D, width: number, height: number, traces?: ScopeTraces): void {
  const [waveform, vectorscope] = scopePlaces(width, height)
  ctx.font = FONT
  ctx.lineWidth = 1
  drawWaveform(ctx, waveform, traces?.waveform)
  drawVectorscope(ctx, vectorscope, traces?.vectorscope)
}

/** In percent of full light. */
const LEVELS = [0, 25, 50, 75, 100]
const LEAST_PLOT = 8

function drawWaveform(ctx: CanvasRenderingContext2D, place: Rect, trace: ImageBitmap | undefined): void {
  // The top label stands above the plot.
  const plot = { x: place.x + 4, y: place.y + 14, width: place.width - 8, height: place.height - 22 }
  // The labels take 8 pixels of the width and 22 of the height, so a place below 16 by 30 is left
  // empty; the sizes could even be negative there.
  if (plot.width < LEAST_PLOT || plot.height < LEAST_PLOT) return
  ctx.fillStyle = "#000"
  ctx.fillRect(plot.x, plot.y, plot.width, plot.height)
  if (trace) ctx.drawImage(trace, plot.x, plot.y, plot.width, plot.height)
  ctx.fillStyle = LABEL
  ctx.strokeStyle = FAINT
  ctx.textAlign = "left"
  ctx.textBaseline = "alphabetic"
  for (const level of LEVELS) {
    // The half pixel puts a line of width 1 on a single row of pixels instead of blurring it over
    // two. In a plot that starts at 16 and is 274 high, the level 25 falls at 221.5 and is drawn
    // at 222.5.
    const y = Math.round(plot.y + plot.height * (1 - level / 100)) + 0.5
    // The levels 0 and 100 are the edges of the plot and get a label but no line.
    if (level > 0 && level < 100) line(ctx, plot.x, y, plot.x + plot.width, y)
    ctx.fillText(String(level), plot.x + 3, level === 100 ? plot.y - 2 : y - 1)
  }
}

const DISC_MARGIN = 16

function drawVectorscope(ctx: CanvasRenderingContext2D, place: Rect, trace: ImageBitmap | undefined): void {
  // A place of 196 by 296 gives a diameter of 180, so a radius of 90 and 150 pixels for each unit
  // of Cb and Cr.
  const diameter = Math.min(place.width, place.height) - DISC_MARGIN
  if (diameter < DISC_MARGIN) return
  const radius = diameter / 2
  ctx.save()
  // From here to the last restore the origin is the middle of the disc, which disc, ray and box
  // rely on.
  ctx.translate(place.x + place.width / 2, place.y + place.height / 2)
  disc(ctx, radius)
  ctx.fillStyle = "#000"
  ctx.fill()
  drawGraticule(ctx, radius / VECTOR_EXTENT)
  if (trace) {
    ctx.save()
    disc(ctx, radius)
    // The trace is a square as wide as the disc, so its corners have to be cut off. The inner
    // restore ends the clip before the rim is stroked.
    ctx.clip()
    ctx.drawImage(trace, -radius, -radius, diameter, diameter)
    ctx.restore()
  }
  disc(ctx, radius)
  ctx.strokeStyle = RING
  ctx.stroke()
  ctx.restore()
}

/** Counted anticlockwise from +Cb. */
const SKIN_TONE_DEG = 123

/** Around the middle, with so many pixels for each unit of Cb and Cr. */
function drawGraticule(ctx: CanvasRenderingContext2D, scale: number): void {
  // Half of full saturation.
  const ring = 0.5 * scale
  for (const [radius, color] of [
    [ring, RING],
    [ring / 2, FAINT],
  ] as const) {
    disc(ctx, radius)
    ctx.strokeStyle = color
    ctx.stroke()
  }
  // Both axes take the faint colour that the last ring of the loop above has left in place.
  line(ctx, -ring, 0, ring, 0)
  line(ctx, 0, -ring, 0, ring)
  ctx.strokeStyle = RING
  // A tick stands at every 10 degrees, and those at every 30 are twice as long: 6 instead of 3
  // percent of the ring.
  for (let degrees = 0; degrees < 360; degrees += 10) ray(ctx, degrees, ring * (degrees % 30 === 0 ? 0.94 : 0.97), ring)
  ctx.strokeStyle = SKIN
  ray(ctx, SKIN_TONE_DEG, 0, ring)

  // Only these inner targets carry names; the ones at full amplitude are fainter boxes.
  const named = colorTargets(0.75)
  for (const target of named) box(ctx, target, scale, TARGET_BOX, 1)
  for (const target of colorTargets(1)) box(ctx, target, scale, FULL_BOX, 0.45)
  ctx.textAlign = "center"
  ctx.textBaseline = "middle"
  const names = named.map(({ name }) => ({ width: ctx.measureText(name).width, height: 8 }))
  for (const [i, { x, y }] of nameSpots(named, scale, names).entries()) {
    ctx.fillStyle = inkOf(named[i]!)
    ctx.fillText(named[i]!.name, x, y)
  }
}

function inkOf({ color }: ColorTarget, alpha = 1): string {
  // Channels from 0 to 1 become 40 to 240, so even pure blue, at 40 40 240, is lightened against
  // the black disc.
  return `rgb(${color.map((channel) => channel * 200 + 40).join(" ")} / ${alpha})`
}

function box(ctx: CanvasRenderingContext2D, target: ColorTarget, scale: number, side: number, alpha: number): void {
  ctx.strokeStyle = inkOf(target, alpha)
  // Cr grows upwards but the canvas counts downwards, hence the minus.
  ctx.strokeRect(target.cb * scale - side / 2, -target.cr * scale - side / 2, side, side)
}

/**
 * Only lays the path; the caller fills, clips or strokes it.
 */
function disc(ctx: CanvasRenderingContext2D, radius: number): void {
  ctx.beginPath()
  ctx.arc(0, 0, radius, 0, 2 * Math.PI)
}

function line(ctx: CanvasRenderingContext2D, x: number, y: number, toX: number, toY: number): void {
  ctx.beginPath()
  ctx.moveTo(x, y)
  ctx.lineTo(toX, toY)
  ctx.stroke()
}

function ray(ctx: CanvasRenderingContext2D, degrees: number, from: number, to: number): void {
  const angle = (degrees * Math.PI) / 180
  // The sine is negated so that angles run anticlockwise on the canvas: 90 degrees points straight
  // up.
  const [dx, dy] = [Math.cos(angle), -Math.sin(angle)]
  line(ctx, dx * from, dy * from, dx * to, dy * to)
}
