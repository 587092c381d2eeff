import { round } from "../../../../shared/numbers"
import type { SourceFile } from "../../media/sources"
import { type AudioClock, SOON_S } from "../audio-clock"
import { type Level, Strip } from "../strip"
import { PlannedSound, type SoundPlan } from "./planned-sound"
import { SoundBlocks } from "./sound-blocks"

/** A clip that sounds now or soon. Its times are seconds of the scene; those of a loop's next round lie behind its end. */
export interface HeardClip {
  file: Pick<SourceFile, "abs" | "url" | "info">
  from: number
  to: number
  /** The second of its file at `from`. */
  sourceStart: number
  /** Seconds of its file in one of the scene. */
  pace: number
  level: Level
}

/** Sounds are planned this many seconds before they are heard, and so decoded in time on a busy machine. */
export const PLANNED_S = 2

/** A playhead that is further away has jumped. */
const NEAR_S = 0.005

export interface SceneSoundMix {
  context: AudioContext
  clock: AudioClock
  bus(lane: string): AudioNode
}

const blocks = new SoundBlocks()

/** Decodes what is heard first of these clips from a time on. */
export async function prepareSound(clips: readonly HeardClip[], time: number): Promise<void> {
  const first = clips.flatMap(({ file, pace, from, sourceStart }) => {
    const rate = rateOf(pace)
    const second = Math.floor(sourceStart / rate + Math.max(0, time - from))
    return [blocks.get(file, rate, second), blocks.get(file, rate, second + 1)]
  })
  await Promise.allSettled(first)
}

/** Fails where a file has no sound that can be decoded. */
export const firstSecond = async (file: HeardClip["file"]): Promise<unknown> => blocks.get(file, 1, 0)

/** Lets go of what was decoded, as nobody plays those files any more. */
export const forgetSound = (): void => blocks.forget()

const rateOf = (pace: number) => round(pace, 5)

/** All that a scene sounds like, on the audio clock. Its clips go on from build to build while nothing of them changes. */
export class SceneSound {
  #sounds: PlannedSound[] = []
  /** The second of the audio clock at which the scene's first one would be heard. */
  #zero = Number.NaN

  constructor(private readonly mix: SceneSoundMix) {}

  /** These clips are heard, and no others, while the frame at that second of the scene is drawn. */
  play(time: number, clips: readonly HeardClip[], now: number, loop?: readonly [start: number, end: number]): void {
    this.#follow(now - time, loop ? loop[1] - loop[0] : 0)
    const before = this.#sounds
    this.#sounds = clips.map((clip) => {
      const { file, pace, level } = clip
      const rate = rateOf(pace)
      const begin = this.#zero + clip.from
      const plan: SoundPlan = {
        file: `${rate} ${file.url}`,
        begin,
        end: this.#zero + clip.to,
        zero: begin - clip.sourceStart / rate,
      }
      const known = before.findIndex((sound) => sound.follows(plan))
      const [sound = this.#open(plan, clip, rate)] = known < 0 ? [] : before.splice(known, 1)
      sound.strip.input.glideTo(level.gain)
      sound.strip.panTo(level.pan)
      sound.strip.connect(level.lane, this.mix.bus)
      sound.planUntil(now + PLANNED_S)
      return sound
    })
    for (const sound of before) sound.stop(SOON_S)
  }

  /** When that second of the scene is heard, on the page's clock. */
  heardMs(time: number): number {
    return this.mix.clock.heardMs(this.#zero + time)
  }

  stop(): void {
    for (const sound of this.#sounds) sound.stop()
    this.#sounds = []
  }

  /** A loop's next round follows the last one without a gap. */
  #follow(zero: number, loopLength: number): void {
    const isNear = (known: number) => Math.abs(zero - known) < NEAR_S
    if (isNear(this.#zero)) return
    this.#zero = loopLength > 0 && isNear(this.#zero + loopLength) ? this.#zero + loopLength : zero
  }

  #open(plan: SoundPlan, { file, level }: HeardClip, rate: number): PlannedSound {
    const strip = new Strip(this.mix.context, level.gain, level.pan)
    return new PlannedSound(strip, plan, (second) => blocks.get(file, rate, second))
  }
}
