/*
 * Checks that offsets between recordings are found, and that doubtful matches get little
 * confidence. The first tests build loudness envelopes in memory from seeded numbers, so the true
 * offset is known and each run sees the same values. The last one has ffmpeg make real files and
 * goes through decoding, measuring and the cache; its steps build on one another, since each
 * changes the cache or the files that the next one reads.
 */
import { readdir, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { expect, test } from "vitest"
import { testFolder } from "../test-media"
import { ENVELOPE_RATE, EnvelopeBuilder } from "./envelope"
import { findOffset } from "./find-offset"
import { syncMeasure, syncOffset } from "./sync-offset"

/**
 * Its path is empty until the folder is made before the first test, so read it only inside a test.
 */
const files = testFolder()

/** Numbers from 0 to 1 that are the same in every run. */
function seeded(seed: number): () => number {
  let state = seed
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}

/** The loudness of something like speech: syllables of uneven length and strength with pauses between. */
function speech(seconds: number, seed: number): Float32Array {
  const random = seeded(seed)
  const envelope = new Float32Array(seconds * ENVELOPE_RATE)
  for (let at = 0; at < envelope.length; ) {
    const [length, level] = [40 + random() * 90, 0.1 + random()]
    // The last syllable may run past the end; a typed array ignores such writes.
    for (let i = 0; i < length; i++) envelope[at + i] = level * Math.sin((Math.PI * i) / length) ** 2
    at += Math.round(length + (random() < 0.15 ? 200 * random() : 10))
  }
  return envelope
}

const performance = speech(150, 1)
const part = (from: number, to: number, change = (value: number) => value) =>
  performance.slice(from * ENVELOPE_RATE, to * ENVELOPE_RATE).map(change)

const noise = seeded(9)

// The last number is the confidence to exceed. Ten shared seconds of the thirty that count in full
// scale the score by √(10/30), about 0.58, and a clip of 6 s keeps 6/8 of its confidence.
test.each([
  ["a clip inside the reference", part(0, 29), part(2.37, 17), 2.37, 0.3],
  ["a clip that started first", part(2.37, 17), part(0, 29), -2.37, 0.3],
  ["a quiet clip with noise", part(0, 29), part(2.37, 17, (value) => value * 0.05 + noise() * 0.005), 2.37, 0.1],
  ["a short clip far into a long reference", part(0, 120), part(100, 106), 100, 0.1],
  ["recordings that share ten seconds", part(0, 40), part(30, 60), 30, 0.1],
])("%s lines up", async (_name, reference, clip, offset, confidence) => {
  const measured = await findOffset(reference, clip)
  // One envelope value lasts 1/500 s, so the offset may be off by one value.
  expect(Math.abs(measured.offset - offset)).toBeLessThanOrEqual(0.002)
  expect(measured.confidence).toBeGreaterThan(confidence)
})

test("an offset between two samples is found", async () => {
  // Each value is the mean of two neighbours, which puts the clip at 1500.5 values, or 3.001 s.
  // Only the curve through the peak can find that half.
  const half = part(3, 20).map((_, i) => (performance[i + 1500]! + performance[i + 1501]!) / 2)
  expect((await findOffset(part(0, 29), half)).offset).toBeCloseTo(3.001, 4)
})

test("what does not belong together is not trusted", async () => {
  // A tick every 250 values matches equally well half a second away, so the rival peak cancels the
  // best one.
  const tick = new Float32Array(20 * ENVELOPE_RATE).map((_, i) => (i % 250 < 10 ? 1 : 0))
  const pairs = [
    [part(0, 29), speech(15, 77)],
    [tick, tick.slice(1000, 6000)],
    [part(0, 20), speech(3, 5)],
    [part(0, 3), speech(1, 6)],
  ] as const
  for (const [reference, clip] of pairs) expect((await findOffset(reference, clip)).confidence).toBeLessThan(0.1)
  const nothing = { offset: 0, confidence: 0 }
  // A constant level has no variance, and 0.2 s is below the shortest length compared.
  expect(await findOffset(new Float32Array(10_000).fill(0.2), part(0, 10))).toEqual(nothing)
  expect(await findOffset(part(0, 29), part(2, 2.2))).toEqual(nothing)
})

test("an envelope does not depend on how the sound came", () => {
  const samples = new Float32Array(1000).map((_, i) => Math.sin(i) * (i / 1000))
  const [whole, pieces] = [new EnvelopeBuilder(16), new EnvelopeBuilder(16)]
  whole.push(samples)
  for (let i = 0; i < 1000; i += 7) pieces.push(samples.subarray(i, i + 7))
  // 1000 samples fill 62 blocks of 16; the 8 left over are dropped. Pieces of 7 make blocks span
  // several pushes.
  expect(pieces.length).toBe(62)
  expect(pieces.finish()).toEqual(whole.finish())
})

test("two recordings are measured once and remembered, until one is replaced", async () => {
  const cache = join(files.path, "cache")
  // A voice whose syllables never repeat, filmed by a camera that started late and hears it dull and quiet.
  const voice =
    "aevalsrc='0.5*sin(2*PI*(220+30*sin(t))*t)*pow(sin(3.1*t+2*sin(0.7*t*t/9)),4)*(0.6+0.4*sin(t*t))':s=48000:d=24"
  const camera = "atrim=start=5,asetpts=PTS-STARTPTS,volume=-12dB,lowpass=f=2500"
  const reference = await files.make("lavalier.m4a", "-f", "lavfi", "-i", voice)
  const film = ["-f", "lavfi", "-i", voice, "-f", "lavfi", "-i", "color=s=64x36:r=25:d=12", "-af", camera, "-t", "12"]
  const clip = await files.make("camera.mp4", ...film)
  const [one, other] = await Promise.all([syncOffset(reference, clip, cache), syncOffset(reference, clip, cache)])
  expect(one.offset).toBeCloseTo(5, 2)
  expect(other).toEqual(one)
  const [kept = "", ...more] = await readdir(cache)
  expect(more).toEqual([])

  // A planted number that comes back proves that the cache was read.
  await writeFile(join(cache, kept), '{"offset":7,"confidence":0.5}')
  expect(await syncMeasure(reference, clip, cache)).toEqual({ offset: 7, confidence: 0.5 })
  // JSON can hold null where a number belongs; such an entry is measured anew and overwritten.
  await writeFile(join(cache, kept), '{"offset":null,"confidence":null}')
  expect(await syncMeasure(reference, clip, cache)).toEqual(one)
  // No folder can be made inside a file, yet the measurement must still come back.
  const unwritable = join(clip, "cache")
  expect(await syncMeasure(reference, clip, unwritable)).toEqual(one)

  // Same path, other sound: the stamp in the cache key changes, so the kept offset no longer
  // applies.
  await files.make("lavalier.m4a", "-f", "lavfi", "-i", "sine=d=24")
  await expect(syncOffset(reference, clip, cache)).rejects.toThrow(
    /^camera\.mp4 and lavalier\.m4a do not line up reliably: the match measured 0\.0\d confidence, below the 0\.1 required\./,
  )
  const silent = await files.make("silent.mp4", "-f", "lavfi", "-i", "color=s=64x36:d=0.2")
  await expect(syncOffset(reference, silent, cache)).rejects.toThrow("silent.mp4 has no audio track")
  await expect(syncOffset(reference, "/gone.mp4", cache)).rejects.toThrow("syncTo needs a local audio or video file")
})
