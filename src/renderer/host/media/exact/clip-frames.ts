// Where a clip's frames come from: the browser decodes what it can by itself, at a third of the price, and ffmpeg all
// else. Both show the frame that is on screen at a time by the same rule.

import { Failure } from "../../../../shared/failure"
import { bridge } from "../../bridge"
import type { SourceFile } from "../sources"
import { type Film, openFilm } from "./film"
import { bytesFrom } from "./film-data"
import { decoderConfig, FilmDecoder } from "./film-decoder"
import { halved, type Raster } from "./raster"

export interface FrameRequest {
  /** Seconds of the film. */
  time: number
  /** How many frames are asked for in one second of the film, when one is after another. */
  fps: number
  /** The picture is drawn at less than half of its size, or a quarter: how often it can be halved before. */
  halvings: number
}

export interface ClipFrames {
  /** Puts the frame on the raster. */
  show(request: FrameRequest, raster: Raster): Promise<void>
  close(): void
}

/** The films that the browser can decode, by address. */
export class Films {
  readonly #films = new Map<string, Promise<Film | undefined>>()

  open(url: string): Promise<Film | undefined> {
    const known = this.#films.get(url)
    if (known) return known
    const film = openDecodable(url).catch(() => undefined)
    this.#films.set(url, film)
    return film
  }

  /** The browser failed on it. */
  giveUp(url: string): void {
    this.#films.set(url, Promise.resolve(undefined))
  }
}

async function openDecodable(url: string): Promise<Film | undefined> {
  const film = await openFilm(bytesFrom(url))
  if (!film) return undefined
  const { supported } = await VideoDecoder.isConfigSupported(decoderConfig(film))
  return supported ? film : undefined
}

/** Opens a clip's frames; `key` is its own among those of the main process. */
export async function openFrames(file: SourceFile, films: Films, key: string): Promise<ClipFrames> {
  const film = await films.open(file.url)
  return film ? new DecodedFrames(film, file, films, key) : readFrames(file, key)
}

function readFrames(file: SourceFile, key: string): ClipFrames {
  const { width, height } = file.info
  if (file.info.type !== "remote" && width && height) return new ReadFrames(key, file.abs, width, height)
  throw new Failure("unsupported", `The frames of ${file.abs} can't be read. Download it into the project.`)
}

class DecodedFrames implements ClipFrames {
  readonly #decoder: FilmDecoder
  #instead: ClipFrames | undefined
  #shown = ""

  constructor(
    private readonly film: Film,
    private readonly file: SourceFile,
    private readonly films: Films,
    private readonly key: string,
  ) {
    this.#decoder = new FilmDecoder(film, bytesFrom(file.url))
  }

  async show(request: FrameRequest, raster: Raster): Promise<void> {
    if (this.#instead) return this.#instead.show(request, raster)
    try {
      await this.#decode(request, raster)
    } catch (error) {
      this.#decoder.close()
      this.films.giveUp(this.file.url)
      console.warn(`[media] the browser can't decode ${this.file.abs}, so ffmpeg does:`, error)
      this.#instead = readFrames(this.file, this.key)
      await this.#instead.show(request, raster)
    }
  }

  close(): void {
    this.#decoder.close()
    this.#instead?.close()
  }

  async #decode({ time, halvings }: FrameRequest, raster: Raster): Promise<void> {
    const frame = await this.#decoder.frame(time)
    const shown = `${frame.timestamp} ${halvings}`
    if (shown === this.#shown) return
    const { width, height } = frame.visibleRect!
    const pixels = raster.pixels(width, height)
    await frame.copyTo(pixels, { format: "RGBA", colorSpace: "srgb" })
    raster.show(pixels, width, height, this.film.turns, halvings)
    this.#shown = shown
  }
}

interface FrameReply {
  width: number
  height: number
  data: Uint8Array<ArrayBuffer>
}

/** Frames that ffmpeg decodes, in the size in which they are drawn. */
class ReadFrames implements ClipFrames {
  /** The reader gives frames at its own steps from here on. */
  #start = Number.NaN
  #format = ""
  #shown = Number.NaN
  /** The next frame is on its way while this one is drawn. */
  #next: { time: number; reply: Promise<FrameReply | null> } | undefined

  constructor(
    private readonly key: string,
    private readonly path: string,
    private readonly width: number,
    private readonly height: number,
  ) {}

  async show({ time, fps, halvings }: FrameRequest, raster: Raster): Promise<void> {
    let [width, height] = [this.width, this.height]
    for (let i = 0; i < halvings; i++) [width, height] = [halved(width), halved(height)]
    const format = `${fps} ${width}x${height}`
    if (format === this.#format && time === this.#shown) return
    const steps = (time - this.#start) * fps
    if (format !== this.#format || !(Math.abs(steps - Math.round(steps)) < 0.01)) {
      await this.close()
      this.#start = time
      this.#format = format
    }
    const read = (time: number) =>
      bridge.invoke<FrameReply | null>("media:frame", this.key, { path: this.path, time, fps, width, height })
    const isNext = this.#next && Math.abs(this.#next.time - time) * fps < 0.01
    const frame = await (isNext ? this.#next!.reply : read(time))
    if (!frame) throw new Failure("failed", `There are no frames in ${this.path}.`)
    const next = time + 1 / fps
    this.#next = { time: next, reply: read(next) }
    this.#next.reply.catch(() => {})
    const { data } = frame
    raster.show(new Uint8ClampedArray(data.buffer, data.byteOffset, data.length), width, height)
    this.#shown = time
  }

  async close(): Promise<void> {
    this.#next = undefined
    await bridge.invoke("media:frames-close", this.key).catch(() => {})
  }
}
