// Which sound was unlinked from which video. Nothing in the source says it, but they play the same part of a file.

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
 * Pairs the videos and the sounds of one file: first those that are still in sync, and then each sound with the nearest
 * video that is left. A muted lane holds many videos that never lost their sound.
 */
export function pairApart<Video extends Played, Sound extends Played>(
  videos: readonly Video[],
  sounds: readonly Sound[],
): Map<Video, Sound> {
  const pairs = new Map<Video, Sound>()
  const inSync = new Map<number, Video[]>()
  for (const video of videos) {
    const place = Math.round(video.zero * 100)
    const there = inSync.get(place)
    if (there) there.push(video)
    else inSync.set(place, [video])
  }
  const left = sounds.filter((sound) => {
    const there = inSync.get(Math.round(sound.zero * 100)) ?? []
    const at = there.findIndex((video) => isSamePart(video, sound))
    if (at >= 0) pairs.set(there.splice(at, 1)[0]!, sound)
    return at < 0
  })
  for (const sound of left) {
    let nearest: Video | undefined
    for (const video of videos) {
      if (pairs.has(video) || !isSamePart(video, sound)) continue
      if (!nearest || Math.abs(video.zero - sound.zero) < Math.abs(nearest.zero - sound.zero)) nearest = video
    }
    if (nearest) pairs.set(nearest, sound)
  }
  return pairs
}
