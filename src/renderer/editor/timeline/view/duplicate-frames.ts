// Frames that several clips of one file show are marked, each file in a colour of its own.

/** One clip of a file. A loop's renders share an address, so whoever asks names its clips by what tells them apart. */
export interface MediaClip<Key> {
  key: Key
  src: string
  /** In seconds of the scene. */
  start: number
  end: number
  /** The file's second at `start`. */
  sourceIn: number
  /** Seconds of the file for each second of the scene. */
  rate: number
}

export interface Stretch {
  start: number
  end: number
}

export interface Duplicates {
  /** Counted among the files that repeat; the last colour is for all that follow. */
  color: number
  /** In seconds of the scene, in order and apart from each other. */
  ranges: Stretch[]
}

/** Clips whose ranges are as good as touching make one. */
const TOUCH = 1e-6

export function duplicateFrames<Key>(
  clips: readonly MediaClip<Key>[],
  fps: number,
  colors: number,
): Map<Key, Duplicates> {
  const marked = new Map<Key, Duplicates>()
  let color = 0
  for (const ofFile of byFile(clips).values()) {
    const repeated = repeats(ofFile, 1 / Math.max(1, fps) - TOUCH)
    for (const [{ key }, ranges] of repeated) marked.set(key, { color, ranges: merged(ranges) })
    if (repeated.size > 0) color = Math.min(color + 1, colors - 1)
  }
  return marked
}

function byFile<Key>(clips: readonly MediaClip<Key>[]): Map<string, MediaClip<Key>[]> {
  const files = new Map<string, MediaClip<Key>[]>()
  for (const clip of clips.toSorted((a, b) => a.start - b.start)) {
    if (!(clip.rate > 0 && clip.end > clip.start)) continue
    const ofFile = files.get(clip.src)
    if (ofFile) ofFile.push(clip)
    else files.set(clip.src, [clip])
  }
  return files
}

const sourceEnd = ({ start, end, sourceIn, rate }: MediaClip<unknown>) => sourceIn + (end - start) * rate

/** What each clip has in common with others. Less than a frame is no repeat, but rounding. */
function repeats<Key>(clips: readonly MediaClip<Key>[], frame: number): Map<MediaClip<Key>, Stretch[]> {
  const found = new Map<MediaClip<Key>, Stretch[]>()
  const add = (clip: MediaClip<Key>, from: number, to: number) => {
    const sceneTime = (source: number) => clip.start + (source - clip.sourceIn) / clip.rate
    const ranges = found.get(clip) ?? []
    ranges.push({ start: sceneTime(from), end: sceneTime(to) })
    found.set(clip, ranges)
  }
  // Through the file from its start, only clips that still run can share what comes next.
  let running: MediaClip<Key>[] = []
  for (const clip of clips.toSorted((a, b) => a.sourceIn - b.sourceIn)) {
    running = running.filter((other) => sourceEnd(other) > clip.sourceIn)
    for (const other of running) {
      const to = Math.min(sourceEnd(other), sourceEnd(clip))
      if (to - clip.sourceIn < frame) continue
      add(other, clip.sourceIn, to)
      add(clip, clip.sourceIn, to)
    }
    running.push(clip)
  }
  return found
}

function merged(ranges: readonly Stretch[]): Stretch[] {
  const apart: Stretch[] = []
  for (const range of ranges.toSorted((a, b) => a.start - b.start)) {
    const last = apart.at(-1)
    if (last && range.start <= last.end + TOUCH) last.end = Math.max(last.end, range.end)
    else apart.push({ ...range })
  }
  return apart
}
