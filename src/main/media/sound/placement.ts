import { extname } from "node:path"
import { spanArgs } from "./samples"

// Puts clips of files' sound on a mix's timeline, to the sample: pieces of an ffmpeg filter graph.

export interface SourcedClip {
  path: string
  /** Seconds in the mix. */
  at: number
  duration: number
  /** Seconds in the file. */
  sourceStart: number
  /** How fast the file plays: the clip reads `duration * rate` of it. */
  rate: number
}

export interface PlacedSources {
  /** The inputs, as ffmpeg's arguments. */
  args: string[]
  /** What splits an input that several clips read. */
  filters: string[]
  /** Of each clip, its stream and where its window starts in it. */
  labels: string[]
  starts: number[]
}

export interface PlacedLanes {
  filters: string[]
  /** The streams to mix. */
  lanes: string[]
}

/** Where a seek lands on the very sample; elsewhere a file is decoded from its start. */
const EXACT = [
  ...[".mp4", ".m4a", ".m4v", ".mov", ".3gp", ".ogg", ".oga"],
  ...[".opus", ".wav", ".flac", ".aif", ".aiff", ".caf"],
]

/** A decoder needs this long to settle after a seek. */
const PREROLL_S = 1

/**
 * Each opening of a long recording takes a tenth of a second and tens of megabytes, so the parts of a cut clip share one:
 * to decode a short gap between them costs less. Every part is handed all that is decoded, which limits their number.
 */
const SHORT_GAP_S = 10
const MOST_SHARING = 8

/** Cuts a window on the file's own timeline, so that sound which begins late keeps its silence. */
export function audioWindow(start: number, seconds: number): string {
  const from = start.toFixed(6)
  return `atrim=start=${from}:duration=${seconds.toFixed(6)},asetpts=PTS-${from}/TB,aresample=async=1:first_pts=0`
}

/** The samples that a clip fills. Its end is rounded as the next one's start is, so butted clips meet on one sample. */
export function clipSamples(at: number, duration: number, rate: number): { first: number; length: number } {
  const first = Math.round(at * rate)
  return { first, length: Math.max(0, Math.round((at + duration) * rate) - first) }
}

interface Run {
  path: string
  seek: number
  /** Where in the file its last clip starts and ends. */
  last: number
  end: number
  members: number[]
}

/** Opens the clips' files. A file without exact seeks is decoded once for all clips that walk forward through it. */
export function audioSources(clips: readonly SourcedClip[], firstInput: number): PlacedSources {
  const runs: Run[] = []
  for (const i of inOrder(clips, ({ at }) => at)) {
    const { path, sourceStart, duration, rate } = clips[i]!
    const isExact = EXACT.includes(extname(path).toLowerCase())
    const goesOn = ({ last, end, members }: Run) =>
      isExact
        ? sourceStart >= end && sourceStart - end <= SHORT_GAP_S && members.length < MOST_SHARING
        : sourceStart >= last
    const run = runs.findLast((run) => run.path === path && goesOn(run))
    const span = { last: sourceStart, end: sourceStart + duration * rate }
    if (run) {
      Object.assign(run, span)
      run.members.push(i)
    } else {
      const seek = isExact ? Math.max(0, Math.floor(sourceStart - PREROLL_S)) : 0
      runs.push({ path, seek, ...span, members: [i] })
    }
  }

  const labels: string[] = []
  const starts: number[] = []
  const filters: string[] = []
  for (const [k, { seek, members }] of runs.entries()) {
    const stream = `[${firstInput + k}:a]`
    for (const i of members) {
      labels[i] = members.length > 1 ? `[src${i}]` : stream
      starts[i] = Number((clips[i]!.sourceStart - seek).toFixed(6))
    }
    if (members.length > 1) filters.push(`${stream}asplit=${members.length}${members.map((i) => `[src${i}]`).join("")}`)
  }
  return {
    args: runs.flatMap(({ path, seek }) => spanArgs(path, { start: seek })),
    filters,
    labels,
    starts,
  }
}

interface Placed {
  label: string
  first: number
  length: number
}

/** Lays clips one after another on as few lanes as they need: each lane mixes as one stream, silence included. */
export function placeClips(
  clips: readonly { at: number; duration: number }[],
  labels: readonly string[],
  rate: number,
  layout: "stereo" | "mono",
): PlacedLanes {
  const filters: string[] = []
  const lanes: Placed[][] = []
  const spans = clips.map(({ at, duration }) => clipSamples(at, duration, rate))
  for (const i of inOrder(spans, ({ first }) => first)) {
    const placed = { label: labels[i]!, ...spans[i]! }
    if (placed.length === 0) {
      // ffmpeg wants every stream used.
      filters.push(`${placed.label}anullsink`)
      continue
    }
    const lane = lanes.find((lane) => end(lane.at(-1)!) <= placed.first)
    if (lane) lane.push(placed)
    else lanes.push([placed])
  }
  return { lanes: lanes.map((lane, l) => joinLane(lane, l, rate, layout, filters)), filters }
}

function joinLane(lane: Placed[], l: number, rate: number, layout: string, filters: string[]): string {
  const parts: string[] = []
  const lead = lane[0]!.first
  if (lead > 0) {
    parts.push(`[lane${l}lead]`)
    filters.push(`anullsrc=r=${rate}:cl=${layout},atrim=end_sample=${lead}[lane${l}lead]`)
  }
  for (const [k, { label, first, length }] of lane.entries()) {
    // A decoder or a change of tempo may hand back a few samples more, which must not push the next clip away.
    const room = (lane[k + 1]?.first ?? first + length) - first
    parts.push(`[lane${l}at${k}]`)
    filters.push(`${label}atrim=end_sample=${length},apad=whole_len=${room}[lane${l}at${k}]`)
  }
  if (parts.length === 1) return parts[0]!
  filters.push(`${parts.join("")}concat=n=${parts.length}:v=0:a=1[lane${l}]`)
  return `[lane${l}]`
}

const end = ({ first, length }: Placed) => first + length

/** The places of the items in their order, those that are level as they stand. */
function inOrder<T>(items: readonly T[], key: (item: T) => number): number[] {
  return [...items.keys()].sort((a, b) => key(items[a]!) - key(items[b]!))
}
