/**
 * Holds the known frame sizes and the rules for a frame's sides, free of any UI. A size is looked
 * up by exact match to get its name, checked side by side against the limits, and compared with
 * the old one by aspect ratio to tell whether the layout is affected.
 */
export interface FrameSize {
  width: number
  height: number
}

export const FRAME_FORMATS = [
  { name: "Long-form 16:9", width: 1920, height: 1080 },
  { name: "Short-form 9:16", width: 1080, height: 1920 },
  { name: "Square 1:1", width: 1080, height: 1080 },
  { name: "Portrait 4:5", width: 1080, height: 1350 },
  { name: "Cinema 21:9", width: 2560, height: 1080 },
  { name: "Anamorphic 2.39:1", width: 1920, height: 804 },
  { name: "4K UHD", width: 3840, height: 2160 },
  { name: "DCI 4K", width: 4096, height: 2160 },
  { name: "720p", width: 1280, height: 720 },
] as const

export const FRAME_MIN = 16
export const FRAME_MAX = 8192

/** The name of the format with exactly that size; empty for a size of one's own. */
export function formatOf(width: unknown, height: unknown): string {
  return FRAME_FORMATS.find((format) => format.width === width && format.height === height)?.name ?? ""
}

export const validSide = (side: number) => Number.isInteger(side) && side >= FRAME_MIN && side <= FRAME_MAX

/** What to know before the frame takes another shape; nothing where it keeps it. */
export function reframeNote(old: FrameSize, next: FrameSize): string | null {
  // A zero or NaN side has no ratio to compare, so there is nothing to say yet.
  if (!old.width || !old.height || !next.width || !next.height) return null
  // The tolerance absorbs rounding to whole pixels: 1920×1080 to 1920×1081 differs by about 0.002
  // and counts as the same shape.
  if (Math.abs(old.width / old.height - next.width / next.height) < 0.01) return null
  const turn = shapeOf(old) === shapeOf(next) ? "" : ` (${shapeOf(old)} to ${shapeOf(next)})`
  return `The shape changes${turn}. Elements keep their pixel positions and sizes, so some may end up off the frame or off center: ask the agent to lay them out again.`
}

function shapeOf({ width, height }: FrameSize): string {
  if (width === height) return "square"
  return width > height ? "landscape" : "vertical"
}
