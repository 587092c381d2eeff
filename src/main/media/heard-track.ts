// Cameras write a sound track for each microphone, whether one is plugged in or not.

import { ffmpeg } from "./ffmpeg"

/** So much is listened to at each of these places: people don't talk all the time. */
const LISTEN_S = 3
const PLACES = [0.1, 0.3, 0.5, 0.7, 0.9]
const RATE = 8000

/** -54 dB: what an input without a microphone hums is quieter. */
const SOUNDS = 2 ** 15 * 0.002

/**
 * Which of a file's sound tracks plays: the one that the file marks, or else the first, unless that is silent and another
 * isn't.
 */
export async function chooseTrack(path: string, marks: readonly boolean[], duration = 0): Promise<number> {
  const meant = marks.filter(Boolean).length === 1 ? marks.indexOf(true) : 0
  const others = [...marks.keys()].filter((track) => track !== meant)
  for (const track of [meant, ...others]) if (await sounds(path, track, duration)) return track
  return meant
}

async function sounds(path: string, track: number, duration: number): Promise<boolean> {
  const starts = duration > LISTEN_S * PLACES.length ? PLACES.map((place) => place * duration) : [0]
  const length = starts.length > 1 ? LISTEN_S : LISTEN_S * PLACES.length
  const inputs = starts.flatMap((start) => ["-ss", start.toFixed(3), "-t", String(length), "-i", path])
  const parts = starts.map((_, i) => `[${i}:a:${track}]`).join("")
  const graph = `${parts}concat=n=${starts.length}:v=0:a=1`
  const output = ["-ac", "1", "-ar", String(RATE), "-f", "s16le", "pipe:1"]
  // What can't be decoded can't be heard either.
  const bytes = await ffmpeg([...inputs, "-filter_complex", graph, ...output]).catch((error) => {
    if (error.code === "unavailable") throw error
    return Buffer.alloc(0)
  })
  for (let at = 0; at + 2 <= bytes.length; at += 2) if (Math.abs(bytes.readInt16LE(at)) > SOUNDS) return true
  return false
}
