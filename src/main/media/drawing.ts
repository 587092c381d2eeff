import { readFile } from "node:fs/promises"
import { isEndlessDrawing } from "../../shared/media/endless-drawing"
import type { ProbeResult } from "../../shared/media/probe"

// What an SVG says of itself. ffprobe draws it to learn its size, which takes minutes for a detailed map and does not end
// for a few lines that show each other.

/** Larger ones are not served to windows. */
export const DRAWING_MAX = 64 * 1024 * 1024

type DrawingFacts = Pick<ProbeResult, "format" | "width" | "height" | "damage" | "tracks">

/** Nothing for a drawing that names no size in pixels: that is found by drawing it. */
export async function drawingFacts(path: string, size: number): Promise<DrawingFacts | undefined> {
  const text = size > DRAWING_MAX ? undefined : await readFile(path, "utf8")
  if (text === undefined || isEndlessDrawing(text)) {
    const reason = "It shows more than can be drawn. Save it with fewer parts, or as PNG."
    return { format: null, tracks: [], damage: { reason, until: 0 } }
  }
  const frame = frameOf(text.replace(/<!--.*?-->/gs, ""))
  if (!frame) return undefined
  const track = { id: 0, type: "video", codec: "svg", language: null, firstTimestamp: 0, duration: null } as const
  return { format: "svg_pipe", ...frame, tracks: [{ ...track, ...frame, orientation: 1 }] }
}

const ROOT = /<(?:[\w-]+:)?svg(?=[\s>/])(?:"[^"]*"|'[^']*'|[^"'>])*>/

/** Its sides, or those of its view box where it names none; one side alone scales the box. */
function frameOf(text: string): { width: number; height: number } | undefined {
  const root = ROOT.exec(text)?.[0] ?? ""
  const said = (name: string) => new RegExp(`\\s${name}\\s*=\\s*(["'])(.*?)\\1`, "s").exec(root)?.[2]?.trim()
  const sides = [said("width") ?? "100%", said("height") ?? "100%"]
  // Centimetres and points depend on whoever reads them.
  if (!sides.every((side) => /^[\d.]+(px|%)?$/.test(side))) return undefined
  const [width = 0, height = 0] = sides.map((side) => (side.endsWith("%") ? 0 : Number.parseFloat(side)))
  const [, , across = 0, down = 0] = (said("viewBox") ?? "").split(/[\s,]+/).map(Number)
  const scale = width / across || height / down || 1
  const frame = { width: Math.round(width || across * scale), height: Math.round(height || down * scale) }
  return frame.width > 0 && frame.height > 0 ? frame : undefined
}
