import { open } from "node:fs/promises"
import { Fft } from "../fft"

/** As much sound is compared in each stretch: 1.4 seconds at 48 kHz. */
const COMPARED = 2 ** 16
const SIZE = 2 * COMPARED
/** No de-noiser moves its sound further. */
const FURTHEST = 4800
const STRETCHES = 8

/**
 * By how many samples a cleaned sound lies behind the one that it was made from, or before it. De-noisers need a look
 * ahead, and don't all make up for it. Both are files of one channel of 16-bit samples.
 */
export async function findLag(original: string, cleaned: string): Promise<number> {
  const fft = new Fft(SIZE)
  const likeness = new Float64Array(2 * FURTHEST + 1)
  // A steady tone is like itself at many lags, and a pause at all: together, several stretches agree on one.
  for (const start of await loudStretches(original)) {
    const [a, b] = await Promise.all([original, cleaned].map(async (path) => steps(await read(path, start, COMPARED))))
    addLikeness(fft, a!, b!, likeness)
  }
  let best = FURTHEST
  for (const [i, value] of likeness.entries()) if (value > likeness[best]!) best = i
  return best - FURTHEST
}

/** From each sample to the next: hum, which a de-noiser takes away, counts for little in them. */
const steps = (samples: Int16Array) => Float64Array.from(samples, (sample, i) => sample - (samples[i - 1] ?? sample))

/** Adds how alike two sounds are at each lag, from -1 to 1. */
function addLikeness(fft: Fft, a: Float64Array, b: Float64Array, likeness: Float64Array): void {
  const power = Math.sqrt(powerOf(a) * powerOf(b))
  if (power === 0) return
  const [re, im] = [new Float64Array(SIZE), new Float64Array(SIZE)]
  // As the two parts of one complex sound, both are transformed at once.
  re.set(a)
  im.set(b)
  fft.transform(re, im)
  const [productRe, productIm] = [new Float64Array(SIZE), new Float64Array(SIZE)]
  for (let k = 0; k < SIZE; k++) {
    const j = (SIZE - k) % SIZE
    const [aRe, aIm] = [(re[k]! + re[j]!) / 2, (im[k]! - im[j]!) / 2]
    const [bRe, bIm] = [(im[k]! + im[j]!) / 2, (re[j]! - re[k]!) / 2]
    // Swapped, so that transforming forward goes back.
    productRe[k] = bIm * aRe - bRe * aIm
    productIm[k] = bRe * aRe + bIm * aIm
  }
  fft.transform(productRe, productIm)
  for (let i = 0; i < likeness.length; i++) likeness[i]! += productIm[(i - FURTHEST + SIZE) % SIZE]! / SIZE / power
}

function powerOf(samples: Int16Array | Float64Array): number {
  let power = 0
  for (const sample of samples) power += sample ** 2
  return power
}

/** The loudest stretch of each part of a recording. */
async function loudStretches(path: string): Promise<number[]> {
  await using file = await open(path, "r")
  const total = Math.floor((await file.stat()).size / 2)
  const loudest: { start: number; power: number }[] = []
  for (let i = 0; i < 8 * STRETCHES; i++) {
    const start = Math.floor((i * Math.max(0, total - COMPARED)) / (8 * STRETCHES))
    const power = powerOf(await read(path, start, 8192))
    const part = Math.floor(i / 8)
    if (power > (loudest[part]?.power ?? -1)) loudest[part] = { start, power }
  }
  return [...new Set(loudest.map(({ start }) => start))]
}

async function read(path: string, start: number, length: number): Promise<Int16Array> {
  await using file = await open(path, "r")
  const samples = new Int16Array(length)
  await file.read(new Uint8Array(samples.buffer), 0, 2 * length, 2 * start)
  return samples
}
