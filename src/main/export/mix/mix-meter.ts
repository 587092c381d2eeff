import { round } from "../../../shared/numbers"
import { MIX_RATE } from "../../media/sound/sound-reader"
import { type ClipEdge, DECLICK_S } from "./clip-edges"

// Listens to a mix as it streams by and tells what would spoil the video. It keeps counts, never sound.

/** Clipping is told in blocks of 100 ms. */
const BLOCK = 4800
/** 50 ms on each side of a clip's edge. */
const EDGE = 2400
/** What 16-bit sound can't hold. */
const CLIP_LEVEL = 1
const MAX_RANGES = 20

export interface MixIssue {
  code: string
  severity: "error" | "warning"
  message: string
  /** Starts and ends in seconds of the mix. */
  ranges?: [number, number][]
}

interface EdgeState {
  edge: ClipEdge
  /** The edge's frame. */
  at: number
  /** The sums of squares before and after it. */
  before: number
  after: number
  /** The largest step at the edge, and the sum of those before it. */
  jump: number
  typical: number
}

export class MixMeter {
  #frames = 0
  #peak = 0
  #sum = 0
  #previous = 0
  readonly #clipping: number[] = []
  /** By their time. The first ones are heard already: so many. */
  readonly #edges: EdgeState[]
  #passed = 0

  constructor(edges: readonly ClipEdge[] = []) {
    this.#edges = edges
      .map((edge) => ({ edge, at: Math.round(edge.time * MIX_RATE), before: 0, after: 0, jump: 0, typical: 0 }))
      .sort((a, b) => a.at - b.at)
  }

