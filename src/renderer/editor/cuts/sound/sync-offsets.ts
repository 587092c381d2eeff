import type { Address } from "../../../../shared/source/edits"
import { meets, type Range, speedOf, type Timed } from "../clips/timed"

export type SyncClip = Pick<Timed, "source" | "tag" | "start" | "end" | "sourceIn" | "rate" | "scale"> & {
  src: unknown
  muted: boolean
}

/**
 * How late each sound runs that was unlinked from its video, in seconds, and each video how much earlier. Those that are
 * in sync are left out.
 */
export function syncOffsets(clips: readonly SyncClip[], fps: number): Map<Address, number> {
  const sounds = new Map<string, SyncClip[]>()
  for (const clip of clips) {
    if (clip.tag !== "audio" || typeof clip.src !== "string" || clip.source === undefined) continue
    const ofFile = sounds.get(clip.src)
    if (ofFile) ofFile.push(clip)
    else sounds.set(clip.src, [clip])
  }
  const offsets = new Map<Address, number>()
  for (const video of clips) {
    if (video.tag !== "video" || !video.muted || video.source === undefined) continue
    const left = sounds.get(video.src as string) ?? []
    const played = playedPart(video)
    const found = left.findIndex((sound) => meets(played, playedPart(sound)))
    const [sound] = found < 0 ? [] : left.splice(found, 1)
    if (!sound) continue
    const late = fileZero(sound) - fileZero(video)
    if (Math.abs(late) >= 0.5 / fps) offsets.set(sound.source!, late).set(video.source, -late)
  }
  return offsets
}

function playedPart(clip: SyncClip): Range {
  return { start: clip.sourceIn, end: clip.sourceIn + (clip.end - clip.start) * speedOf(clip) }
}

/** When in the scene the file's first second would play. */
const fileZero = (clip: SyncClip) => clip.start - clip.sourceIn / speedOf(clip)
