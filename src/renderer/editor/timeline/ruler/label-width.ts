const FONT = "11px Inter, system-ui, sans-serif"

const widths = new Map<string, number>()
let context: CanvasRenderingContext2D | null | undefined

/** The width of a label in pixels. Digits of equal width run a little wider than those that are measured. */
export function labelWidth(text: string): number {
  const known = widths.get(text)
  if (known !== undefined) return known
  context ??= document.createElement("canvas").getContext("2d")
  if (!context) return 7 * text.length
  context.font = FONT
  const width = Math.ceil(context.measureText(text).width * 1.04) + 2
  widths.set(text, width)
  return width
}
