// Which sound was unlinked from which video. Nothing in the source says it, but they play the same part of a file.

import { groupBy } from "../../../../shared/group-by"

export interface Played {
  /** The seconds of its file that the clip plays. */
  from: number
  to: number
  /** When, in the scene, the file's first second would play. */
  zero: number
}

/** Two clips play the same part when they share more than this, in seconds. */
const TOUCH = 0.001

const isSamePart = (a: Played, b: Played) => a.from < b.to - TOUCH && b.from < a.to - TOUCH

/**
 * Pairs the videos of one file with its sounds: first those that are still in sync, and then each sound with the nearest
 * video that is left. A muted lane holds many videos that never lost their sound. A picture that was cut since has its
 * sound still, with each of its pieces.
 */
export function pairApart<Video extends Played, Sound extends Played>(
  videos: readonly Video[],
  sounds: readonly Sound[],
): Map<Video, Sound> {
  const pairs = new Map<Video, Sound>()
  const inSync = groupBy(videos, placeOf)
  /** Tells whether the sound has a video at that place. */
  const pair = (sound: Sound, place: number) => {
    const pieces = (inSync.get(place) ?? []).filter((video) => isSamePart(video, sound))
    for (const video of pieces) if (!pairs.has(video)) pairs.set(video, sound)
    return pieces.length > 0
  }
  for (const sound of sounds.filter((sound) => !pair(sound, placeOf(sound)))) {
    let nearest: Video | undefined
    for (const video of videos) {
      if (pairs.has(video) || !isSamePart(video, sound)) continue
      if (!nearest || Math.abs(video.zero - sound.zero) < Math.abs(nearest.zero - sound.zero)) nearest = video
    }
    if (nearest) pair(sound, placeOf(nearest))
  }
  return pairs
}

/** Clips that play their file in step have one place. */
const placeOf = ({ zero }: Played) => Math.round(zero * 100)
