/*
 * Writes a scene's markers as CSV text: the header, then one row for each marker, with all cells
 * quoted. Without markers the header stands alone.
 */
import type { Marker } from "../../../../runtime/timing/markers"
import { fpsLabel } from "../../../../shared/frame-rate"
import { round } from "../../../../shared/numbers"
import { smpte } from "../../../../shared/time"

/**
 * The cells of each row in markerCsv follow this order, so a column has to be added or moved in
 * both places.
 */
const COLUMNS = [
  "Scene",
  "Marker ID",
  "Name",
  "Comment",
  "Color",
  "Start Timecode",
  "End Timecode",
  "Duration Frames",
  "Start Seconds",
  "Duration Seconds",
  "Frame Rate",
]

/** A scene's markers as a table that spreadsheets open. */
export function markerCsv(scene: string, markers: readonly Marker[], fps: number): string {
  const rows = markers.map(({ id, name, comment, label, time, duration }) => [
    asText(scene),
    id ?? "",
    asText(name),
    asText(comment),
    asText(label),
    smpte(time, fps),
    smpte(time + duration, fps),
    String(Math.round(duration * fps)),
    String(round(time)),
    String(round(duration)),
    fpsLabel(fps),
  ])
  // Doubled quotes, as in `the ""second""`, let commas, quotes and line breaks stay inside a cell.
  const quoted = (cell: string) => `"${cell.replaceAll('"', '""')}"`
  return [COLUMNS, ...rows].map((cells) => `${cells.map(quoted).join(",")}\r\n`).join("")
}

/** Spreadsheets would run what looks like a formula. */
const asText = (text: string) => (/^\s*[=+\-@]/.test(text) ? `'${text}` : text)
