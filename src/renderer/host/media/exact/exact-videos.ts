import type { SourceFile } from "../sources"
import { type ClipFrames, Films, type FrameRequest, openFrames } from "./clip-frames"
import { Raster } from "./raster"

interface Clip {
  url: string
  frames: Promise<ClipFrames>
  raster: Raster
  /** Frames are read one after the other. */
  reading: Promise<void>
  isWarm: boolean
}

/**
 * The frames of the videos around the frame that is drawn. Each clip has its own decoder, some of its frames and its
 * picture in memory, 60 MB for 1080p, for as long as it is near.
 */
export class ExactVideos {
  readonly #clips = new Map<number, Clip>()
  readonly #films = new Films()

  /** `key` names this provider's readers in the main process. */
  constructor(private readonly key: () => string) {}

  /** Waits until the clip shows that frame. */
  async read(uid: number, file: SourceFile, request: FrameRequest): Promise<void> {
    const clip = this.#clip(uid, file)
    clip.isWarm = true
    clip.reading = clip.reading.catch(() => {}).then(async () => (await clip.frames).show(request, clip.raster))
    await clip.reading
  }

  /** Gets a clip's first frame ready. */
  warm(uid: number, file: SourceFile, request: FrameRequest): void {
    // Whoever draws it hears of a failure.
    if (!this.#clip(uid, file).isWarm) this.read(uid, file, request).catch(() => {})
  }

  picture(uid: number): OffscreenCanvas | null {
    return this.#clips.get(uid)?.raster.picture ?? null
  }

  /** Lets go of all other clips. */
  keep(uids: ReadonlySet<number>): void {
    for (const uid of this.#clips.keys()) if (!uids.has(uid)) this.#close(uid)
  }

  close(): void {
    this.keep(new Set())
  }

  #clip(uid: number, file: SourceFile): Clip {
    const known = this.#clips.get(uid)
    if (known?.url === file.url) return known
    if (known) this.#close(uid)
    const frames = openFrames(file, this.#films, `${this.key()}:${uid}`)
    frames.catch(() => {})
    const clip = { url: file.url, frames, raster: new Raster(), reading: Promise.resolve(), isWarm: false }
    this.#clips.set(uid, clip)
    return clip
  }

  #close(uid: number): void {
    const clip = this.#clips.get(uid)
    this.#clips.delete(uid)
    clip?.frames.then((frames) => frames.close()).catch(() => {})
  }
}
