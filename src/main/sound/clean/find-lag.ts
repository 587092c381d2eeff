import { open } from "node:fs/promises"
import { Fft } from "../fft"

/** As much sound is compared: 2.7 seconds at 48 kHz. */
const COMPARED = 2 ** 17
/** No de-noiser moves its sound further. */
const FURTHEST = 4800

/**
 * By how many samples a cleaned sound lies behind the one that it was made from, or before it. De-noisers need a look
 * ahead, and don't all make up for it. Both are files of one channel of 16-bit samples.
 */
export async function findLag(original: string, cleaned: string): Promise<number> {
  const start = await loudestStretch(original)
  const [a, b] = await Promise.all([original, cleaned].map((path) => read(path, start, COMPARED)))
  const size = 2 * COMPARED
  const fft = new Fft(size)
  const [re, im] = [new Float64Array(size), new Float64Array(size)]
  // As the two parts of one complex sound, both are transformed at once.
  re.set(a!)
  im.set(b!)
  fft.transform(re, im)
  const [productRe, productIm] = [new Float64Array(size), new Float64Array(size)]
  for (let k = 0; k < size; k++) {
    const j = (size - k) % size
    const [aRe, aIm] = [(re[k]! + re[j]!) / 2, (im[k]! - im[j]!) / 2]
    const [bRe, bIm] = [(im[k]! + im[j]!) / 2, (re[j]! - re[k]!) / 2]
    // Swapped, so that transforming forward goes back.
    productRe[k] = bIm * aRe - bRe * aIm
    productIm[k] = bRe * aRe + bIm * aIm
  }
  fft.transform(productRe, productIm)
  const likeness = (lag: number) => productIm[(lag + size) % size]!
  let best = 0
  for (let lag = -FURTHEST; lag <= FURTHEST; lag++) if (likeness(lag) > likeness(best)) best = lag
  return best
}

/** Where speech is surely heard. */
async function loudestStretch(path: string): Promise<number> {
  await using file = await open(path, "r")
  const total = Math.floor((await file.stat()).size / 2)
  const glances = Array.from({ length: 64 }, (_, i) => Math.floor((i * Math.max(0, total - COMPARED)) / 64))
  let [loudest, at] = [-1, 0]
  for (const start of new Set(glances)) {
    const samples = await read(path, start, 8192)
    const power = samples.reduce((sum, sample) => sum + sample ** 2, 0)
    if (power > loudest) [loudest, at] = [power, start]
  }
  return at
}

async function read(path: string, start: number, length: number): Promise<Int16Array> {
  await using file = await open(path, "r")
  const samples = new Int16Array(length)
  await file.read(new Uint8Array(samples.buffer), 0, 2 * length, 2 * start)
  return samples
}
