// Stills, and the numbered pictures of image sequences. They are image elements: of nothing else does the browser keep
// the smaller copies that make a picture shrink well and fast.

import { shownFrame } from "../../../shared/frame-rate"
import { isEndlessDrawing } from "../../../shared/media/endless-drawing"
import { mediaUrl } from "../media-url"
import { SPARE_PICTURE_BYTES } from "./kept-at-hand"
import type { SourceFile } from "./sources"

interface LoadedPicture {
  element: HTMLImageElement
  loaded: Promise<void>
  state: "loading" | "ready" | "broken"
}

export class Pictures {
  /** By address, those that were used last at the end. */
  readonly #pictures = new Map<string, LoadedPicture>()
  /** What each node shows; it goes on showing it until the next one has loaded. */
  readonly #shown = new Map<number, HTMLImageElement>()
  /** The addresses that each node asked for last: on its way to the screen, a picture is never spare. */
  readonly #wanted = new Map<number, readonly string[]>()

  constructor(private readonly onLoad: () => void) {}

  /** The picture to draw for a node; null until its first one has loaded. */
  show(uid: number, file: SourceFile, time?: number, frameRate?: unknown): HTMLImageElement | null {
    const { element, state } = this.#ask(uid, addressesAt(file, time, frameRate))
    if (state === "ready") this.#shown.set(uid, element)
    if (state === "broken") this.#shown.delete(uid)
    return this.#shown.get(uid) ?? null
  }

  /** Waits until the node can show that picture, or never will. */
  async prepare(uid: number, file: SourceFile, time?: number, frameRate?: unknown): Promise<void> {
    await this.#ask(uid, addressesAt(file, time, frameRate)).loaded
    this.show(uid, file, time, frameRate)
  }

  isBroken(file: SourceFile): boolean {
    return this.#pictures.get(addressesAt(file)[0]!)?.state === "broken"
  }

  /** Forgets what nodes show that are gone. */
  prune(isGone: (uid: number) => boolean): void {
    for (const nodes of [this.#shown, this.#wanted]) for (const uid of nodes.keys()) if (isGone(uid)) nodes.delete(uid)
    this.#trim()
  }

  close(): void {
    this.#pictures.clear()
    this.#shown.clear()
    this.#wanted.clear()
  }

  /** Gives the first of these pictures, and has the others load. */
  #ask(uid: number, addresses: readonly string[]): LoadedPicture {
    this.#wanted.set(uid, addresses)
    const [now] = addresses.map((address) => this.#picture(address))
    return now!
  }

  #picture(url: string): LoadedPicture {
    const picture = this.#pictures.get(url) ?? this.#load(url)
    this.#pictures.delete(url)
    this.#pictures.set(url, picture)
    return picture
  }

  #load(url: string): LoadedPicture {
    const element = new Image()
    // Without it a picture from the web could be drawn, but no frame with it could be read.
    element.crossOrigin = "anonymous"
    const loading = load(element, url)
    const end = (state: LoadedPicture["state"]) => () => {
      picture.state = state
      this.#trim()
      this.onLoad()
    }
    const picture: LoadedPicture = {
      element,
      state: "loading",
      loaded: loading.then(end("ready"), end("broken")),
    }
    return picture
  }

  #trim(): void {
    const shown = new Set(this.#shown.values())
    const wanted = new Set([...this.#wanted.values()].flat())
    const spare = Array.from(this.#pictures).filter(
      ([url, { element, state }]) => state === "ready" && !shown.has(element) && !wanted.has(url),
    )
    let bytes = spare.reduce((sum, [, { element }]) => sum + bytesOf(element), 0)
    for (const [url, { element }] of spare) {
      if (bytes <= SPARE_PICTURE_BYTES) return
      bytes -= bytesOf(element)
      this.#pictures.delete(url)
    }
  }
}

async function load(element: HTMLImageElement, url: string): Promise<void> {
  element.src = /\.svg(\?|$)/i.test(url) ? await withSize(url) : url
  await element.decode()
}

/**
 * A drawing that names no size is as large as each canvas that it is drawn on, and would be cut and fitted by another
 * one. It gets that of its view box.
 */
async function withSize(url: string): Promise<string> {
  const text = await (await fetch(url)).text()
  if (isEndlessDrawing(text)) throw new Error("It shows more than can be drawn.")
  const drawing = new DOMParser().parseFromString(text, "image/svg+xml").documentElement
  const isSized = ["width", "height"].every((side) => !(drawing.getAttribute(side) ?? "%").endsWith("%"))
  const [, , width, height] =
    drawing
      .getAttribute("viewBox")
      ?.trim()
      .split(/[\s,]+/) ?? []
  if (isSized || !width || !height) return url
  drawing.setAttribute("width", width)
  drawing.setAttribute("height", height)
  return `data:image/svg+xml,${encodeURIComponent(new XMLSerializer().serializeToString(drawing))}`
}

const bytesOf = ({ naturalWidth, naturalHeight }: HTMLImageElement) => naturalWidth * naturalHeight * 4

/** So many pictures of a sequence are loaded before their time. */
const AHEAD = 4

/** Where the picture on screen at a time loads from, and the next ones of an image sequence. */
function addressesAt({ url, stamp, info: { frameFiles } }: SourceFile, time = 0, frameRate?: unknown): string[] {
  if (!frameFiles) return [url]
  const rate = typeof frameRate === "number" && frameRate > 0 ? frameRate : 30
  const now = Math.min(shownFrame(time, rate), frameFiles.length - 1)
  return frameFiles.slice(now, now + 1 + AHEAD).map((path) => mediaUrl(path, stamp))
}
