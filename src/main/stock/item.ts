import { extname } from "node:path"
import { Failure } from "../../shared/failure"
import { beginningOf } from "../../shared/text/beginning"

// Openly licensed media as the free libraries list them: what may be done with each, and how well it fits a search.

export type StockKind = "audio" | "image" | "video"
/** What a search may find: only what may be cut into a film that earns money, or anything. */
export type StockLicense = "commercial" | "any"

export interface StockItem {
  id: string
  kind: StockKind
  title: string
  creator: string | null
  url: string
  /** Where its library shows it. */
  pageUrl: string | null
  /** "cc0", "pdm", "by", "by-sa", "by-nc" and the like. */
  license: string
  licenseVersion: string | null
  licenseUrl: string | null
  /** The credit line as its library words it. */
  attribution: string | null
  provider: string | null
  filetype: string | null
  durationS: number | null
  width: number | null
  height: number | null
  tags: string[]
  /** When a search last brought it, in milliseconds. */
  seenAt: number
}

const EXTENSIONS: Record<StockKind, string[]> = {
  audio: ["mp3", "wav", "ogg", "oga", "flac", "m4a", "aac", "opus"],
  image: ["jpg", "jpeg", "png", "webp", "gif", "svg"],
  video: ["webm", "ogv", "mp4", "mov", "mkv"],
}
const SLUG_LENGTH = 48

export const wordsIn = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

/** A cut is a work made from another, which some licences forbid as others forbid to earn money. */
export const usableCommercially = (license: string) => !/nc|nd/.test(license)

const needsAttribution = (license: string) => license !== "cc0" && license !== "pdm"

/** How well an item fits; 0 when a word of the query is nowhere in it. */
export function rank({ title, tags, creator }: StockItem, query: string): number {
  const [inTitle, inTags, inCreator] = [title, tags.join(" "), creator ?? ""].map((text) => new Set(wordsIn(text)))
  const scores = wordsIn(query).map((word) =>
    inTitle!.has(word) ? 3 : inTags!.has(word) ? 2 : inCreator!.has(word) ? 1 : 0,
  )
  return scores.some((score) => score === 0) ? 0 : scores.reduce((sum: number, score) => sum + score, 0)
}

/** An item as agents see it. */
export function present(item: StockItem) {
  const { id, kind, title, creator, durationS, width, height, licenseUrl, attribution, provider, pageUrl } = item
  return {
    ...{ id, kind, title, creator, durationS, width, height },
    license: [item.license.toUpperCase(), item.licenseVersion].filter(Boolean).join(" "),
    ...{ licenseUrl, attribution, provider, pageUrl },
    attributionRequired: needsAttribution(item.license),
    commercialUse: usableCommercially(item.license),
    // Its full quality needs an account there.
    preview: provider === "freesound",
  }
}

/** A name that tells the item from others, and never leaves its folder. One library tells a quality with the type: "mp32". */
export function fileName({ id, kind, title, filetype, url }: StockItem): string {
  const fromUrl = extname(new URL(url).pathname).slice(1).toLowerCase()
  const told = filetype?.toLowerCase().replace(/^mp3\d$/, "mp3")
  const extension = [told, fromUrl].find((one) => one && EXTENSIONS[kind].includes(one))
  if (!extension) {
    throw new Failure(
      "unsupported",
      `This ${kind} is a file type Pelmor cannot use (${filetype || fromUrl}). Pick another result.`,
    )
  }
  const slug = beginningOf(wordsIn(title).join("-"), SLUG_LENGTH) || "stock"
  const tag = (id.startsWith("commons-") ? id : id.slice(0, 8)).replace(/[^A-Za-z0-9-]/g, "_")
  return `${slug}-${tag}.${extension}`
}
