import { clampPan, panGains } from "../../../../shared/export/pan"
import type { AudioClip } from "../../../../shared/export/plan"
import { round } from "../../../../shared/time"
import { audioSources, audioWindow, placeClips } from "../../sound/placement"
import { clipJoins, DECLICK_S } from "./clip-edges"
import { type GainLaw, trackExpr, VOLUME } from "./track"

// The sound of an export is one ffmpeg filter graph. The encoder, the loudness measure and the mix check all run this
// one, so what is measured is what is written.

export const MIX_RATE = 48_000

/** The limiter works on finer samples than the output has, so that it holds the peaks between those too. */
const LIMITER_RATE = 192_000
const LIMITER_MARGIN_DB = 0.5

/** For clips that are all too short for a single sample. */
const SILENCE = `anullsrc=r=${MIX_RATE}:cl=stereo,`

/** What brings a mix to its loudness. */
export interface Master {
  gainDb: number
  /** What no peak may pass, in dBTP. */
  ceilingDb: number
}

export interface Mix {
  /** The files, as ffmpeg's arguments. */
  inputs: string[]
  /** Its output is [aout]. */
  graph: string
}

/** `taps` names clips that also come out by themselves, as [tap<i>]. */
export function audioMix(
  clips: readonly AudioClip[],
  firstInput: number,
  duration: number,
  master?: Master,
  taps: readonly number[] = [],
): Mix {
  const sources = audioSources(clips, firstInput)
  const joins = clipJoins(clips)
  const chains = clips.map((clip, i) => {
    const filters = clipFilters(clip, sources.starts[i]!, joins[i]!, i)
    const out = taps.includes(i) ? `,asplit[clip${i}][tap${i}]` : `[clip${i}]`
    return `${sources.labels[i]}${filters.join(",")}${out}`
  })
  const placed = placeClips(
    clips,
    clips.map((_, i) => `[clip${i}]`),
    MIX_RATE,
    "stereo",
  )
  const { length: count, 0: lane = SILENCE } = placed.lanes
  const whole = `apad,atrim=duration=${duration.toFixed(4)}`
  const sum =
    count > 1
      ? `${placed.lanes.join("")}amix=inputs=${count}:normalize=0:dropout_transition=0,${whole}`
      : `${lane}${whole}`
  return {
    inputs: sources.args,
    graph: [
      ...sources.filters,
      ...chains,
      ...placed.filters,
      ...(master ? [`${sum}[mix]`, `[mix]${masterChain(master)},${whole}[aout]`] : [`${sum}[aout]`]),
    ].join(";"),
  }
}

export function masterChain({ gainDb, ceilingDb }: Master): string {
  const limit = Math.min(1, Math.max(0.0625, 10 ** ((ceilingDb - LIMITER_MARGIN_DB) / 20)))
  return [
    `volume=${gainDb.toFixed(2)}dB:precision=float`,
    `aresample=${LIMITER_RATE}`,
    `alimiter=limit=${limit.toFixed(5)}:attack=5:release=50:level=0:latency=1`,
    `aresample=${MIX_RATE}`,
  ].join(",")
}

function clipFilters(clip: AudioClip, start: number, join: { start: boolean; end: boolean }, i: number): string[] {
  const { duration, rate, channels, pan, panTrack } = clip
  return [
    audioWindow(start, duration * rate),
    ...tempo(rate),
    ...volume(clip),
    ...fades(clip, join),
    `aresample=${MIX_RATE}`,
    // ffmpeg's own way from mono to stereo takes 3 dB off.
    channels === 1 ? "pan=stereo|c0=c0|c1=c0" : "aformat=channel_layouts=stereo",
    ...panFilter(pan, panTrack, `pan${i}`),
  ]
}

/** A single step of more than a factor of two would leave sound out. */
function tempo(rate: number): string[] {
  if (rate > 2.0001) return ["atempo=2", ...tempo(rate / 2)]
  if (rate < 0.4999) return ["atempo=0.5", ...tempo(rate * 2)]
  return Math.abs(rate - 1) > 0.0001 ? [`atempo=${rate.toFixed(5)}`] : []
}

function volume({ volumeDb, volumeTrack }: AudioClip): string[] {
  if (volumeTrack) return [...EVERY_10_MS, `volume='${trackExpr(volumeTrack, VOLUME)}':eval=frame`]
  if (volumeDb === Number.NEGATIVE_INFINITY) return ["volume=0"]
  return Number.isFinite(volumeDb) && volumeDb !== 0 ? [`volume=${volumeDb}dB`] : []
}

/** A keyframed gain is worked out once for each piece of sound, and some decoders give pieces of a tenth of a second. */
const EVERY_10_MS = ["asetnsamples=n=480:p=0"]

function fades({ duration, fadeIn, fadeOut }: AudioClip, join: { start: boolean; end: boolean }): string[] {
  const declick = Math.min(DECLICK_S, duration / 2)
  const up = round(Math.max(fadeIn, join.start ? declick : 0), 6)
  const down = round(Math.max(fadeOut, join.end ? declick : 0), 6)
  const heard = round(Math.min(down, duration), 6)
  return [
    ...(up > 0 ? [`afade=t=in:st=0:d=${up}`] : []),
    // A fade that is longer than the clip is under way when the clip starts, and still ends in silence.
    ...(down > heard ? [`volume=${(heard / down).toFixed(6)}`] : []),
    ...(heard > 0 ? [`afade=t=out:st=${(duration - heard).toFixed(6)}:d=${heard}`] : []),
  ]
}

const side = (of: "left" | "right"): GainLaw => ({
  gain: (pan) => panGains(pan)[of],
  formula: (pan) => `min(1,${of === "left" ? "cos" : "sin"}(((${pan})/100+1)*PI/4)*sqrt(2))`,
  tolerance: 0.5,
})

export function panFilter(pan: number | undefined, track: AudioClip["panTrack"], id: string): string[] {
  if (track) {
    return [
      ...EVERY_10_MS,
      [
        `channelsplit=channel_layout=stereo[${id}l][${id}r]`,
        `[${id}l]volume='${trackExpr(track, side("left"))}':eval=frame[${id}L]`,
        `[${id}r]volume='${trackExpr(track, side("right"))}':eval=frame[${id}R]`,
        `[${id}L][${id}R]join=inputs=2:channel_layout=stereo`,
      ].join(";"),
    ]
  }
  if (clampPan(pan) === 0) return []
  const { left, right } = panGains(clampPan(pan))
  return [`pan=stereo|c0=${left.toFixed(6)}*c0|c1=${right.toFixed(6)}*c1`]
}
