/*
 * Holds both ends of a yt-dlp listing: the arguments that make it print one JSON record a line,
 * and the reader that turns those lines into entries. The fields named in the arguments are the
 * ones that the reader looks for, so change them together.
 */
import { isRecord } from "../../../shared/is-record"
import { watchUrl } from "./failures"

/** A video as a list shows it, without a look at its own page. */
export interface FlatEntry {
  id: string
  title: string | null
  channel: string | null
  channelId: string | null
  url: string
  /** Seconds. */
  duration: number | null
  publishedAt: string | null
  views: number | null
}

/**
 * Entries are listed without opening each video's page, so dates are approximate.
 */
export const LISTING_ARGS = (limit: number) => [
  ...["--flat-playlist", "--no-warnings", "--playlist-end", String(limit)],
  ...["--extractor-args", "youtubetab:approximate_date", "--print"],
  "%(.{id,title,channel,channel_id,playlist_channel,playlist_channel_id,url,duration,timestamp,view_count})j",
]

/** Reads a record a line; between them may stand notes for people. */
export function parseFlatLines(stdout: string): FlatEntry[] {
  return stdout.split("\n").flatMap((line) => {
    const record = line.trim().startsWith("{") ? parsed(line) : undefined
    // Without an id there would be no address to build, so the record is dropped.
    if (!isRecord(record) || !record.id) return []
    const { title, channel, playlist_channel, channel_id, playlist_channel_id, url, duration, timestamp } = record
    // The first string wins: a null channel falls back to playlist_channel.
    const text = (...values: unknown[]) => (values.find((value) => typeof value === "string") as string) ?? null
    const number = (value: unknown) => (typeof value === "number" ? value : null)
    const id = String(record.id)
    return {
      id,
      title: text(title),
      channel: text(channel, playlist_channel),
      channelId: text(channel_id, playlist_channel_id),
      url: typeof url === "string" && url.startsWith("http") ? url : watchUrl(id),
      duration: number(duration),
      publishedAt: typeof timestamp === "number" ? new Date(timestamp * 1000).toISOString() : null,
      views: number(record.view_count),
    }
  })
}

function parsed(line: string): unknown {
  try {
    return JSON.parse(line)
  } catch {
    // A broken line costs only itself, not the whole list.
    return undefined
  }
}
