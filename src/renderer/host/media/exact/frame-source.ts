import type { SourceFile } from "../sources"
import { takeFilmThread } from "./film/film-thread"
import type { Films } from "./film/films"
import type { Frame, FrameRequest, PageState } from "./frame"
import { DecodedFrames, FfmpegFrames, type FrameReader } from "./frame-readers"
import { bytesOf, type Pixels } from "./pixels/pixels"

/** The frames of one clip, decoded by the browser or, where it can't, by ffmpeg. */
export class FrameSource {
  #reader: Promise<FrameReader>
  #isClosed = false

  /** `key` names the clip's reader in the main process, should it need one. */
  constructor(
    private readonly file: SourceFile,
    private readonly films: Films,
    private readonly key: string,
  ) {
    this.#reader = openReader(file, films, key)
    this.#reader.catch(() => {})
  }

  /** As a `FrameReader` reads them. */
  async read(request: FrameRequest, page: PageState): Promise<Frame> {
    const reader = await this.#reader
    try {
      return await reader.read(request, page)
    } catch (error) {
      if (this.#isClosed || reader instanceof FfmpegFrames) throw error
      console.warn(`[media] the browser can't decode ${this.file.abs}, so ffmpeg does:`, error)
      reader.close()
      this.films.giveUp(this.file)
      const instead = new FfmpegFrames(this.key, this.file)
      this.#reader = Promise.resolve(instead)
      return instead.read(request)
    }
  }

  /** The memory of its frames may serve others. */
  close(spares?: PageState["spares"]): void {
    this.#isClosed = true
    this.#reader.then((reader) => reader.close(spares)).catch(() => {})
  }
}

async function openReader(file: SourceFile, films: Films, key: string): Promise<FrameReader> {
  // It starts while the film's index is read.
  const thread = takeFilmThread()
  const film = await films.open(file)
  if (film) return new DecodedFrames(thread, film, file)
  thread.rest()
  return new FfmpegFrames(key, file)
}

/** Brings pixels onto a canvas in memory, which costs a tenth of what the browser takes to draw a decoded frame. */
export function showPixels(
  canvas: OffscreenCanvas | null,
  { width, height, data }: Pixels,
  isOpaque = false,
): OffscreenCanvas {
  const picture = canvas?.width === width && canvas.height === height ? canvas : new OffscreenCanvas(width, height)
  const image = new ImageData(bytesOf(data), width, height)
  picture.getContext("2d", { willReadFrequently: true, alpha: !isOpaque })!.putImageData(image, 0, 0)
  return picture
}
