/** How much of a terminal's newest output is kept for a window that takes it over. */
export const BACKLOG_CHARS = 2 ** 20
const LINE_REACH = 4096

/** The end of a text, from the beginning of a line where one is near: there it is in no escape sequence. */
export function trimBacklog(text: string, limit = BACKLOG_CHARS): string {
  const cut = text.length - limit
  if (cut <= 0) return text
  if (text[cut - 1] === "\n") return text.slice(cut)
  const lineEnd = text.indexOf("\n", cut)
  return text.slice(lineEnd >= 0 && lineEnd - cut < LINE_REACH ? lineEnd + 1 : cut)
}
