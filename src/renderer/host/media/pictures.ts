// Stills, and the numbered pictures of image sequences. They are image elements: of nothing else does the browser keep
// the smaller copies that make a picture shrink well and fast.

import { FRAME_MARGIN } from "../../../shared/time"
import { mediaUrl } from "../media-url"
import type { SourceFile } from "./sources"

/** How much the pictures may take that no element shows right now. */
const SPARE_BYTES = 256 << 20

interface Picture {
  element: HTMLImageElement
  loaded: Promise<void>
  state: "loading" | "ready" | "broken"
}

export class Pictures {
  /** By address, those that were used last at the end. */
  readonly #pictures = new Map<string, Picture>()
  /** What each node shows; it goes on showing it until the next one has loaded. */
  readonly #shown = new Map<number, HTMLImageElement>()

  constructor(private readonly onLoad: () => void) {}

  /** The picture to draw for a node; null until its first one has loaded. */
  show(uid: number, url: string): HTMLImageElement | null {
    const { element, state } = this.#picture(url)
    if (state === "ready") this.#shown.set(uid, element)
    if (state === "broken") this.#shown.delete(uid)
    return this.#shown.get(uid) ?? null
  }

  /** Waits until the node can show that picture, or never will. */
  async prepare(uid: number, url: string): Promise<void> {
    await this.#picture(url).loaded
    this.show(uid, url)
  }

  isBroken(url: string): boolean {
    return this.#pictures.get(url)?.state === "broken"
  }

  /** Forgets what nodes show that are gone. */
  prune(isGone: (uid: number) => boolean): void {
    for (const uid of this.#shown.keys()) if (isGone(uid)) this.#shown.delete(uid)
    this.#trim()
  }

  close(): void {
    this.#pictures.clear()
    this.#shown.clear()
  }

  #picture(url: string): Picture {
    const picture = this.#pictures.get(url) ?? this.#load(url)
    this.#pictures.delete(url)
    this.#pictures.set(url, picture)
    return picture
  }

  #load(url: string): Picture {
    const element = new Image()
    // Without it a picture from the web could be drawn, but no frame with it could be read.
    element.crossOrigin = "anonymous"
    element.src = url
    const end = (state: Picture["state"]) => () => {
      picture.state = state
      this.#trim()
      this.onLoad()
    }
    const picture: Picture = {
      element,
      state: "loading",
      loaded: element.decode().then(end("ready"), end("broken")),
    }
    return picture
  }

  #trim(): void {
    const shown = new Set(this.#shown.values())
    const spare = Array.from(this.#pictures).filter(
      ([, { element, state }]) => state === "ready" && !shown.has(element),
    )
    let bytes = spare.reduce((sum, [, { element }]) => sum + bytesOf(element), 0)
    for (const [url, { element }] of spare) {
      if (bytes <= SPARE_BYTES) return
      bytes -= bytesOf(element)
      this.#pictures.delete(url)
    }
  }
}

const bytesOf = ({ naturalWidth, naturalHeight }: HTMLImageElement) => naturalWidth * naturalHeight * 4

/** Where the picture on screen at a time loads from; `frameRate` is that of an image sequence. */
export function pictureUrl({ url, stamp, info: { frameFiles } }: SourceFile, time = 0, frameRate?: unknown): string {
  if (!frameFiles) return url
  const rate = typeof frameRate === "number" && frameRate > 0 ? frameRate : 30
  const frame = Math.floor((time + FRAME_MARGIN) * rate)
  return mediaUrl(frameFiles[Math.max(0, Math.min(frame, frameFiles.length - 1))]!, stamp)
}
