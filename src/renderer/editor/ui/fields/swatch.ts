let context: CanvasRenderingContext2D | null | undefined

/** A colour as the system's picker knows it; black for what it can't show. */
export function swatchHex(value: unknown): string {
  if (typeof value !== "string" || value.trim() === "") return "#000000"
  if (isHex(value)) return value
  context ??= document.createElement("canvas").getContext("2d")
  if (!context) return "#000000"
  context.fillStyle = "#000000"
  context.fillStyle = value
  const read = String(context.fillStyle)
  return isHex(read) ? read : "#000000"
}

const isHex = (text: string) => /^#[0-9a-f]{6}$/i.test(text)
