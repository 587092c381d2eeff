import type { Size } from "../../../../runtime/draw/box"
import type { Props } from "../../../../runtime/scene/node"
import type { SourceFile } from "../sources"
import { ClipFrames } from "./clip-frames"
import { Films } from "./film/films"
import type { FrameRequest } from "./frame"

interface Clip {
  url: string
  frames: ClipFrames
  reading?: Promise<void>
}

/**
 * The frames of the videos around the frame that is drawn. Each clip has a decoder and some of its frames in memory,
 * 60 MB for 1080p, for as long as it is near.
 */
export class ExactVideos {
  readonly #clips = new Map<number, Clip>()
  readonly #films = new Films()
  /** The clip that was closed last, until another takes over its canvases. */
  #closed: ClipFrames | undefined

  /** `key` names this provider's readers in the main process. */
  constructor(private readonly key: () => string) {}

  /** Waits until the clip shows that frame. */
  read(uid: number, file: SourceFile, request: FrameRequest): Promise<void> {
    const clip = this.#clip(uid, file)
    const before = clip.reading?.catch(() => {}) ?? Promise.resolve()
    clip.reading = before.then(() => clip.frames.read(request))
    return clip.reading
  }

  /** Gets a clip's first frame ready. */
  warm(uid: number, file: SourceFile, request: FrameRequest): void {
    // Whoever draws it hears of a failure.
    if (!this.#clip(uid, file).reading) this.read(uid, file, request).catch(() => {})
  }

  picture(uid: number): OffscreenCanvas | null {
    return this.#clips.get(uid)?.frames.picture ?? null
  }

  /** The clip's frame as encoders take it, where it was asked for alone. */
  planes(uid: number): Uint8Array | undefined {
    return this.#clips.get(uid)?.frames.planes
  }

  /** The clip's frame behind that grade, where it is known already and of that size. */
  graded(uid: number, grade: Readonly<Props>, size: Size): OffscreenCanvas | undefined {
    return this.#clips.get(uid)?.frames.graded(grade, size)
  }

  /** The clip that gave this picture. */
  showing(picture: CanvasImageSource): ClipFrames | undefined {
    for (const { frames } of this.#clips.values()) if (frames.shows(picture)) return frames
    return undefined
  }

  /** Lets go of all other clips. */
  keep(uids: ReadonlySet<number>): void {
    for (const [uid, { frames }] of this.#clips) {
      if (uids.has(uid)) continue
      this.#clips.delete(uid)
      this.#close(frames)
    }
  }

  close(): void {
    this.keep(new Set())
  }

  #clip(uid: number, file: SourceFile): Clip {
    const known = this.#clips.get(uid)
    if (known?.url === file.url) return known
    if (known) this.#close(known.frames)
    const clip = { url: file.url, frames: new ClipFrames(file, this.#films, `${this.key()}:${uid}`, this.#closed) }
    this.#closed = undefined
    this.#clips.set(uid, clip)
    return clip
  }

  #close(frames: ClipFrames): void {
    frames.close()
    this.#closed = frames
  }
}
