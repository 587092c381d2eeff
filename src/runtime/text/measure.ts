// Sizes of runs. Every frame lays out its texts anew and asks for the same words, so they are remembered.
import { type Baseline, fontString, setFont, type TextContext, type TextStyle } from "./style"

export type RunSize = {
  width: number
  /** From the top of the font's box to where the canvas baseline is. */
  ascent: number
  height: number
}

const known = new Map<string, RunSize>()
/** A size in motion makes every word new on each frame. */
const MOST_KNOWN = 20_000

/** A function that measures runs with the context, whose font it changes. */
export function measureWith(context: TextContext, baseline: Baseline): (style: TextStyle, chars: string) => RunSize {
  let current: TextStyle | undefined
  let font = ""
  let isSet = false
  return (style, chars) => {
    if (style !== current) {
      current = style
      font = `${fontString(style)}|${style.letterSpacing}|${baseline}|`
      isSet = false
    }
    const size = known.get(font + chars)
    if (size) return size
    if (!isSet) setFont(context, style, baseline)
    isSet = true
    return remember(font + chars, measure(context, style, chars))
  }
}

function measure(context: TextContext, { fontSize }: TextStyle, chars: string): RunSize {
  const { width, fontBoundingBoxAscent, fontBoundingBoxDescent } = context.measureText(chars)
  const ascent = fontBoundingBoxAscent ?? fontSize * 0.8
  return { width, ascent, height: ascent + (fontBoundingBoxDescent ?? fontSize * 0.2) }
}

let hearsOfFonts = false

function remember(key: string, size: RunSize): RunSize {
  // A font that has just loaded changes the size of text that was set in it before.
  if (!hearsOfFonts) globalThis.document?.fonts?.addEventListener("loadingdone", () => known.clear())
  hearsOfFonts = true
  if (known.size >= MOST_KNOWN) known.clear()
  known.set(key, size)
  return size
}