  /** Takes samples of the left and the right channel in turn. */
  push(chunk: Float32Array): void {
    const frames = Math.floor(chunk.length / 2)
    for (let i = this.#passed; i < this.#edges.length; i++) {
      const edge = this.#edges[i]!
      if (edge.at - EDGE >= this.#frames + frames) break
      if (edge.at + EDGE <= this.#frames) this.#passed = i + 1
      else this.#pass(edge, chunk, frames)
    }
    for (let i = 0; i < frames; i++) {
      const left = chunk[2 * i]!
      const right = chunk[2 * i + 1]!
      const level = Math.max(Math.abs(left), Math.abs(right))
      this.#sum += (left + right) / 2
      if (level > this.#peak) this.#peak = level
      if (level > CLIP_LEVEL) this.#clip(Math.floor((this.#frames + i) / BLOCK))
    }
    if (frames > 0) this.#previous = mono(chunk, frames - 1)
    this.#frames += frames
  }

  /** Seconds heard so far. */
  get duration(): number {
    return this.#frames / MIX_RATE
  }

  /** The highest sample, in dBFS. */
  get peakDb(): number {
    return 20 * Math.log10(this.#peak)
  }

  /** What is wrong with the mix, which has this loudness in LUFS if that could be measured. */
  issues(lufs: number | null): MixIssue[] {
    const issues: MixIssue[] = []
    const warn = (code: string, message: string, ranges?: MixIssue["ranges"]) =>
      issues.push({ code, severity: "warning", message, ...(ranges && { ranges }) })

    if (this.#clipping.length > 0) {
      const message = `The mix peaks at ${round(this.peakDb, 1)} dBFS and will distort. Lower the loudest clips by at least ${Math.ceil(this.peakDb)} dB, or duck the music.`
      issues.push({ code: "audio-clipping", severity: "error", ...listed(message, clippingRanges(this.#clipping)) })
    }
    if (!(this.peakDb >= -60)) {
      warn("audio-silent", "Audio clips are scheduled but the mix is silent. Check their volume and mute props.")
      return issues
    }
    if (lufs !== null && lufs > -9) {
      warn("audio-loud", `The mix is ${round(lufs, 1)} LUFS, far above the -14 most platforms play back at. Lower it.`)
    }
    if (lufs !== null && lufs < -23) {
      warn(
        "audio-quiet",
        `The mix is ${round(lufs, 1)} LUFS, well below the -14 most platforms play back at. Raise it.`,
      )
    }
    const offset = this.#sum / this.#frames
    if (Math.abs(offset) > 0.002) {
      warn("audio-dc", `The mix has a DC offset of ${round(offset, 4)}. Find the clip causing it with media_waveform.`)
    }
    const abrupt = this.#edges.filter((state) => this.#isAbrupt(state)).map(({ edge }) => edge.time)
    if (abrupt.length > 0) {
      issues.push({ code: "audio-abrupt-edge", severity: "warning", ...listed(ABRUPT, edgeRanges(abrupt)) })
    }
    return issues
  }

  #clip(block: number): void {
    if (this.#clipping.at(-1) !== block) this.#clipping.push(block)
  }

  /** Takes in what the chunk holds of the sound around one edge. */
  #pass(state: EdgeState, chunk: Float32Array, frames: number): void {
    const first = Math.max(0, state.at - EDGE - this.#frames)
    const end = Math.min(frames, state.at + EDGE - this.#frames)
    for (let i = first; i < end; i++) {
      const distance = this.#frames + i - state.at
      const sample = mono(chunk, i)
      const step = Math.abs(sample - (i > 0 ? mono(chunk, i - 1) : this.#previous))
      if (distance < 0) state.before += sample * sample
      else state.after += sample * sample
      if (distance < -48) state.typical += step
      if (Math.abs(distance) <= 2) state.jump = Math.max(state.jump, step)
    }
  }

  /** Whether the sound clicks at the edge, or is chopped off while it is loud. */
  #isAbrupt({ edge, at, before, after, jump, typical }: EdgeState): boolean {
    // The mix itself starts or stops there.
    if (at < EDGE || at + EDGE > this.#frames) return false
    const clicks = jump > 0.05 && jump > (6 * typical) / (EDGE - 48)
    const [loud, quiet] = (edge.kind === "end" ? [before, after] : [after, before]).map(levelDb)
    return clicks || (loud! > -30 && loud! - quiet! > 15)
  }
}

const ABRUPT = `A clip starts or stops while its sound is loud here, so the sound is chopped off. Every cut already gets a ${DECLICK_S * 1000} ms declick, so it will not click, but the chop is audible: move the cut a frame or two to where it is quiet (media_waveform shows the level; in a cut clip, move that edge in its keep list), or give that clip a longer gain fade, such as <animation type="gain" phase="out" duration={0.03} /> (gain fades are exact to the sample in the mix).`

const mono = (chunk: Float32Array, i: number) => (chunk[2 * i]! + chunk[2 * i + 1]!) / 2

/** The level of a sum of squares over one side of an edge. */
const levelDb = (squares: number) => 20 * Math.log10(Math.sqrt(squares / EDGE))

/** The first places, and how many more there are. */
function listed(message: string, ranges: readonly [number, number][]): Pick<MixIssue, "message" | "ranges"> {
  const more = ranges.length - MAX_RANGES
  const counted = more > 0 ? `${message} It happens in ${more} more places behind those listed.` : message
  return { message: counted, ranges: ranges.slice(0, MAX_RANGES) }
}

/** Blocks close to each other are one range. */
function clippingRanges(blocks: readonly number[]): [number, number][] {
  const ranges: [number, number][] = []
  for (const block of blocks) {
    const last = ranges.at(-1)
    // Counted in blocks: up to two clean ones between them.
    if (last && block - last[1] <= 2) last[1] = block + 1
    else ranges.push([block, block + 1])
  }
  return ranges.map(([start, end]) => [round(start / 10, 2), round(end / 10, 2)])
}

function edgeRanges(times: readonly number[]): [number, number][] {
  const ranges = new Map<number, [number, number]>()
  for (const time of times) {
    const start = round(Math.max(0, time - 0.05), 2)
    if (!ranges.has(start)) ranges.set(start, [start, round(time + 0.05, 2)])
  }
  return [...ranges.values()]
}
