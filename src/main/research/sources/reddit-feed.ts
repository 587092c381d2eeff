// Reddit's Atom feeds, and the markup in them as plain text. What is missing in an entry is left empty.

export interface FeedEntry {
  id: string
  title: string
  link: string
  author: string | null
  subreddit: string | null
  date: string | null
  /** Escaped markup. */
  content: string
}

export function parseFeed(xml: string): FeedEntry[] {
  return Array.from(xml.matchAll(/<entry\b[^>]*>([\s\S]*?)<\/entry>/g), ([, entry = ""]) => ({
    id: textIn(entry, "id").trim(),
    title: decodeEntities(textIn(entry, "title")).trim(),
    link: decodeEntities(attributeIn(entry, "link", "href")),
    author:
      decodeEntities(textIn(textIn(entry, "author"), "name"))
        .trim()
        .replace(/^\/u\//, "") || null,
    subreddit: attributeIn(entry, "category", "term").trim() || null,
    date: textIn(entry, "published").trim() || textIn(entry, "updated").trim() || null,
    content: textIn(entry, "content"),
  }))
}

const textIn = (xml: string, tag: string): string =>
  new RegExp(`<${tag}\\b[^>]*>([\\s\\S]*?)</${tag}>`).exec(xml)?.[1] ?? ""

const attributeIn = (xml: string, tag: string, name: string): string =>
  new RegExp(`<${tag}\\b[^>]*?\\s${name}="([^"]*)"`).exec(xml)?.[1] ?? ""

const NAMED: Record<string, string> = { amp: "&", lt: "<", gt: ">", quot: '"', apos: "'", nbsp: " " }
const LAST_CODE_POINT = 0x10ffff

function decodeEntities(text: string): string {
  return text.replace(/&(?:#(\d+)|#x([\da-f]+)|(\w+));/gi, (written, decimal, hex, name) => {
    if (name) return NAMED[name.toLowerCase()] ?? written
    const code = decimal ? Number(decimal) : Number.parseInt(hex, 16)
    return code <= LAST_CODE_POINT ? String.fromCodePoint(code) : written
  })
}

/** A feed's markup as it reads, with its line breaks. */
export function plainText(html: string): string {
  const bare = decodeEntities(html)
    .replace(/<!--[\s\S]*?-->/g, " ")
    .replace(/<(br|\/p|\/div|\/li)\s*\/?\s*>/gi, "\n")
    .replace(/<[^>]*>/g, " ")
  return decodeEntities(bare)
    .replace(/submitted\s+by\s+\/u\/\S+\s+to\s+r\/\S+/i, "")
    .replace(/\[(link|comments)\]/g, "")
    .replace(/[ \t]+/g, " ")
    .trim()
}

/** In one line, with a sign at the end where more followed. */
export function clip(text: string, max: number): string {
  const line = text.replace(/\s+/g, " ").trim()
  return line.length > max ? `${line.slice(0, max - 1).trimEnd()}…` : line
}
