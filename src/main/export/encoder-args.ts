import { videoBitrate } from "../../shared/export/bitrate"
import type { ExportPlan } from "../../shared/export/plan"
import type { PixelFormat } from "../../shared/export/planar"
import type { ExportFormat, Normalized } from "../../shared/export/settings"
import { exactRate } from "../../shared/frame-rate"
import type { EncoderSettings, VideoEncoder } from "./codec/video-encoder"
import { MIX_FORMAT } from "./mix/mix"

const MUXERS: Record<ExportFormat, string> = {
  mp4: "mp4",
  mov: "mov",
  webm: "webm",
  ogg: "ogg",
  wav: "wav",
  mp3: "mp3",
  m4a: "ipod",
}

/** Lays what is see-through on black. A codec without transparency would drop it and show the full colours. */
const ON_BLACK = "premultiply=inplace=1"

const GOP_SECONDS = 2

/** Beside the three that every program has. */
export const SOUND_PIPE = 3

export interface Sound {
  /** What the mix goes through. */
  filter?: string
  codec: string[]
}

/** How it wants its frames: as video holds them, where that loses nothing that the file would keep. */
export function framePixels({ alpha }: Pick<ExportPlan, "alpha">, encoder: VideoEncoder | undefined): PixelFormat {
  return encoder?.isPlanar && !alpha ? "yuv420p" : "rgba"
}

/** All that an encoder is told. The frames come on its standard input, the mix on a pipe of its own. */
export function encoderArgs(
  plan: ExportPlan,
  settings: Normalized,
  video: VideoEncoder | undefined,
  sound: Sound | undefined,
  path: string,
): string[] {
  const { width, height, duration } = plan
  const rate = exactRate(plan.fps)
  const frames = [
    // Frames are read while others are converted.
    ...["-thread_queue_size", "2"],
    ...[
      "-f",
      "rawvideo",
      "-pix_fmt",
      framePixels(plan, video),
      "-s",
      `${width}x${height}`,
      "-r",
      rate.text,
      "-i",
      "pipe:0",
    ],
  ]
  const isIndexed = ["mp4", "mov", "m4a"].includes(settings.format)
  return [
    "-y",
    ...(video?.device ?? []),
    ...(video ? frames : []),
    ...(sound ? [...MIX_FORMAT, "-i", `pipe:${SOUND_PIPE}`] : []),
    ...(video ? picture(plan, settings, video) : []),
    ...(sound ? ["-map", video ? "1:a" : "0:a", ...(sound.filter ? ["-af", sound.filter] : []), ...sound.codec] : []),
    // Players on the web begin before they have the whole file.
    ...(isIndexed ? ["-movflags", "+faststart"] : []),
    // An ordinary one can't hold more than 4 GB.
    ...(settings.format === "wav" ? ["-rf64", "auto"] : []),
    ...["-t", duration.toFixed(4), "-f", MUXERS[settings.format], path],
  ]
}

function picture(plan: ExportPlan, settings: Normalized, encoder: VideoEncoder): string[] {
  const { width, height, fps, alpha } = plan
  const { rateControl, quality, profile } = settings.video
  const wanted: EncoderSettings = {
    bitrate: videoBitrate(settings, width, height),
    gop: Math.max(1, Math.round(GOP_SECONDS * exactRate(fps).value)),
    alpha,
    format: settings.format,
    rate: rateControl,
    quality,
    profile,
  }
  const flatten = alpha && !encoder.keepsAlpha?.(wanted)
  const matrix = encoder.matrix ?? "bt709"
  const isReady = framePixels(plan, encoder) === "yuv420p"
  const filters = [flatten && ON_BLACK, !isReady && toVideoColours(matrix), colours(matrix), encoder.filter]
  return [
    "-map",
    "0:v",
    "-vf",
    filters.filter(Boolean).join(","),
    "-c:v",
    encoder.name,
    ...encoder.args(wanted),
    ...colourTags(matrix),
  ]
}

/** A page's colours become those of high-definition video. */
const toVideoColours = (matrix: string) => `scale=out_color_matrix=${matrix}:out_range=tv:flags=bicubic+accurate_rnd`

/** The file says what its colours are. */
const colours = (matrix: string) => `setparams=color_primaries=bt709:color_trc=bt709:colorspace=${matrix}:range=tv`

function colourTags(matrix: string): string[] {
  return [...["-color_primaries", "bt709", "-color_trc", "bt709"], ...["-colorspace", matrix, "-color_range", "tv"]]
}
