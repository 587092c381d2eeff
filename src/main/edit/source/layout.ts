// Lines and indentation of a source text, so that what goes in looks like what stands around it.

/** Where the line that holds the position starts. */
export function lineStart(text: string, position: number): number {
  return text.lastIndexOf("\n", position - 1) + 1
}

/** Past the line break of the line that holds the position, or the end of the text. */
export function nextLine(text: string, position: number): number {
  const end = text.indexOf("\n", position)
  return end < 0 ? text.length : end + 1
}

/** The blanks that the line starts with. */
export function indentationAt(text: string, position: number): string {
  const start = lineStart(text, position)
  let end = start
  while (text[end] === " " || text[end] === "\t") end++
  return text.slice(start, end)
}

export function isBlank(text: string): boolean {
  return !text.trim()
}

/** The line break that the text uses. */
export function lineBreakOf(text: string): string {
  const end = text.indexOf("\n")
  return end > 0 && text[end - 1] === "\r" ? "\r\n" : "\n"
}

/** One step of the text's indentation. Elements tell it best: a shader in the text may be indented in its own way. */
export function indentUnit(text: string): string {
  return commonStep(text, /^([ \t]*)[<{]/gm) ?? commonStep(text, /^([ \t]*)[^\s*]/gm) ?? "  "
}

/** How much deeper the lines most often go than the line above. */
function commonStep(text: string, lines: RegExp): string | undefined {
  const steps = new Map<string, number>()
  let above: string | undefined
  for (const [, indentation = ""] of text.matchAll(lines)) {
    // What stands above the first one may be code, several steps further out.
    if (above !== undefined && indentation.length > above.length && indentation.startsWith(above)) {
      const step = indentation.slice(above.length)
      // A single blank is a slip, not a step.
      if (step !== " ") steps.set(step, (steps.get(step) ?? 0) + 1)
    }
    above = indentation
  }
  const [most] = [...steps].sort(([, a], [, b]) => b - a)
  return most?.[0]
}
