// What `<mask>` elements cover: mask files, as outlines, and folders of numbered pictures.

import type { MaskOutline } from "../../../runtime/draw/media-provider"
import { MaskFile } from "../../../shared/mask/mask-file"
import { DEFAULT_SMOOTHING, maskOutline } from "../../../shared/mask/outline"
import type { SourceFile, Sources } from "./sources"

/** What else a `<mask>` can name are pictures. */
export const isMaskFile = ({ info }: SourceFile) => info.type !== "image" && info.type !== "sequence"

interface Opened {
  mask?: MaskFile
  reading: Promise<void>
}

/** The mask files that are open. They are small: a minute takes about a megabyte. */
export class Masks {
  readonly #files = new Map<string, Opened>()
  /** The outline that each mask was last drawn with. */
  readonly #outlines = new Map<number, { key: string; outline: MaskOutline }>()

  constructor(
    private readonly sources: Sources,
    private readonly onLoad: () => void,
  ) {}

  async read(file: SourceFile): Promise<void> {
    await this.#open(file).reading
  }

  /** The outline at a second of the mask's own timeline; null while the file isn't open. */
  outline(uid: number, file: SourceFile, time: number, smoothing: unknown): MaskOutline | null {
    const { mask } = this.#open(file)
    if (!mask) return null
    const frame = mask.frameAt(time)
    const strength = typeof smoothing === "number" ? smoothing : DEFAULT_SMOOTHING
    const key = `${file.url} ${frame} ${strength}`
    const known = this.#outlines.get(uid)
    if (known?.key === key) return known.outline
    const outline = outlineOf(mask, frame, strength)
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

  #open(file: SourceFile): Opened {
    const known = this.#files.get(file.url)
    if (known) return known
    const opened: Opened = {
      reading: readMask(file.url)
        .then(
          (mask) => {
            opened.mask = mask
          },
          (error: Error) => this.sources.report(file, error.message),
        )
        .finally(this.onLoad),
    }
    this.#files.set(file.url, opened)
    return opened
  }
}

async function readMask(url: string): Promise<MaskFile> {
  const answer = await fetch(url)
  if (!answer.ok) throw new Error("The mask file could not be read.")
  return MaskFile.read(new Uint8Array(await answer.arrayBuffer()))
}

/** The cells stretched to the footage's proportions. Where the object wasn't found the mask covers nothing. */
function outlineOf(mask: MaskFile, frame: number, smoothing: number): MaskOutline {
  const { gridWidth, gridHeight, width, height } = mask.header
  const field = new Int8Array(gridWidth * gridHeight)
  const cells = new Path2D()
  if (mask.frameCount > 0 && mask.field(frame, field)) maskOutline(field, gridWidth, gridHeight, cells, smoothing)
  const path = new Path2D()
  path.addPath(cells, new DOMMatrix().scale(width / gridWidth, height / gridHeight))
  return { path, width, height }
}
