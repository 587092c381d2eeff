/*
 * Turns the sound of a media file into bytes, one for the loudest sample of each short window, and
 * keeps them in the project's cache. What the cache lacks goes to one shared queue, which gathers
 * requests into as few ffmpeg starts as their lengths allow. A start decodes its files to mono
 * samples, which a counter for each file folds into peaks.
 */
import { readFile } from "node:fs/promises"
import { ifUnreadable } from "../../files/if-missing"
import { ffmpegFailure, outputAddress, streamOutputs } from "../ffmpeg"
import { cacheFile, cacheKey, keepInCache } from "../media-cache"
import { probe } from "../probe"
import { FROM_SPAN_START } from "../sound/decode"
import { eachSample, spanParts, trackOf } from "../sound/samples"
import { type Asked, Together } from "./together"

const PEAKS_RATE = 8000

/** A file's waveform, one byte for each moment; null for a file without sound. */
export async function clipPeaks(projectDir: string, path: string, perSecond = 50): Promise<Uint8Array | null> {
  const track = await trackOf(path)
  // Rate and track are part of the name, so that other settings get another file. Track 0 adds
  // nothing: "50" for it, but "50,1" for track 1.
  const cached = await cacheFile(
    projectDir,
    "peaks",
    `${await cacheKey(path, [perSecond, track || []].flat().join())}.u8`,
  )
  const kept = await readFile(cached).catch(ifUnreadable(undefined))
  if (kept) return kept
  const peaks = await waveforms.ask(path, { track, perSecond }).catch(() => undefined)
  if (!peaks?.length) return null
  await keepInCache(cached, peaks)
  return peaks
}

interface Sound {
  track: number
  perSecond: number
}

type AskedPeaks = Asked<Sound, Uint8Array>

/** Pictures don't wait for the waveforms of long recordings. */
const waveforms = new Together({
  atOnce: 2,
  plan: (asked: readonly AskedPeaks[]) =>
    Promise.all(asked.map(async (one) => ({ asked: [one], share: await shareOf(one.path) }))),
  async read(pieces) {
    const asked = pieces.flatMap((piece) => piece.asked)
    // A joint read gives all waveforms or, after an error, an empty list; then the loop reads each
    // file by itself.
    const peaks = asked.length > 1 ? await readPeaks(asked).catch(() => []) : []
    // One that can't be read costs the others time, but not their waveforms.
    for (const [i, one] of asked.entries()) {
      if (peaks[i]) one.answer(peaks[i])
      else await readPeaks([one]).then(([own]) => one.answer(own!), one.fail)
    }
  },
})

/** All waveforms of a start come at its end, so that long recordings have one by themselves. */
const LONG_S = 600
const MOST_FILES = 16

async function shareOf(path: string): Promise<number> {
  const { duration, damage, tracks = [] } = (await probe(path).catch(ifUnreadable(undefined))) ?? {}
  const isSure = !damage && tracks.some(({ type }) => type === "audio")
  // A start has room for shares of 1 in all: 60 s take 0.1, and 37.5 s or less take 1/16. A file
  // that may fail takes a whole start, so that it spoils no joint read.
  return duration && isSure ? Math.max(1 / MOST_FILES, duration / LONG_S) : 1
}

async function readPeaks(asked: readonly AskedPeaks[]): Promise<Uint8Array[]> {
  const files = asked.map(({ path, what }, i) => ({ ...spanParts(path, what, i), ...countPeaks(what.perSecond) }))
  const outputs = files.flatMap(({ output }, i) => [
    ...[...output, ...FROM_SPAN_START],
    ...["-ar", String(PEAKS_RATE), "-ac", "1", "-f", "s16le", outputAddress(i)],
  ])
  const reads = files.map(({ take }) => eachSample("s16", 1, take))
  const { code, stderr } = await streamOutputs([...files.flatMap(({ input }) => input), ...outputs], reads)
  if (code !== 0) throw ffmpegFailure(stderr, code, 2)
  return files.map(({ end }) => end())
}

function countPeaks(perSecond: number) {
  const window = Math.max(1, Math.round(PEAKS_RATE / perSecond))
  const peaks: number[] = []
  // Chunks of samples needn't end where a window does, so both numbers last from one take to the
  // next.
  let count = 0
  let loudest = 0
  // The square root keeps quiet passages visible.
  const close = () => peaks.push(Math.min(255, Math.round(Math.sqrt(loudest / 32_768) * 255)))
  return {
    take(samples: Int16Array): void {
      for (const sample of samples) {
        loudest = Math.max(loudest, Math.abs(sample))
        if (++count % window > 0) continue
        close()
        loudest = 0
      }
    },
    end(): Uint8Array {
      // A window that was only begun counts too: 8080 samples in windows of 160 give 51 bytes.
      if (count % window > 0) close()
      return Uint8Array.from(peaks)
    },
  }
}
