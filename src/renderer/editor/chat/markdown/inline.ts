// Words with marks around them. What an agent writes becomes pieces that the page draws itself, never markup.

export type Inline =
  | { tag: "text" | "code"; v: string }
  | { tag: "strong" | "em" | "del"; c: Inline[] }
  | { tag: "link"; href: string; c: Inline[] }
  | { tag: "br" }

/** The same without its marks. */
export function plain(pieces: readonly Inline[]): string {
  return pieces.map((piece) => (piece.tag === "br" ? "\n" : "v" in piece ? piece.v : plain(piece.c))).join("")
}

/** The address of a web link, as the main process opens it; no other link leads anywhere. */
export function safeHref(target: string): string | undefined {
  return /^https?:\/\//i.test(target) ? target.replace(/^https?/i, (scheme) => scheme.toLowerCase()) : undefined
}

const ESCAPED = /[\\`*_~[\]()#+\-.!|>]/
// The limits keep a text full of brackets from being read over and over.
const LINK = /\[([^\]]{0,2000})\]\(\s*<?((?:[^\s()>]|\([^\s()>]{0,2000}\)){1,2000})>?(?:\s+"[^"]{0,1000}")?\s*\)/y
const ANGLED = /<(https?:\/\/[^\s>]{1,2000})>/y
const BARE = /https?:\/\/[^\s<]+/iy
const BEHIND_ADDRESS = /[.,;:!?)\]'"]/
const MARKS = [
  ["**", "strong"],
  ["__", "strong"],
  ["~~", "del"],
  ["*", "em"],
  ["_", "em"],
] as const
/** What may stand beside an underscore that is a mark, and not a part of a name. */
const BESIDE = /[\s\p{P}\p{S}]/u

/** A link's label holds no other link: one press must not open two addresses. */
export function inline(text: string, isLabel = false): Inline[] {
  const pieces: Inline[] = []
  /** What was looked for in vain is not further on either. */
  const missing = new Set<string>()
  let words = ""
  let at = 0

  function put(piece: Inline, end: number): void {
    if (words) pieces.push({ tag: "text", v: words })
    words = ""
    pieces.push(piece)
    at = end
  }

  while (at < text.length) {
    const char = text[at]!
    if (char === "\\" && ESCAPED.test(text[at + 1] ?? "")) {
      words += text[at + 1]
      at += 2
    } else if (char === "\n") put({ tag: "br" }, at + 1)
    else if (char === "`") readCode()
    else if ((isLabel || !readLink(char)) && !readMark(char)) {
      words += char
      at++
    }
  }
  if (words) pieces.push({ tag: "text", v: words })
  return pieces

  function readCode(): void {
    let from = at
    while (text[from] === "`") from++
    const run = text.slice(at, from)
    const end = missing.has(run) ? -1 : sameRun(text, run, from)
    if (end < 0) {
      missing.add(run)
      words += run
      at = from
      return
    }
    const code = text.slice(from, end)
    const isPadded = code.length > 2 && code.startsWith(" ") && code.endsWith(" ")
    put({ tag: "code", v: isPadded ? code.slice(1, -1) : code }, end + run.length)
  }

  function readLink(char: string): boolean {
    const read = (pattern: RegExp) => {
      pattern.lastIndex = at
      return pattern.exec(text)
    }
    if (char === "[") {
      const [whole, label, href] = read(LINK) ?? []
      if (whole) put({ tag: "link", href: href!, c: inline(label!, true) }, at + whole.length)
      return whole !== undefined
    }
    if (char === "<") {
      const [whole, href] = read(ANGLED) ?? []
      if (whole) put({ tag: "link", href: href!, c: [{ tag: "text", v: href! }] }, at + whole.length)
      return whole !== undefined
    }
    const isStart = at === 0 || /[\s(]/.test(text[at - 1]!)
    if (!isStart || (char !== "h" && char !== "H")) return false
    const href = withoutEnd(read(BARE)?.[0] ?? "")
    if (href) put({ tag: "link", href, c: [{ tag: "text", v: href }] }, at + href.length)
    return href !== ""
  }

  function readMark(char: string): boolean {
    for (const [mark, tag] of MARKS) {
      if (!text.startsWith(mark, at) || missing.has(mark)) continue
      const from = at + mark.length
      const mayOpen = char !== "_" || at === 0 || BESIDE.test(text[at - 1]!)
      if (!mayOpen || from >= text.length || text[from] === " ") continue
      const end = closingMark(text, mark, from + 1)
      if (end < 0) {
        missing.add(mark)
        continue
      }
      put({ tag, c: inline(text.slice(from, end), isLabel) }, end + mark.length)
      return true
    }
    return false
  }
}

/** An address without the signs of the sentence around it. A bracket that it opens itself is its own. */
function withoutEnd(address: string): string {
  let end = address.length
  let open = address.split("(").length - address.split(")").length
  while (end > 0 && BEHIND_ADDRESS.test(address[end - 1]!)) {
    if (address[end - 1] === ")" && open++ >= 0) break
    end--
  }
  return address.slice(0, end)
}

/** The next run of as many backquotes. */
function sameRun(text: string, run: string, from: number): number {
  for (let at = text.indexOf(run, from); at >= 0; at = text.indexOf(run, at)) {
    let end = at
    while (text[end] === "`") end++
    if (end - at === run.length) return at
    at = end
  }
  return -1
}

function closingMark(text: string, mark: string, from: number): number {
  const char = mark[0]!
  for (let at = text.indexOf(mark, from); at >= 0; at = text.indexOf(mark, at)) {
    // Of three in a row the inner one belongs to what is inside.
    let end = at
    while (text[end] === char) end++
    const isWhole = mark.length === 2 || end - at !== 2
    const behind = text[end]
    const mayClose = char !== "_" || behind === undefined || BESIDE.test(behind)
    if (isWhole && mayClose && text[at - 1] !== " " && text[at - 1] !== "\\") return end - mark.length
    at = end
  }
  return -1
}
