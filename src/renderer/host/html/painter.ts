import { canDrawElements, LiveCanvas } from "./live-canvas"
import { blobUrl, dataUrl } from "./media-files"
import { withAddresses } from "./safe-markup"
import type { Sheet } from "./sheet"
import { svgSnapshot } from "./svg-snapshot"

let hasLiveFailed = false

/** Paints the pages of one element. */
export class Painter {
  #live: LiveCanvas | undefined
  /** The page that is laid out there. */
  #shown: string | undefined
  #isClosed = false

  /** Whether the page that was last painted looks different at another time. */
  get isMoving(): boolean {
    return Boolean(this.#live?.isMoving)
  }

  async paint(sheet: Sheet): Promise<CanvasImageSource | undefined> {
    if (canDrawElements() && !hasLiveFailed) {
      try {
        return await this.#paintLive(sheet)
      } catch (error) {
        console.warn("[html] drawElementImage failed; using the SVG snapshot", error)
        hasLiveFailed = true
        this.#live?.remove()
        this.#live = undefined
      }
    }
    const content = withAddresses(sheet.markup, await addressesOf(sheet, dataUrl))
    return svgSnapshot(content, sheet)
  }

  close(): void {
    this.#isClosed = true
    this.#live?.remove()
  }

  async #paintLive(sheet: Sheet): Promise<OffscreenCanvas | undefined> {
    if (sheet.key !== this.#shown) {
      const content = withAddresses(sheet.markup, await addressesOf(sheet, blobUrl))
      if (this.#isClosed) return undefined
      this.#live ??= new LiveCanvas()
      this.#live.show(content, sheet.width, sheet.height)
      this.#shown = sheet.key
    }
    return this.#live?.paint(sheet.time, sheet.scale)
  }
}

/** The address that each source loads from in the markup; those that can't be read have none. */
async function addressesOf({ urls }: Sheet, load: (url: string) => Promise<string | undefined>) {
  const found = await Promise.all([...urls].map(async ([source, url]) => [source, await load(url)] as const))
  return new Map(found.filter((entry): entry is [string, string] => entry[1] !== undefined))
}
