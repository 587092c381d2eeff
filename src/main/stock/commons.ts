import { decode } from "html-entities"
import { isRecord } from "../../shared/is-record"
import { round } from "../../shared/numbers"
import { type StockItem, wordsIn } from "./item"

// Free videos of Wikimedia Commons: those that are video, may be cut, and come in a file that plays here.

const COMMONS = "https://commons.wikimedia.org"

export interface CommonsSearch {
  fetch: typeof fetch
  userAgent: string
  limit: number
  timeoutMs: number
}

/** A refused request, with how long the service wants to be left alone. */
export class CommonsRefusal extends Error {
  constructor(
    readonly status: number,
    readonly retryAfterS: number,
  ) {
    super(`HTTP ${status}`)
  }
}

const MAX_HEIGHT = 1080
const MAX_BYTES = 300 * 1024 * 1024
const DESCRIPTION_WORDS = 60

type Fields = Record<string, unknown>

export async function searchCommonsVideo(
  query: string,
  { fetch, userAgent, limit, timeoutMs }: CommonsSearch,
): Promise<StockItem[]> {
  const address = new URL("/w/api.php", COMMONS)
  address.search = new URLSearchParams({
    action: "query",
    format: "json",
    formatversion: "1",
    generator: "search",
    gsrsearch: `filetype:video ${query}`,
    gsrnamespace: "6",
    gsrlimit: String(limit),
    prop: "videoinfo",
    viprop: "url|size|mime|mediatype|extmetadata|derivatives",
    viextmetadatafilter:
      "ObjectName|Artist|Attribution|LicenseShortName|License|LicenseUrl|ImageDescription|Categories",
    viextmetadatalanguage: "en",
  }).toString()
  const headers = { "User-Agent": userAgent, Accept: "application/json" }
  const reply = await fetch(address, { headers, signal: AbortSignal.timeout(timeoutMs) })
  const retryAfterS = Number(reply.headers.get("retry-after")) || 0
  if (!reply.ok) {
    await reply.body?.cancel()
    throw new CommonsRefusal(reply.status, retryAfterS)
  }
  const answer = (await reply.json()) as { query?: { pages?: Record<string, Fields> }; error?: Fields }
  if (answer.error) throw refusalIn(answer.error, retryAfterS)
  const now = Date.now()
  return Object.values(answer.query?.pages ?? {})
    .sort((a, b) => (Number(a.index) || 0) - (Number(b.index) || 0))
    .flatMap((page) => normalizeCommons(page, now) ?? [])
}

/** The service also refuses in answers that are a success by their status. */
function refusalIn({ code }: Fields, retryAfterS: number): Error {
  const isLimit = code === "ratelimited" || code === "maxlag"
  return isLimit ? new CommonsRefusal(429, retryAfterS) : new Error(`It refused: ${code}`)
}

export function normalizeCommons(page: Fields, now: number): StockItem | undefined {
  const info = firstOf(page.videoinfo) ?? firstOf(page.imageinfo)
  if (!info || typeof page.pageid !== "number" || !/^video$/i.test(String(info.mediatype))) return undefined
  const about = (name: string) => {
    const entry = isRecord(info.extmetadata) ? info.extmetadata[name] : undefined
    return isRecord(entry) && entry.value !== undefined ? String(entry.value) : ""
  }
  const licence = commonsLicense(about("License"), about("LicenseShortName"))
  const file = pickFile(info)
  if (!licence || !file || !/^https:/i.test(file.url)) return undefined

  const name = String(page.title ?? "")
    .replace(/^File:/, "")
    .replace(/\.[A-Za-z0-9]+$/, "")
  const title = plainText(about("ObjectName")) || name || "Untitled"
  const creator = plainText(about("Artist")) || plainText(about("Attribution")) || null
  const licenseUrl = about("LicenseUrl") || null
  const described = new Set(wordsIn(plainText(about("ImageDescription"))))
  return {
    id: `commons-${page.pageid}`,
    kind: "video",
    title,
    creator,
    url: file.url,
    pageUrl: typeof info.descriptionurl === "string" ? info.descriptionurl : null,
    license: licence.license,
    licenseVersion: licence.version,
    licenseUrl,
    attribution: creditOf({
      title,
      creator,
      licenseUrl,
      code: licence.license,
      name: plainText(about("LicenseShortName")),
    }),
    provider: "wikimedia_commons",
    filetype: file.filetype,
    durationS: typeof info.duration === "number" ? round(info.duration) : null,
    width: file.width || null,
    height: file.height || null,
    // What a clip shows stands in its description more often than in its name.
    tags: [
      ...about("Categories")
        .split("|")
        .map((category) => category.trim().toLowerCase())
        .filter(Boolean),
      ...[...described].slice(0, DESCRIPTION_WORDS),
    ],
    seenAt: now,
  }
}

