/** Previews take a file's sound second by second, as it sounds at the speed of its clip. */
export interface SoundBlock {
  /** Seconds of the file in one of the output. */
  rate: number
  channels?: number
  track?: number
  /** The first block begins with the file. */
  number: number
}

/** Samples a second of each side. */
export const SOUND_RATE = 48_000
