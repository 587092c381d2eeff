/*
 * Answers three questions about YouTube: what a search finds, how a channel's uploads do, and how
 * a search phrase is usually continued. The first two go through the `list` function that is
 * handed in and turn its entries into the same `Video` shape; the third is a plain JSON request
 * through `http`. Search results get their format from their length, a channel's uploads from the
 * tab they came from, and only the latter are measured against medians.
 */
import { failureData, invalidInput } from "../../../shared/failure"
import { clamp } from "../../../shared/numbers"
import type { TopicFormat } from "../../../shared/research/run"
import { creatorUrl } from "../../stock/yt-dlp/failures"
import type { FlatEntry } from "../../stock/yt-dlp/listing"
import { unknownForm } from "./hacker-news"
import type { Http } from "./http"
import { mediansOf, withOutliers } from "./outliers"

const YOUTUBE = "https://www.youtube.com"
const SUGGESTIONS = "https://suggestqueries.google.com"
const SUGGESTIONS_SITE = "YouTube search suggestions"

/** A video that was found and is no longer than this counts as a Short. */
const SHORT_MAX_S = 180
/**
 * Counted in multiples of the usual views, with 2 itself included: at a median of 12,000, an
 * upload stands out from about 24,000.
 */
const STANDOUT = 2
const MAX_STANDOUTS = 8
const MAX_SUGGESTIONS = 15

/** Lists videos without a look at each one's page. */
export type ListVideos = (target: string, limit: number, signal?: AbortSignal) => Promise<FlatEntry[]>

/**
 * Null means that the listing didn't tell, which is not the same as 0 views.
 */
interface Video {
  title: string
  url: string
  channel: string | null
  channelUrl: string | null
  views: number | null
  date: string | null
  /** Seconds. */
  duration: number | null
  format: TopicFormat | null
}

/** Public YouTube as anybody sees it: what people make, watch and search for. */
export class YouTubeResearch {
  constructor(private readonly uses: { http: Http; list: ListVideos }) {}

  async search({ query, limit }: { query: string; limit?: number }, signal?: AbortSignal) {
    const words = query.trim()
    if (!words) throw invalidInput("Pass query: the words to search YouTube for.")
    // A missing limit, 0 and NaN all become 12. The rest is rounded and kept within 1 and 30, so
    // 100 asks for 30.
    const count = clamp(Math.round(limit || 12), 1, 30)
    const entries = await this.uses.list(`ytsearch${count}:${words}`, count, signal)
    return { results: entries.map((entry) => videoOf(entry, formatByLength(entry.duration))) }
  }

  /** What a channel uploaded lately, each measured against what is usual there. */
  async channel({ channel, limit }: { channel: string; limit?: number }, signal?: AbortSignal) {
    const url = creatorUrl(channel)
    // The limit holds for each tab, so a channel can return up to twice this many uploads. At
    // least three are asked for, as a median of one or two says little.
    const count = clamp(Math.round(limit || 30), 3, 60)
    // The catch sits on each tab, so a missing one counts as empty and the other's videos are
    // kept. Another failure in either rejects the whole call.
    const tab = (name: string) => this.uses.list(`${url}/${name}`, count, signal).catch(noneIfNoTab)
    const [videos, shorts] = await Promise.all([tab("videos"), tab("shorts")])
    const all = [
      ...videos.map((entry) => videoOf(entry, "long")),
      ...shorts.map((entry) => ({ ...videoOf(entry, "short"), url: `${YOUTUBE}/shorts/${entry.id}` })),
    ]
    // The arguments are swapped to put the newest first. Dates are "YYYY-MM-DD", so their order as
    // text is their order in time, and an upload without a date becomes "" and ends up last.
    const uploads = withOutliers(all).sort((a, b) => compare(b.date ?? "", a.date ?? ""))
    const usual = mediansOf(all)
    const note =
      "This channel has no public uploads yet, so there is nothing to measure. Read its identity from workspace.md and research the niche instead."
    return {
      channel: { url, name: uploads.find((upload) => upload.channel)?.channel ?? null },
      counts: { long: videos.length, shorts: shorts.length },
      medianViews: { long: usual("long"), short: usual("short") },
      standouts: uploads
        .filter(({ outlier }) => (outlier ?? 0) >= STANDOUT)
        .sort((a, b) => b.outlier! - a.outlier!)
        .slice(0, MAX_STANDOUTS),
      uploads,
      ...(uploads.length === 0 && { note }),
    }
  }

  /** How people go on when they type these words into the search. */
  async suggest({ query }: { query: string }, signal?: AbortSignal) {
    const words = query.trim()
    if (!words) throw invalidInput('Pass query: the start of a search, such as "claude code".')
    const fields = new URLSearchParams({ client: "firefox", ds: "yt", q: words })
    const answer = await this.uses.http.json(`${SUGGESTIONS}/complete/search?${fields}`, SUGGESTIONS_SITE, signal)
    const found = Array.isArray(answer) ? answer[1] : undefined
    // An answer in another form yields a note, so that it isn't mistaken for "nobody searches
    // this". A truly empty list passes without one.
    if (!Array.isArray(found)) return { query: words, suggestions: [], note: unknownForm(SUGGESTIONS_SITE) }
    return { query: words, suggestions: found.filter((one) => typeof one === "string").slice(0, MAX_SUGGESTIONS) }
  }
}

/** A channel that makes no Shorts, or nothing else, is no failure. */
function noneIfNoTab(error: unknown): FlatEntry[] {
  if (failureData(error).hasNoTab) return []
  throw error
}

/**
 * 180 seconds are still short and 181 are long. An unknown length stays null instead of being
 * guessed.
 */
function formatByLength(seconds: number | null): TopicFormat | null {
  if (seconds === null) return null
  return seconds <= SHORT_MAX_S ? "short" : "long"
}

function videoOf(entry: FlatEntry, format: TopicFormat | null): Video {
  const { title, url, channel, channelId, views, publishedAt, duration } = entry
  return {
    title: title || "(untitled)",
    ...{ url, channel },
    channelUrl: channelId && `${YOUTUBE}/channel/${channelId}`,
    views,
    date: publishedAt?.slice(0, 10) ?? null,
    duration,
    format,
  }
}

const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0)
