// What `<mask>` elements cover: mask files, as outlines, and folders of numbered pictures.

import type { MaskOutline } from "../../../runtime/draw/media-provider"
import { MaskFile } from "../../../shared/mask/mask-file"
import { DEFAULT_SMOOTHING, maskOutline } from "../../../shared/mask/outline"
import type { SourceFile } from "./sources"

/** What else a `<mask>` can name are pictures. */
export const isMaskFile = ({ info }: SourceFile) => info.type !== "image" && info.type !== "sequence"

/** Opened mask files by address. They are small: a minute takes about a megabyte. */
export class Masks {
  readonly #files = new Map<string, { file?: MaskFile; read: Promise<string | undefined> }>()
  /** The outline that each mask was last drawn with. */
  readonly #outlines = new Map<number, { key: string; outline: MaskOutline }>()

  constructor(private readonly onLoad: () => void) {}

  /** Opens the file; gives a sentence when it is no mask. */
  read(url: string): Promise<string | undefined> {
    const known = this.#files.get(url)
    if (known) return known.read
    const opened: { file?: MaskFile; read: Promise<string | undefined> } = {
      read: fetchBytes(url)
        .then((bytes) => {
          opened.file = MaskFile.read(bytes)
        })
        .then(
          () => undefined,
          (error: Error) => error.message,
        )
        .finally(this.onLoad),
    }
    this.#files.set(url, opened)
    return opened.read
  }

  /** The outline at a second of the mask's own timeline; null while the file isn't open. */
  outline(uid: number, url: string, time: number, smoothing: unknown): MaskOutline | null {
    const file = this.#files.get(url)?.file
    if (!file) {
      void this.read(url)
      return null
    }
    const frame = file.frameAt(time)
    const strength = typeof smoothing === "number" ? smoothing : DEFAULT_SMOOTHING
    const key = `${url} ${frame} ${strength}`
    const known = this.#outlines.get(uid)
    if (known?.key === key) return known.outline
    const outline = outlineOf(file, frame, strength)
    this.#outlines.set(uid, { key, outline })
    return outline
  }

  prune(isGone: (uid: number) => boolean): void {
    for (const uid of this.#outlines.keys()) if (isGone(uid)) this.#outlines.delete(uid)
  }

  close(): void {
    this.#files.clear()
    this.#outlines.clear()
  }
}

async function fetchBytes(url: string): Promise<Uint8Array> {
  const answer = await fetch(url)
  if (!answer.ok) throw new Error("The mask file could not be read.")
  return new Uint8Array(await answer.arrayBuffer())
}

/** The cells stretched to the footage's proportions. Where the object wasn't found the mask covers nothing. */
function outlineOf(file: MaskFile, frame: number, smoothing: number): MaskOutline {
  const { gridWidth, gridHeight, width, height } = file.header
  const field = new Int8Array(gridWidth * gridHeight)
  const cells = new Path2D()
  if (file.frameCount > 0 && file.field(frame, field)) maskOutline(field, gridWidth, gridHeight, cells, smoothing)
  const path = new Path2D()
  path.addPath(cells, new DOMMatrix().scale(width / gridWidth, height / gridHeight))
  return { path, width, height }
}
