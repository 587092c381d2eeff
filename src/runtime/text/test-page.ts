// A page that lays text out beside the browser's own layout, for the tests.
import { loadFamily } from "../../renderer/fonts/load"
import { layoutText } from "./layout"
import { setFont, type TextStyle } from "./style"

const context = new OffscreenCanvas(1, 1).getContext("2d")!

const style = (fontFamily: string): TextStyle => ({
  fontFamily,
  fontSize: 40,
  fontWeight: "400",
  fontStyle: "normal",
  letterSpacing: 0,
  textCase: "original",
})

export const textPage = {
  /** How far each run of the text, its blanks aside, is from where the browser puts it on a line. */
  async offsets(text: string): Promise<{ chars: string; pixels: number }[]> {
    await loadFamily("Inter")
    const line = document.createElement("div")
    line.style.cssText = `font: 40px "Inter", sans-serif; white-space: pre; unicode-bidi: plaintext; width: max-content`
    line.textContent = text
    document.body.append(line)
    const left = line.getBoundingClientRect().left
    const runs = layoutText(context, text, style("Inter"), [], {}).tokens.filter(({ chars }) => chars.trim())
    const offsets = runs.map(({ chars, x }) => {
      const places = occurrences(text, chars).map((start) => leftEdge(line.firstChild!, start, chars.length) - left)
      return { chars, pixels: Math.min(...places.map((place) => Math.abs(place - x))) }
    })
    line.remove()
    return offsets
  },

  /** The font that a canvas draws with once it was given that style. */
  font(changes: Partial<TextStyle>): string {
    context.font = "10px serif"
    setFont(context, { ...style("Inter"), ...changes })
    return context.font
  },

  /** Width of a text before and after its font has loaded. */
  async widths(fontFamily: string): Promise<[before: number, after: number]> {
    const width = () => layoutText(context, "Sample words", style(fontFamily), [], {}).lines[0]!.width
    const before = width()
    await loadFamily(fontFamily)
    await document.fonts.ready
    return [before, width()]
  },
}

Object.assign(globalThis, { page: textPage })

function occurrences(text: string, chars: string): number[] {
  return Array.from({ length: text.length }, (_, start) => start).filter((start) => text.startsWith(chars, start))
}

function leftEdge(text: Node, start: number, length: number): number {
  const range = document.createRange()
  range.setStart(text, start)
  range.setEnd(text, start + length)
  return Math.min(...[...range.getClientRects()].map((rect) => rect.left))
}
