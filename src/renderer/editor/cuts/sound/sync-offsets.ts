/*
 * Clips are grouped by the file they play, sounds apart from muted videos, and paired within each
 * file. Each pair is compared by where second zero of the file would fall on the timeline, which
 * yields two entries of opposite sign.
 */
import type { Address } from "../../../../shared/source/edits"
import { type Played, pairApart } from "../../lanes/derive/apart"
import { speedOf, type Timed } from "../clips/timed"

export type SyncClip = Pick<Timed, "source" | "tag" | "start" | "end" | "sourceIn" | "rate" | "scale"> & {
  src: unknown
  muted: boolean
}

interface PlayedClip extends Played {
  source: Address
}

/**
 * How late each sound runs that was unlinked from its video, in seconds, and each video how much earlier. Those that are
 * in sync are left out.
 */
export function syncOffsets(clips: readonly SyncClip[], fps: number): Map<Address, number> {
  const sounds = byFile(clips.filter(({ tag }) => tag === "audio"))
  const videos = byFile(clips.filter(({ tag, muted }) => tag === "video" && muted))
  const offsets = new Map<Address, number>()
  for (const [src, heard] of sounds) {
    for (const [video, sound] of pairApart(videos.get(src) ?? [], heard)) {
      const late = sound.zero - video.zero
      // At 25 fps a pair less than 0.02 s apart counts as in sync.
      if (Math.abs(late) >= 0.5 / fps) offsets.set(sound.source, late).set(video.source, -late)
    }
  }
  return offsets
}

function byFile(clips: readonly SyncClip[]): Map<string, PlayedClip[]> {
  const files = new Map<string, PlayedClip[]>()
  for (const clip of clips) {
    const { src, source, start, end, sourceIn } = clip
    if (typeof src !== "string" || source === undefined) continue
    const speed = speedOf(clip)
    // Trimming the head shifts `start` and `sourceIn` together, so `zero` stays put. A clip from
    // 10 to 13 with `sourceIn` 4 at speed 2 plays 4 to 10 of its file, with `zero` at 8.
    const played = { source, from: sourceIn, to: sourceIn + (end - start) * speed, zero: start - sourceIn / speed }
    const ofFile = files.get(src)
    if (ofFile) ofFile.push(played)
    else files.set(src, [played])
  }
  return files
}
