/*
 * Finds the ffmpeg encoder that writes a video codec on this machine. Codecs other than H.264 and
 * HEVC are looked up in a table. For those two, candidates are tried one after another with a tiny
 * encode, and the first that succeeds is taken. If none does, the failure names those tried and
 * suggests another format or a remedy for the platform.
 */
import type { VideoCodec } from "../../../shared/export/settings"
import { Failure } from "../../../shared/failure"
import { log } from "../../log/log"
import { askFfmpeg, ffmpegHas, lastLines } from "../../media/ffmpeg"
import { LIBRARY_ENCODERS } from "./library-encoders"
import { libraryEncoder, type SystemCodec, systemEncoders } from "./system-encoders"
import { tryOut } from "./try-out"
import type { VideoEncoder } from "./video-encoder"

const NAMES: Record<SystemCodec, string> = { avc: "H.264", hevc: "HEVC" }

/** What writes a codec on this machine. Which drivers work is tried once; a failed choice is made again next time. */
export async function videoEncoder(codec: VideoCodec): Promise<VideoEncoder> {
  if (codec !== "avc" && codec !== "hevc") return LIBRARY_ENCODERS[codec]
  return askFfmpeg(codec, () => firstThatWorks(codec))
}

async function firstThatWorks(codec: SystemCodec): Promise<VideoEncoder> {
  const candidates = systemEncoders(codec, process.platform)
  const library = libraryEncoder(codec)
  // The library comes last, so a system encoder that works is preferred. This extends the array
  // that `systemEncoders` returned, which therefore has to be a new one for each call.
  if (await ffmpegHas("encoder", library.name)) candidates.push(library)
  for (const encoder of candidates) {
    // Trials run one at a time, and none runs after the first success.
    if (!(await works(encoder))) continue
    log("info", `[export] ${NAMES[codec]} is written with ${encoder.name}`)
    return encoder
  }
  throw new Failure("unsupported", noEncoder(codec, candidates))
}

async function works({ name, device = [], filter, args }: VideoEncoder): Promise<boolean> {
  const settings = { bitrate: 1_000_000, gop: 30, alpha: false, format: "mp4", rate: "vbr" } as const
  // Six grey frames: 0.2 seconds at 30 a second. ffmpeg reads options by position, so those of the
  // device stay before the input, and the filter and encoder after it.
  const trial = [
    ...device,
    ...["-f", "lavfi", "-i", "color=c=gray:s=320x240:r=30:d=0.2"],
    ...(filter ? ["-vf", filter] : []),
    ...["-c:v", name, ...args(settings)],
  ]
  const unusable = (why: string) => log("info", `[export] ${name} is not usable here: ${why}`)
  try {
    const { code, stderr } = await tryOut(trial)
    if (code !== 0) unusable(lastLines(stderr, 2))
    return code === 0
  } catch (error) {
    // Only a driver that hangs is this encoder's fault; an ffmpeg that can't start is not.
    if ((error as Failure).code !== "timeout") throw error
    unusable((error as Failure).message)
    return false
  }
}

function noEncoder(codec: SystemCodec, candidates: readonly VideoEncoder[]): string {
  const name = NAMES[codec]
  // The list is empty when the platform offers no candidate and this ffmpeg lacks the library.
  const tried = candidates.map((encoder) => encoder.name).join(", ") || "none"
  return `This computer has no ${name} encoder Pelmor can use (it tried ${tried}): Pelmor encodes ${name} with the system's or the graphics card's encoder. Export as AV1 (video.codec "av1", in .mp4 or .webm) or VP9 (a .webm file) instead, or ${cure(codec)}.`
}

function cure(codec: SystemCodec): string {
  if (process.platform === "linux") {
    return "install your graphics card's video encoding driver (VA-API for Intel and AMD, or NVIDIA's)"
  }
  // Linux has returned above, so the general advice is for H.264 on Windows and for both codecs on
  // other systems.
  return process.platform === "win32" && codec === "hevc"
    ? "install the HEVC Video Extensions from the Microsoft Store, or update the graphics driver"
    : "update the graphics driver"
}
