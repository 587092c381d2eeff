import type { Region } from "../timed-words"

// How loud a recording is, in windows of 20 ms: the mean square of their samples.

const WINDOW_US = 20_000
/** A quieter dip that is shorter doesn't end a sound. */
const DIP_US = 500_000

/** The index of the sample at a time. */
export const sampleAt = (us: number, rate: number) => Math.round((us * rate) / 1_000_000)

export function windowEnergies(samples: Float32Array, rate: number): Float64Array {
  const size = Math.max(1, sampleAt(WINDOW_US, rate))
  const energies = new Float64Array(Math.ceil(samples.length / size))
  for (let w = 0; w < energies.length; w++) {
    const end = Math.min(samples.length, (w + 1) * size)
    let sum = 0
    for (let i = w * size; i < end; i++) sum += samples[i]! ** 2
    energies[w] = sum / (end - w * size)
  }
  return energies
}

/** The energy of a level in dBFS. */
export const ofLevel = (db: number) => 10 ** (db / 10)

/** The middle of the quietest window near a time. */
export function quietestCutNear(
  energies: Float64Array,
  targetUs: number,
  searchUs: number,
  durationUs: number,
): number {
  const first = Math.max(0, Math.floor((targetUs - searchUs) / WINDOW_US))
  const last = Math.min(energies.length - 1, Math.floor((targetUs + searchUs) / WINDOW_US))
  let best = first
  for (let w = first + 1; w <= last; w++) if (energies[w]! < energies[best]!) best = w
  return Math.min(durationUs, best * WINDOW_US + WINDOW_US / 2)
}

/** What a tenth of the recording stays below. */
export const noiseFloor = (energies: Float64Array) => energies.toSorted()[Math.floor(energies.length / 10)] ?? 0

/** How much of a stretch is louder than a level, in microseconds. */
export function timeAbove(energies: Float64Array, region: Region, level: number): number {
  const [from, to] = windowsOf(energies, region)
  return energies.subarray(from, to).filter((energy) => energy > level).length * WINDOW_US
}

/** The sounds of a stretch that are louder than a level for at least `minUs`. */
export function loudRuns(energies: Float64Array, region: Region, level: number, minUs: number): Region[] {
  const runs: Region[] = []
  const [from, to] = windowsOf(energies, region)
  for (let w = from; w < to; w++) {
    if (energies[w]! <= level) continue
    const startUs = Math.max(region.startUs, w * WINDOW_US)
    const endUs = Math.min(region.endUs, (w + 1) * WINDOW_US)
    const run = runs.at(-1)
    if (run && startUs - run.endUs < DIP_US) run.endUs = endUs
    else runs.push({ startUs, endUs })
  }
  return runs.filter(({ startUs, endUs }) => endUs - startUs >= minUs)
}

function windowsOf({ length }: Float64Array, { startUs, endUs }: Region): [number, number] {
  return [Math.max(0, Math.floor(startUs / WINDOW_US)), Math.min(length, Math.ceil(endUs / WINDOW_US))]
}
