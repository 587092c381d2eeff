import { Failure } from "../../../../../shared/failure"
import type { ReadBytes } from "../../../../../shared/media/film-index"
import { type Film, frameAt } from "./film"
import { FilmData } from "./film-data"

/** How far the decoder works ahead: a few frames, fewer of large ones. */
const MOST_AHEAD = 8
const AHEAD_BYTES = 64 << 20

/** On every machine the same frames, and in memory that a canvas can be filled from. */
export const decoderConfig = ({ config }: Film): VideoDecoderConfig => ({
  ...config,
  hardwareAcceleration: "prefer-software",
})

/** Decodes a film with the browser, forward from frame to frame; a step back starts again at the key frame before. */
export class FilmDecoder {
  readonly #film: Film
  readonly #data: FilmData
  readonly #ahead: number
  #decoder: VideoDecoder | undefined
  /** Decoded and not yet passed, in the order in which they show; the first one may be on screen. */
  #frames: VideoFrame[] = []
  /** The ones right before them, half as many: whoever read ahead may want one again, in another form. */
  #passed: VideoFrame[] = []
  /** The earliest frame that it can still give. */
  #first = 0
  /** The next sample to decode. */
  #next = 0
  #isFeeding = false
  /** The decoder has given all that there is. */
  #isDone = false
  #failure: unknown
  #wake = () => {}

  constructor(film: Film, read: ReadBytes) {
    this.#film = film
    this.#data = new FilmData(film, read)
    this.#ahead = Math.max(2, Math.min(MOST_AHEAD, Math.floor(AHEAD_BYTES / (film.width * film.height * 1.5))))
  }

  /** The frame on screen at a second of the film. It is good until the next call. */
  async frame(time: number): Promise<VideoFrame> {
    const wanted = frameAt(this.#film, time)
    const passed = this.#passed.findIndex(({ timestamp }) => timestamp === wanted)
    if (passed >= 0) {
      this.#frames.unshift(...this.#passed.splice(passed))
      this.#first = wanted
    }
    const key = this.#keyBefore(wanted)
    if (!this.#decoder || wanted < this.#first) this.#start(key)
    // What lies between is never shown.
    else if (key > this.#next) this.#next = key
    for (;;) {
      if (this.#failure) throw this.#failure
      // A frame that the decoder left out is stood in for by the one before it.
      while ((this.#frames[1]?.timestamp ?? Number.POSITIVE_INFINITY) <= wanted) this.#pass()
      const [shown, following] = this.#frames
      if (shown) this.#first = shown.timestamp
      if (shown && (shown.timestamp >= wanted || following || this.#isDone)) {
        void this.#feed()
        return shown
      }
      if (this.#isDone) throw new Failure("failed", "The film's frames can't be decoded.")
      const moved = new Promise<void>((wake) => {
        this.#wake = wake
      })
      void this.#feed()
      await moved
    }
  }

  close(): void {
    if (this.#decoder?.state !== "closed") this.#decoder?.close()
    this.#decoder = undefined
    for (const frame of [...this.#passed, ...this.#frames]) frame.close()
    this.#passed = []
    this.#frames = []
  }

  #pass(): void {
    const frame = this.#frames.shift()!
    this.#passed.push(frame)
    const isGap = this.#frames[0]!.timestamp !== frame.timestamp + 1
    while (this.#passed.length > (isGap ? 0 : this.#ahead / 2)) this.#passed.shift()!.close()
  }

  /** Where decoding has to begin for a frame: the last key frame that neither comes nor shows after it. */
  #keyBefore(wanted: number): number {
    const { frame, isKey } = this.#film.data
    let sample = this.#film.samples[wanted]!
    while (sample > 0 && !(isKey[sample] && frame[sample]! <= wanted)) sample--
    return sample
  }

  #start(key: number): void {
    this.close()
    this.#next = key
    this.#first = this.#film.data.frame[key]!
    this.#isDone = false
    this.#failure = undefined
    const decoder = new VideoDecoder({
      output: (frame) => {
        if (decoder !== this.#decoder) return frame.close()
        this.#frames.push(frame)
        this.#wake()
      },
      error: (error) => this.#fail(decoder, error),
    })
    decoder.ondequeue = () => void this.#feed()
    decoder.configure(decoderConfig(this.#film))
    this.#decoder = decoder
    this.#isFeeding = false
  }

  /** Gives the decoder as much as it may work ahead. */
  async #feed(): Promise<void> {
    const decoder = this.#decoder
    if (!decoder || this.#isFeeding || this.#isDone) return
    this.#isFeeding = true
    const { frame, isKey } = this.#film.data
    try {
      while (this.#next < frame.length && decoder.decodeQueueSize + this.#frames.length <= this.#ahead) {
        const sample = this.#next
        const data = await this.#data.sample(sample)
        if (decoder !== this.#decoder) return
        if (sample !== this.#next) continue
        // The frame's number serves as its time.
        decoder.decode(
          new EncodedVideoChunk({ type: isKey[sample] ? "key" : "delta", timestamp: frame[sample]!, data }),
        )
        this.#next++
      }
      if (this.#next === frame.length) {
        await decoder.flush()
        if (decoder !== this.#decoder) return
        this.#isDone = true
        this.#wake()
      }
      this.#isFeeding = false
    } catch (error) {
      this.#fail(decoder, error)
    }
  }

  #fail(decoder: VideoDecoder, error: unknown): void {
    if (decoder !== this.#decoder) return
    this.#failure = error
    this.#wake()
  }
}
