import type { Normalized } from "../../../shared/export/settings"
import { ffmpegHas } from "../../media/ffmpeg"

/** What only some builds of ffmpeg can write. */
interface ExportCapabilities {
  prores: boolean
  mp3: boolean
}

export async function exportCapabilities(): Promise<ExportCapabilities> {
  const [prores, mp3] = await Promise.all([ffmpegHas("encoder", "prores_ks"), ffmpegHas("encoder", "libmp3lame")])
  return { prores, mp3 }
}

/** Why these settings can't be written here, if they can't. */
export function missingEncoder({ video, audio }: Normalized, { prores, mp3 }: ExportCapabilities): string | undefined {
  if (video.enabled !== false && video.codec === "prores" && !prores) {
    return "This build of ffmpeg has no ProRes encoder. Export H.264 or HEVC in QuickTime (.mov) instead."
  }
  if (audio.enabled !== false && audio.codec === "mp3" && !mp3) {
    return "This build of ffmpeg has no MP3 encoder. Export audio as WAV (.wav) or AAC (.m4a) instead."
  }
}
