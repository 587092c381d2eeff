/*
 * Sets out the detail columns of the file list and words what each of them says of a file. The row
 * drawing makes one cell per entry from columnText, while the sort header and the least row width
 * read the same table, so a width changed here moves cells, headings and scroll width together.
 */
import type { Asset } from "../../../../../shared/media/library"
import { round } from "../../../../../shared/numbers"
import { codecName, shortDuration } from "../../../elements/media-facts"
import { onFirstUse } from "../../../ui/on-first-use"
import { assetName, type SortKey } from "../order/sort-assets"

export interface Column {
  key: SortKey
  label: string
  /** In pixels. */
  width: number
  tooltip: string
}

/** The columns of the list behind that of the names. */
export const COLUMNS: readonly Column[] = [
  { key: "duration", label: "Duration", width: 64, tooltip: "Media duration" },
  { key: "fps", label: "Frame Rate", width: 74, tooltip: "Video frame rate" },
  { key: "size", label: "Resolution", width: 84, tooltip: "Video or image size in pixels" },
  { key: "codec", label: "Codec", width: 64, tooltip: "Video codec, or the audio codec of a sound file" },
  { key: "audio", label: "Audio", width: 96, tooltip: "Sample rate and channels" },
  { key: "modified", label: "Modified", width: 120, tooltip: "When the file last changed" },
]

const dates = onFirstUse(() => new Intl.DateTimeFormat(undefined, { dateStyle: "short", timeStyle: "short" }))

/** What a column says of a file; empty for what isn't known of it. */
export function columnText(asset: Asset, key: SortKey): string {
  // A file without probed facts gets an empty object, so each fact is undefined and its column
  // ends up blank instead of throwing.
  const { kind, probed = {}, modified } = asset
  const { duration, width, height, fps, codec, audioCodec, sampleRate, channels } = probed
  switch (key) {
    case "name":
      return assetName(asset)
    case "duration":
      // An image stays blank even when a duration was probed for it.
      return kind === "image" ? "" : shortDuration(duration)
    case "fps":
      return fps ? `${round(fps)} fps` : ""
    case "size":
      return width && height ? `${width} × ${height}` : ""
    case "codec":
      return codecName(codec ?? audioCodec)
    case "audio":
      // Missing parts are filtered out before joining: 44100 with 2 channels gives "44.1 kHz
      // Stereo", and a rate alone leaves no trailing space.
      return [sampleRate && `${sampleRate / 1000} kHz`, channels && channelsText(channels)].filter(Boolean).join(" ")
    case "modified":
      // Compared with undefined, so a time of 0 is still formatted.
      return modified === undefined ? "" : dates().format(modified)
  }
}

function channelsText(channels: number): string {
  // Channel counts start at 1 and the array at 0: 2 finds "Stereo", while 6 looks past the end and
  // falls back to "6 ch".
  return ["Mono", "Stereo"][channels - 1] ?? `${channels} ch`
}
