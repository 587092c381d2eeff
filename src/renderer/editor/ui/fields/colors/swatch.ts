import { parseColor } from "../../../../../runtime/color"

/** A colour as the system's picker knows it, which is without its alpha; black for what is none. */
export function swatchHex(value: unknown): string {
  const channels = parseColor(value).slice(0, 3)
  return `#${channels.map((channel) => Math.round(channel).toString(16).padStart(2, "0")).join("")}`
}
