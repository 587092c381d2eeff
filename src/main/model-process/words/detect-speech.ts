/*
 * Runs the Silero detector over a recording and returns the stretches of speech in microseconds.
 * Samples go in window by window, finished segments are drained after each one, and a final flush
 * brings out what is still open. Callers choose the longest stretch, or get half the detector's
 * buffer, 30 s.
 */
import { readFile } from "node:fs/promises"
import { join } from "node:path"
import toolkit from "sherpa-onnx-node"
import { SILERO_VAD } from "../../models/manifests"
import { type Audio, readPcm16Wav } from "../wav"
import { type Region, toUs } from "./timed-words"

const WINDOW = 512
const BUFFER_S = 60

/** Where somebody speaks in a prepared recording. */
export async function findSpeech({ wavPath, models }: { wavPath: string; models: string }): Promise<Region[]> {
  return detectSpeech(models, readPcm16Wav(await readFile(wavPath)), toUs(BUFFER_S / 2))
}

/** Where somebody speaks, in stretches of at most `longestUs`. */
export function detectSpeech(models: string, { samples, sampleRate }: Audio, longestUs: number): Region[] {
  const sileroVad = {
    model: join(models, SILERO_VAD.id, "silero_vad_v5.onnx"),
    threshold: 0.5,
    minSpeechDuration: 0.25,
    minSilenceDuration: 0.25,
    maxSpeechDuration: longestUs / 1_000_000,
    windowSize: WINDOW,
  }
  const detector = new toolkit.Vad({ sileroVad, sampleRate, numThreads: 1 }, BUFFER_S)
  const regions: Region[] = []
  const take = () => {
    for (; !detector.isEmpty(); detector.pop()) {
      const { start, samples: speech } = detector.front(false)
      const startUs = toUs(start / sampleRate)
      // `start` counts samples from the beginning of the recording, so no offset is added.
      regions.push({ startUs, endUs: startUs + toUs(speech.length / sampleRate) })
    }
  }
  for (let at = 0; at + WINDOW <= samples.length; at += WINDOW) {
    detector.acceptWaveform(samples.subarray(at, at + WINDOW))
    take()
  }
  // Speech that lasts until the recording ends has no silence to close it; without the flush and
  // second `take` it would be lost.
  detector.flush()
  take()
  return regions
}
