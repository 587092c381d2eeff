/** How much of a terminal's newest output is kept for a window that takes it over. */
export const BACKLOG_CHARS = 2 ** 20
const LINE_REACH = 4096

/** The end of a text, from the beginning of a line where one is near: there it is in no escape sequence. */
export function trimBacklog(text: string, limit = BACKLOG_CHARS): string {
  const cut = text.length - limit
  if (cut <= 0) return text
  const lineEnd = text[cut - 1] === "\n" ? cut - 1 : text.indexOf("\n", cut)
  const start = lineEnd >= 0 && lineEnd - cut < LINE_REACH ? lineEnd + 1 : cut
  return modesAfter(text.slice(0, start)) + text.slice(start)
}

/**
 * What a text leaves switched on or off, such as the screen of an editor or a hidden cursor: the rest would be drawn and
 * typed wrongly without it.
 */
function modesAfter(text: string): string {
  const modes = new Map<string, string>()
  // biome-ignore lint/suspicious/noControlCharactersInRegex: it begins every sequence.
  for (const [sequence, mode] of text.matchAll(/\x1b\[\?([\d;]+)[hl]/g)) {
    // The last one counts, and its place among the others.
    modes.delete(mode!)
    modes.set(mode!, sequence)
  }
  return [...modes.values()].join("")
}
