import { clamp } from "../../../shared/numbers"
import { type Method, SOURCE_SWITCHES, type SourceSwitch } from "../../../shared/research/method"

// What the app itself reads out of `research.md`. People write it as they like, so whatever can't be read keeps its
// default; the agent gets the whole text anyway.

export const MAX_TOPICS = 25
const MIN_TOPICS = 3
const DEFAULT_TOPICS = 10
const MAX_WINDOW_DAYS = 365
const DEFAULT_WINDOW_DAYS = 30
const MAX_KEYWORDS = 40
const FORMATS_LENGTH = 120

const DAYS: Record<string, number> = { day: 1, week: 7, month: 30, year: 365 }

const SOURCE_WORDS: [SourceSwitch, RegExp][] = [
  ["youtube", /^youtube\b/i],
  ["reddit", /^reddit\b/i],
  ["hn", /^(hacker\s*news|hn)\b/i],
  ["x", /^(x|twitter)\b/i],
  ["web", /^(web|google|news)\b/i],
]

export function parseMethod(text = ""): Method {
  const sections = sectionsOf(text)
  /** The first section whose heading has one of the words. */
  const section = (...words: string[]) =>
    [...sections].find(([name]) => words.some((word) => name.includes(word)))?.[1] ?? []
  const count = /\d+/.exec(section("number of topics", "how many").join("\n"))
  return {
    sources: sourcesIn(section("source")),
    subreddits: unique(itemsOf(section("subreddit")).flatMap(subredditsIn)),
    competitors: unique(itemsOf(section("competitor")).flatMap(channelIn)),
    keywords: itemsOf(section("keyword", "theme")).slice(0, MAX_KEYWORDS),
    windowDays: windowIn(section("window").join(" ")),
    formats: formatsIn(section("format")),
    topicCount: count ? clamp(Number(count[0]), MIN_TOPICS, MAX_TOPICS) : DEFAULT_TOPICS,
  }
}

/** The lines below each heading of the second level. */
function sectionsOf(text: string): Map<string, string[]> {
  const sections = new Map<string, string[]>()
  let lines: string[] | undefined
  for (const line of text.split(/\r?\n/)) {
    const [, heading] = /^##\s+(.*)$/.exec(line) ?? []
    if (heading !== undefined) {
      lines = []
      sections.set(heading.replace(/[\s#]+$/, "").toLowerCase(), lines)
    } else lines?.push(line)
  }
  return sections
}

function itemsOf(lines: readonly string[]): string[] {
  return lines
    .map((line) => /^\s*[-*+]\s+(?:\[[ xX]\]\s+)?(.*)$/.exec(line)?.[1]?.trim() ?? "")
    .filter((item) => item && !/^(e\.g\.|example|\.\.\.|…)/i.test(item))
}

/** A source that a list with ticks doesn't name is off. */
function sourcesIn(lines: readonly string[]): Method["sources"] {
  const named = new Map<SourceSwitch, boolean>()
  for (const line of lines) {
    const [, tick, item = ""] = /^\s*[-*+]\s+\[([ xX])\]\s+(.*)$/.exec(line) ?? []
    const [source] = SOURCE_WORDS.find(([, words]) => tick !== undefined && words.test(item.trim())) ?? []
    if (source) named.set(source, tick !== " ")
  }
  const isOn = (source: SourceSwitch) => named.size === 0 || named.get(source) === true
  return Object.fromEntries(SOURCE_SWITCHES.map((source) => [source, isOn(source)])) as Method["sources"]
}

function subredditsIn(item: string): string[] {
  const named = Array.from(item.matchAll(/(?<=^|[\s,(])\/?r\/(\w{2,21})\b/g), ([, name]) => name!)
  return named.length > 0 || !/^\w{2,21}$/.test(item) ? named : [item]
}

function channelIn(item: string): string[] {
  const link = /https?:\/\/(?:www\.|m\.)?youtube\.com\/[^\s)]*/i.exec(item)
  return (link ?? /(?<=^|\s)@[\w.-]{3,30}\b/.exec(item))?.slice(0, 1) ?? []
}

function windowIn(text: string): number {
  const [, count, units] = /(\d+)\s*(day|week|month|year)s?\b/i.exec(text) ?? []
  const [unit] = /\b(day|week|month|year)\b/i.exec(text) ?? []
  if (count && units) return clamp(Number(count) * DAYS[units.toLowerCase()]!, 1, MAX_WINDOW_DAYS)
  return unit ? DAYS[unit.toLowerCase()]! : DEFAULT_WINDOW_DAYS
}

function formatsIn(lines: readonly string[]): string {
  const written = lines.map((line) => line.replace(/^\s*[-*+]\s+/, "").trim())
  return written.find(Boolean)?.slice(0, FORMATS_LENGTH) ?? ""
}

const unique = (items: readonly string[]) => [...new Set(items)]
