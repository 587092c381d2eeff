import type { AudioCodec } from "../../../shared/export/settings"
import { askFfmpeg } from "../../media/ffmpeg"
import { tryOut } from "./try-out"

/** The system's AAC on a Mac sounds better at the same bitrate. */
async function aacEncoder(): Promise<string> {
  const hasOwn = process.platform === "darwin" && (await askFfmpeg("aac_at", triedAac))
  return hasOwn ? "aac_at" : "aac"
}

function triedAac(): Promise<boolean> {
  const silence = ["-f", "lavfi", "-i", "anullsrc=r=48000:cl=stereo", "-t", "0.1"]
  return tryOut([...silence, "-c:a", "aac_at"]).then(
    ({ code }) => code === 0,
    () => false,
  )
}

/** Opus would take half as much again for some sounds, and half for others. */
const LIBRARIES = { opus: ["libopus", "-vbr", "constrained"], mp3: ["libmp3lame"] }

export async function audioEncoderArgs(
  codec: AudioCodec,
  bitrate: number,
  sampleRate: number,
  bitDepth: 16 | 24 = 24,
): Promise<string[]> {
  // Opus has no 44.1 kHz; players hear no difference.
  const rate = ["-ar", String(codec === "opus" ? 48_000 : sampleRate)]
  if (codec === "pcm") return ["-c:a", `pcm_s${bitDepth}le`, ...rate]
  const encoder = codec === "aac" ? [await aacEncoder()] : LIBRARIES[codec]
  return ["-c:a", ...encoder, "-b:a", String(bitrate), ...rate]
}
