// Lowers music under speech: where a voice sounds, how loud the bed may be, and the volume keyframes that follow.

import { round } from "../../shared/numbers"

/** Seconds. */
export interface Span {
  start: number
  end: number
}

export const UNDER_VOICE_LU = 18
/** Nobody hears a bed this far under the voice. */
export const INAUDIBLE_LU = 25
/** A quiet file is not raised further, since its noise would come up with it. */
const MAX_BED_VOLUME_DB = 6

const WINDOW_S = 0.05
const FLOOR_DB = -45
const BELOW_LOUDEST_DB = 30
/** A breath between words is no pause. */
const BRIDGE_S = 0.5
/** A click is no voice. */
const SHORTEST_S = 0.15
const FRAMES_A_SECOND = 30

/** Where a voice sounds in its recording. */
export function activeRanges(samples: Int16Array, sampleRate: number): Span[] {
  const size = Math.max(1, Math.round(WINDOW_S * sampleRate))
  const levels = Array.from({ length: Math.ceil(samples.length / size) }, (_, i) => {
    const window = samples.subarray(i * size, (i + 1) * size)
    const power = window.reduce((sum, sample) => sum + (sample / 32_768) ** 2, 0) / window.length
    return power > 0 ? 10 * Math.log10(power) : Number.NEGATIVE_INFINITY
  })
  const loudest = levels.reduce((top, level) => Math.max(top, level), Number.NEGATIVE_INFINITY)
  const threshold = Math.max(FLOOR_DB, loudest - BELOW_LOUDEST_DB)
  const active = [...levels.keys()]
    .filter((i) => levels[i]! >= threshold)
    .map((i) => ({ start: WINDOW_S * i, end: WINDOW_S * (i + 1) }))
  return merged(active, BRIDGE_S).filter(({ start, end }) => end - start >= SHORTEST_S)
}

/** The ranges in order; those with at most `bridge` seconds between them become one. */
export function merged(ranges: readonly Span[], bridge: number): Span[] {
  const joined: Span[] = []
  for (const { start, end } of ranges.toSorted((a, b) => a.start - b.start)) {
    const last = joined.at(-1)
    if (last && start - last.end <= bridge) last.end = Math.max(last.end, end)
    else joined.push({ start, end })
  }
  return joined
}

/** Volumes of the bed in dB. */
export interface DuckLevels {
  /** Under the voice. */
  lowDb: number
  /** Between phrases. */
  baseDb: number
  /** The bed had to come up to be heard at all. */
  raised: boolean
  /** What it would have taken, where the file is too quiet to be raised so far. */
  wanted?: number
}

export interface DuckWishes {
  voiceLufs: number
  /** The bed's loudness at a volume of 0 dB. */
  unityLufs: number
  /** The bed's own volume, which earlier ducking leaves as it is. */
  volumeDb: number
  /** How far under the voice the bed lies, in LU. */
  underVoice?: number
  /** Dips it by so much instead, whatever its loudness. */
  amountDb?: number
}

/** Placed by its loudness, a bed that is turned down already doesn't vanish. */
export function duckLevels({
  voiceLufs,
  unityLufs,
  volumeDb,
  underVoice = UNDER_VOICE_LU,
  amountDb,
}: DuckWishes): DuckLevels {
  if (amountDb !== undefined) return { lowDb: volumeDb + amountDb, baseDb: volumeDb, raised: false }
  const wanted = Math.round(10 * (voiceLufs - underVoice - unityLufs)) / 10
  const lowDb = Math.min(wanted, Math.max(MAX_BED_VOLUME_DB, volumeDb))
  return {
    lowDb,
    baseDb: Math.max(volumeDb, lowDb),
    raised: lowDb > volumeDb,
    ...(lowDb < wanted && { wanted }),
  }
}

export interface Ramps {
  /** Seconds before a phrase in which the bed goes down, and after it in which it comes back. */
  attack: number
  release: number
  /** Where the music plays, on the timeline of the voice. */
  from: number
  to: number
}

export interface VolumeKey {
  time: number
  value: number
}