function firstOf(list: unknown): Fields | undefined {
  return Array.isArray(list) && isRecord(list[0]) ? list[0] : undefined
}

/** The licence in the codes that all stock has; nothing for one that doesn't let a film be made of it. */
export function commonsLicense(
  code: string,
  shortName: string,
): { license: string; version: string | null } | undefined {
  const given = code.toLowerCase()
  const [, license, version] = /^cc-(by|by-sa)-(\d(?:\.\d)?)/.exec(given) ?? []
  if (license && version) return { license, version: version.includes(".") ? version : `${version}.0` }
  if (given === "cc0" || given.startsWith("cc-zero")) return { license: "cc0", version: "1.0" }
  if (given.startsWith("pd") || /public domain/i.test(shortName)) return { license: "pdm", version: null }
  return undefined
}

interface PickedFile {
  url: string
  width: number
  height: number
  filetype: string
}

/** The file as it was uploaded where it plays and isn't huge, else the best smaller one that was made of it. */
export function pickFile({ url, mime, size, width, height, derivatives }: Fields): PickedFile | undefined {
  const type = String(mime)
  const fits = (lines: unknown) => typeof lines === "number" && lines > 0 && lines <= MAX_HEIGHT
  const isSmall = typeof size === "number" && size <= MAX_BYTES
  if (typeof url === "string" && /^(video\/(webm|ogg|mp4)|application\/ogg)/.test(type) && fits(height) && isSmall) {
    const filetype = { "video/mp4": "mp4", "video/ogg": "ogv", "application/ogg": "ogv" }[type] ?? "webm"
    return { url, width: Number(width) || 0, height: Number(height), filetype }
  }
  const isVp9 = (one: Fields) => Number(/vp9/i.test(String(one.type)))
  const [best] = (Array.isArray(derivatives) ? derivatives : [])
    .filter(isRecord)
    .filter((one) => typeof one.src === "string" && String(one.type).startsWith("video/webm") && fits(one.height))
    .sort((a, b) => Number(b.height) - Number(a.height) || isVp9(b) - isVp9(a))
  return (
    best && {
      url: String(best.src),
      width: Number(best.width) || 0,
      height: Number(best.height) || 0,
      filetype: "webm",
    }
  )
}

/** Text without its markup. */
const plainText = (html: string) =>
  decode(html.replace(/<[^>]*>/g, " "))
    .replace(/\s+/g, " ")
    .trim()

interface Credited {
  title: string
  creator: string | null
  licenseUrl: string | null
  code: string
  name: string
}

function creditOf({ title, creator, licenseUrl, code, name }: Credited): string {
  const work = `"${title}"${creator ? ` by ${creator}` : ""}`
  if (code === "pdm") return `${work} is in the public domain (Wikimedia Commons).`
  if (code === "cc0") return `${work} is marked with CC0 1.0 (Wikimedia Commons).`
  const terms = licenseUrl ? `. To view a copy of this license, visit ${licenseUrl}` : ""
  return `${work} is licensed under ${name || code.toUpperCase()}${terms} (Wikimedia Commons).`
}
