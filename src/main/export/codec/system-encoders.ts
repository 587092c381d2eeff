import { existsSync } from "node:fs"
import { type EncoderSettings, type RateArguments, rateArgs, type VideoEncoder, words } from "./video-encoder"

// H.264 and HEVC are written by the operating system or the graphics card and, where neither can, by a library that many
// builds of ffmpeg have.

export type SystemCodec = "avc" | "hevc"

const RENDER_NODE = "/dev/dri/renderD128"

interface Maker extends RateArguments {
  name(prefix: string): string
  /** What it is told first. */
  lead?: string
  /** The form in which it takes frames; one that takes them from the graphics card has a filter for that. */
  pixels?: string
  /** It chooses the profile by itself. */
  ownProfile?: boolean
  device?: string[]
  filter?: string
}

const videotoolbox: Maker = {
  name: (prefix) => `${prefix}_videotoolbox`,
  // Without a free place in the hardware, and on virtual machines, it works in software.
  lead: "-allow_sw 1",
  pixels: "yuv420p",
  vbr: "-b:v B",
  cbr: "-b:v B -constant_bit_rate 1",
  quality: "-q:v Q",
  levels: [80, 65, 50, 35],
}

const mediaFoundation = (where: "software" | "hardware"): Maker => ({
  name: (prefix) => `${prefix}_mf`,
  lead: `-hw_encoding ${where === "hardware" ? 1 : 0}`,
  ownProfile: true,
  pixels: "nv12",
  vbr: "-rate_control u_vbr -b:v B",
  cbr: "-rate_control cbr -b:v B",
  quality: "-rate_control quality -quality Q",
  levels: [90, 75, 60, 45],
})

const nvenc: Maker = {
  name: (prefix) => `${prefix}_nvenc`,
  lead: "-preset p5",
  pixels: "yuv420p",
  vbr: "-rc vbr -b:v B",
  cbr: "-rc cbr -b:v B -maxrate B -bufsize 2B",
  quality: "-rc vbr -cq Q -b:v 0",
  levels: [19, 23, 27, 31],
}

const qsv: Maker = {
  name: (prefix) => `${prefix}_qsv`,
  lead: "-preset medium",
  pixels: "nv12",
  vbr: "-b:v B",
  cbr: "-b:v B -maxrate B -bufsize 2B",
  quality: "-global_quality Q",
  levels: [18, 23, 27, 31],
}

const amf = (codec: SystemCodec): Maker => ({
  name: (prefix) => `${prefix}_amf`,
  lead: "-quality quality",
  pixels: "nv12",
  vbr: "-rc vbr_peak -b:v B -maxrate 1.5B",
  cbr: "-rc cbr -b:v B -filler_data 1",
  quality: `-rc cqp -qp_i Q -qp_p Q${codec === "avc" ? " -qp_b Q" : ""}`,
  levels: [19, 23, 27, 31],
})

const vaapi: Maker = {
  name: (prefix) => `${prefix}_vaapi`,
  device: ["-vaapi_device", RENDER_NODE],
  filter: "format=nv12,hwupload",
  vbr: "-rc_mode VBR -b:v B -maxrate 2B",
  cbr: "-rc_mode CBR -b:v B",
  quality: "-rc_mode CQP -qp Q",
  levels: [20, 24, 28, 32],
}

/** Left to itself it comes back to the average slowly: a few seconds of a moving camera get up to twice as large. */
const x264: Maker = {
  name: () => "libx264",
  lead: "-preset faster",
  pixels: "yuv420p",
  vbr: "-b:v B -maxrate 1.5B -bufsize 1.5B -x264-params ratetol=0.1",
  cbr: "-b:v B -maxrate B -bufsize 2B -nal-hrd cbr",
  quality: "-crf Q",
  levels: [16, 20, 24, 28],
}

/** As above, by a limit over four seconds. Told to be quiet: it writes its own notes between ffmpeg's errors. */
const x265: Maker = {
  name: () => "libx265",
  lead: "-preset fast",
  ownProfile: true,
  pixels: "yuv420p",
  vbr: "-b:v B -maxrate B -bufsize 4B -x265-params log-level=error",
  cbr: "-b:v B -maxrate B -bufsize 2B -x265-params log-level=error:strict-cbr=1",
  quality: "-crf Q -x265-params log-level=error",
  levels: [18, 22, 26, 30],
}

/** The encoders that this system may have, the one to try first at the start. */
export function systemEncoders(codec: SystemCodec, platform: NodeJS.Platform): VideoEncoder[] {
  return makers(codec, platform).map((maker) => encoder(codec, maker))
}

/** The one that ffmpeg may bring along. */
export function libraryEncoder(codec: SystemCodec): VideoEncoder {
  return encoder(codec, codec === "avc" ? x264 : x265)
}

function makers(codec: SystemCodec, platform: NodeJS.Platform): Maker[] {
  if (platform === "darwin") return [videotoolbox]
  if (platform === "win32") {
    return [mediaFoundation("software"), mediaFoundation("hardware"), nvenc, qsv, amf(codec)]
  }
  return [...(existsSync(RENDER_NODE) ? [vaapi] : []), nvenc, qsv]
}

function encoder(codec: SystemCodec, maker: Maker): VideoEncoder {
  const { name, lead = "", ownProfile, pixels, device, filter } = maker
  const profile = codec === "avc" && !ownProfile ? "-profile:v high" : ""
  return {
    name: name(codec === "avc" ? "h264" : "hevc"),
    device,
    filter,
    isPlanar: true,
    args: (settings) => [
      ...words(`${lead} ${profile} ${pixels ? `-pix_fmt ${pixels}` : ""} -g ${settings.gop}`),
      ...rateArgs(maker, settings),
      ...tag(codec, settings),
    ],
  }
}

/** Apple's players know HEVC by this tag only. */
function tag(codec: SystemCodec, { format }: EncoderSettings): string[] {
  return codec === "hevc" && (format === "mp4" || format === "mov") ? ["-tag:v", "hvc1"] : []
}
