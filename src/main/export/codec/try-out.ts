import { ffmpegPath, run } from "../../media/ffmpeg"

const TRIAL_MS = 20_000

/** Encodes a moment that is kept nowhere: ffmpeg lists encoders whether or not the machine has what they run on. */
export function tryOut(args: readonly string[]): ReturnType<typeof run> {
  const trial = ["-hide_banner", "-nostdin", "-loglevel", "error", ...args, "-f", "null", "-"]
  return run(ffmpegPath(), trial, { timeoutMs: TRIAL_MS })
}
