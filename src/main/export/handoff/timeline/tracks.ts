// Tracks for editors that keep picture and sound apart: one for each lane of pictures, one for each channel of sound.

import { type Lanes, type PlacedClip, packLanes } from "./lanes"
import type { FactsByPath } from "./source"

export interface Track {
  items: Item[]
  /** A lane with stereo in it takes two tracks; this is the one of that channel. */
  half?: 1 | 2
}

/** A clip's picture, or one channel of its sound. */
export interface Item {
  id: string
  clip: PlacedClip
  channel?: 1 | 2
  /** From 1, as is the place on it. */
  track: number
  index: number
}

export function layTracks({ pictures, sounds }: Lanes, facts: FactsByPath): { video: Track[]; audio: Track[] } {
  let ids = 0
  const lay = (clips: readonly PlacedClip[], track: number, channel?: 1 | 2): Item[] =>
    clips.map((clip, i) => ({ id: `clipitem-${++ids}`, clip, channel, track, index: i + 1 }))
  const isStereo = ({ path }: PlacedClip) => Math.round(facts.get(path)?.channels ?? 2) >= 2

  const video = (pictures.length > 0 ? pictures : [[]]).map((lane, i) => ({ items: lay(lane, i + 1) }))
  const audio: Track[] = []
  const withSound = pictures.flat().filter(({ hasAudio }) => hasAudio)
  for (const lane of packLanes([...withSound, ...sounds.flat()])) {
    const stereo = lane.filter(isStereo)
    audio.push({ items: lay(lane, audio.length + 1, 1), half: stereo.length > 0 ? 1 : undefined })
    if (stereo.length > 0) audio.push({ items: lay(stereo, audio.length + 1, 2), half: 2 })
  }
  return { video, audio }
}