/** Every key lies on a frame within the music. */
export function duckKeyframes(
  voice: readonly Span[],
  { lowDb, baseDb, attack, release, from, to }: Pick<DuckLevels, "lowDb" | "baseDb"> & Ramps,
): VolumeKey[] {
  // Counted in frames, so that no sum of seconds misses one. A ramp takes one at least: without it the level would slide
  // across the whole phrase.
  const [first, last] = [Math.ceil(from * FRAMES_A_SECOND - 1e-6), Math.floor(to * FRAMES_A_SECOND + 1e-6)]
  const keys: { frame: number; value: number }[] = []
  const put = (frame: number, value: number) => {
    if (frame >= first && frame <= last && frame > (keys.at(-1)?.frame ?? Number.NEGATIVE_INFINITY)) {
      keys.push({ frame, value })
    }
  }
  const frameAt = (time: number) => Math.round(time * FRAMES_A_SECOND)
  for (const { start, end } of merged(voice, Math.max(attack + release, 2 / FRAMES_A_SECOND))) {
    if (end <= from || start >= to) continue
    const [low, back] = [frameAt(start), frameAt(end)]
    const [down, up] = [Math.min(frameAt(start - attack), low - 1), Math.max(frameAt(end + release), back + 1)]
    if (down <= first) put(first, lowDb)
    else {
      put(down, baseDb)
      put(low, lowDb)
    }
    if (up >= last) put(last, lowDb)
    else {
      put(back, lowDb)
      put(up, baseDb)
    }
  }
  return keys.map(({ frame, value }) => ({ time: frame / FRAMES_A_SECOND, value }))
}

/** A stretch of the music, in seconds of the scene. Its file's own time is `sourceStart` where it begins. */
export interface MusicPart extends Span {
  sourceStart: number
  rate: number
}

/**
 * Keys in the time of the music's file, so that they stay on their words when it is trimmed. They hold for each part of
 * the music, and what plays more than once takes the lowest of its levels.
 */
export function keysInFile(keys: readonly VolumeKey[], parts: readonly MusicPart[]): VolumeKey[] {
  const curves = parts.map(({ start, end, sourceStart, rate }) => {
    // The next part may begin on the moment of the file where this one ends.
    const last = Math.max(start, end - 1 / FRAMES_A_SECOND)
    const edges = parts.length > 1 ? [start, last].map((time) => ({ time, value: levelAt(keys, time) })) : []
    const inside = parts.length > 1 ? keys.filter(({ time }) => time > start && time < last) : keys
    return [...edges.slice(0, 1), ...inside, ...edges.slice(1)].map(({ time, value }) => ({
      time: round(sourceStart + (time - start) * rate, 4),
      value,
    }))
  })
  const times = [...new Set(curves.flatMap((curve) => curve.map(({ time }) => time)))].sort((a, b) => a - b)
  const lowest = times.map((time) => {
    const playing = curves.filter((curve) => curve[0]!.time <= time && time <= curve.at(-1)!.time)
    return { time, value: Math.min(...playing.map((curve) => levelAt(curve, time))) }
  })
  return lowest.filter(({ value }, i) => value !== lowest[i - 1]?.value || value !== lowest[i + 1]?.value)
}

const STEP_S = 0.1
/** Nobody hears a smaller difference in a bed. */
const HEARD_DB = 3
const SHORTEST_PAUSE_S = 0.5

/**
 * The pauses, in seconds of the scene, in which the music stays low all the same: it plays that stretch of its file under
 * the voice as well, and has one level for both.
 */
export function lowPauses(
  keys: readonly VolumeKey[],
  inFile: readonly VolumeKey[],
  parts: readonly MusicPart[],
): Span[] {
  const low = parts.flatMap(({ start, end, sourceStart, rate }) => {
    const times = Array.from({ length: Math.floor((end - start) / STEP_S) }, (_, i) => start + i * STEP_S)
    return times
      .filter((time) => levelAt(keys, time) - levelAt(inFile, sourceStart + (time - start) * rate) >= HEARD_DB)
      .map((time) => ({ start: time, end: time + STEP_S }))
  })
  return merged(low, STEP_S).filter(({ start, end }) => end - start >= SHORTEST_PAUSE_S)
}

function levelAt(keys: readonly VolumeKey[], time: number): number {
  const after = keys.findIndex((key) => key.time >= time)
  const [before, next] = [keys.at(after < 0 ? -1 : after - 1)!, keys[after]]
  if (!next || after === 0) return (next ?? before).value
  return before.value + ((next.value - before.value) * (time - before.time)) / (next.time - before.time)
}
