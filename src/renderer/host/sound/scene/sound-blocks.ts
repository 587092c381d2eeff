/*
 * Keeps decoded seconds of sound in a map that runs from least to most lately used. A second that
 * is not there is asked of the bridge, and its promise is kept at once, so callers who ask
 * meanwhile share one load. When it resolves, the buffer takes the promise's place, and later
 * calls get it without waiting.
 */
import { SOUND_RATE, type SoundBlock } from "../../../../shared/media/sound-block"
import { bridge } from "../../bridge"
import type { SourceFile } from "../../media/sources"

/** Of each second that was last played 384 KB. */
const MOST_BLOCKS = 128

type SoundFile = Pick<SourceFile, "abs" | "url" | "info">

/** The decoded sound of files, second by second. What was played lately need not be decoded again. */
export class SoundBlocks {
  /** Those that were used last at the end. */
  readonly #blocks = new Map<string, Promise<AudioBuffer> | AudioBuffer>()

  get(file: SoundFile, rate: number, number: number): Promise<AudioBuffer> | AudioBuffer {
    const key = `${number} ${rate} ${file.url}`
    const { audioChannels: channels, audioTrack: track } = file.info
    const block = this.#blocks.get(key) ?? this.#load(key, file, { rate, number, channels, track })
    // Setting a key that a map already has keeps its old place; only deleting it first moves it to
    // the end.
    this.#blocks.delete(key)
    this.#blocks.set(key, block)
    if (this.#blocks.size > MOST_BLOCKS) this.#blocks.delete(this.#blocks.keys().next().value!)
    return block
  }

  forget(): void {
    this.#blocks.clear()
  }

  #load(key: string, { abs }: SoundFile, block: SoundBlock): Promise<AudioBuffer> {
    const loading = bridge.invoke("media:sound", undefined, abs, block).then(bufferOf)
    // A block dropped while it loaded stays out; a failed one is removed, so the next call tries
    // again.
    loading.then(
      (buffer) => this.#blocks.has(key) && this.#blocks.set(key, buffer),
      () => this.#blocks.delete(key),
    )
    return loading
  }
}

function bufferOf({ buffer, byteOffset, byteLength }: Uint8Array): AudioBuffer {
  // Left and right alternate: 16 bytes are four samples, so two per side, and the right side takes
  // samples 1 and 3.
  const samples = new Float32Array(buffer, byteOffset, byteLength / Float32Array.BYTES_PER_ELEMENT)
  const block = new AudioBuffer({ numberOfChannels: 2, length: samples.length / 2, sampleRate: SOUND_RATE })
  for (const side of [0, 1]) {
    const own = block.getChannelData(side)
    for (let i = 0; i < own.length; i++) own[i] = samples[2 * i + side]!
  }
  return block
}
