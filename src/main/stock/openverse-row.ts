import { decode } from "html-entities"
import { isRecord } from "../../shared/is-record"
import type { StockItem, StockKind } from "./item"

const textOr = (value: unknown): string | null => (typeof value === "string" ? value : null)
/** Some libraries tell names as their pages have them, others as they are: "&not" may begin a word. */
const namedOr = (value: unknown): string | null =>
  typeof value === "string" ? decode(value, { scope: "strict" }) : null
const numberOr = (value: unknown): number | null => (typeof value === "number" ? value : null)

/** A row of Openverse's answer; nothing for one that can't be fetched safely or whose licence isn't told. */
export function normalize(kind: StockKind, row: unknown, now: number): StockItem | undefined {
  if (!isRecord(row)) return undefined
  const { id, url, license, tags } = row
  if (typeof id !== "string" || typeof license !== "string") return undefined
  if (typeof url !== "string" || !/^https:/i.test(url) || !URL.canParse(url)) return undefined
  const duration = numberOr(row.duration)
  return {
    id,
    kind,
    title: namedOr(row.title) ?? "Untitled",
    creator: namedOr(row.creator),
    url,
    pageUrl: textOr(row.foreign_landing_url),
    license: license.toLowerCase(),
    licenseVersion: textOr(row.license_version),
    licenseUrl: textOr(row.license_url),
    attribution: namedOr(row.attribution),
    provider: textOr(row.provider) ?? textOr(row.source),
    filetype: textOr(row.filetype),
    durationS: duration === null ? null : duration / 1000,
    width: numberOr(row.width),
    height: numberOr(row.height),
    tags: (Array.isArray(tags) ? tags : [])
      .map((tag) => (isRecord(tag) ? (namedOr(tag.name) ?? "") : "").toLowerCase())
      .filter(Boolean),
    seenAt: now,
  }
}
