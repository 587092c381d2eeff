import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { AudioClip } from "../../../shared/export/plan"
import { ffmpegFailure, streamFfmpeg } from "../../media/ffmpeg"
import { fileLevels } from "./levels"
import { type Master, masterChain } from "./master"
import { MIX_FORMAT, mixSound } from "./mix"

/** Codecs that leave things out add so much to the peaks of hard sounds, seldom more. */
export const MOST_ADDED_DB = 3

const TRIALS = 3

/**
 * What leaves a lossy codec peaks higher than what went in, drums by up to two decibels. So the sound is encoded once
 * for a trial, and the limiter lowered by what the peaks are above their ceiling.
 */
export async function holdPeaks(
  clips: readonly AudioClip[],
  duration: number,
  master: Master,
  codec: readonly string[],
  signal?: AbortSignal,
): Promise<Master> {
  const folder = await mkdtemp(join(tmpdir(), "pelmor-sound-"))
  const path = join(folder, "trial.mka")
  let held = master
  try {
    for (let trial = 0; trial < TRIALS; trial++) {
      const args = [
        "-y",
        ...MIX_FORMAT,
        "-i",
        "pipe:0",
        "-af",
        masterChain(held),
        ...codec,
        "-t",
        duration.toFixed(4),
        path,
      ]
      const { code, stderr } = await streamFfmpeg(args, () => {}, signal, mixSound(clips, duration, signal))
      if (code !== 0) throw ffmpegFailure(stderr, code, 1)
      const { truePeak } = await fileLevels(path, duration, signal)
      const above = (truePeak ?? Number.NEGATIVE_INFINITY) - master.ceilingDb
      if (above <= 0) break
      held = { ...held, marginDb: (held.marginDb ?? 0) + above + 0.1 }
    }
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(() => {})
  }
  return held
}
