// Makes pictures of the HTML in a composition. Drawing never waits: it gets the last picture that was finished while a
// new one is painted.

import type { SceneNode } from "../../../runtime/scene/node"
import { serializeHtml } from "./markup"
import { forgetMediaFiles } from "./media-files"
import { Painter } from "./painter"
import { cleanMarkup, type SafeMarkup } from "./safe-markup"
import type { Sheet } from "./sheet"

/**
 * Where a `src` inside the markup loads from now: nothing while that is being found out, null when it can't be. Files
 * of the project load from the media scheme, so their addresses change when they are replaced.
 */
export type ResolveUrl = (src: string) => string | null | undefined

/** The longest side of a canvas that every browser has. */
const MOST_PIXELS = 8192

const layers = new Map<number, HtmlLayer>()

/**
 * The markup below an `html` element or an `htmlPaint`, `time` seconds after the element's start, with `scale` pixels for
 * each of the page's where it is drawn larger. Null until its first picture is finished; `onChange` tells of each new one.
 */
export function htmlImage(
  node: SceneNode,
  width: number,
  height: number,
  resolve: ResolveUrl,
  onChange: () => void,
  time = 0,
  scale = 1,
): CanvasImageSource | null {
  const size = {
    width: Math.max(1, Math.round(width)),
    height: Math.max(1, Math.round(height)),
    scale: Math.max(1, Math.min(scale, MOST_PIXELS / Math.max(width, height))),
  }
  return layerOf(node).ask({ text: serializeHtml(node), ...size, time, resolve, onChange })
}

/** The media that the markup shows, as the project names it. Nothing is painted before all of it has been found. */
export function htmlSources(node: SceneNode): readonly string[] {
  return layerOf(node).read(serializeHtml(node)).sources
}

/** The painting under way for that node, if any: once it has settled, `htmlImage` gives what was last asked for. */
export function htmlPending(node: SceneNode): Promise<void> | undefined {
  return layers.get(node.uid)?.painting
}

/** Forgets the pictures of those nodes. */
export function releaseHtml(uids: Iterable<number>): void {
  for (const uid of uids) {
    layers.get(uid)?.release()
    layers.delete(uid)
  }
  if (layers.size === 0) forgetMediaFiles()
}

function layerOf({ uid }: SceneNode): HtmlLayer {
  const layer = layers.get(uid) ?? new HtmlLayer()
  layers.set(uid, layer)
  return layer
}

interface Question {
  text: string
  width: number
  height: number
  scale: number
  time: number
  resolve: ResolveUrl
  onChange: () => void
}

class HtmlLayer {
  painting: Promise<void> | undefined
  readonly #painter = new Painter()
  #picture: CanvasImageSource | null = null
  #markup: { text: string; clean: SafeMarkup } | undefined
  /** What was last asked for. */
  #asked: Sheet | undefined
  #isPainted = true
  #isReleased = false

  ask({ onChange, ...question }: Question): CanvasImageSource | null {
    const sheet = this.#sheetFor(question)
    // Painted without a picture that is on its way, the page would flash.
    if (!sheet) return this.#picture
    const { key, scale, time } = this.#asked ?? {}
    if (sheet.key !== key || sheet.scale !== scale || (sheet.time !== time && this.#painter.isMoving)) {
      this.#asked = sheet
      this.#isPainted = false
      this.painting ??= this.#paint(onChange)
    }
    return this.#picture
  }

  read(text: string): SafeMarkup {
    if (this.#markup?.text !== text) this.#markup = { text, clean: cleanMarkup(text) }
    return this.#markup.clean
  }

  release(): void {
    this.#isReleased = true
    this.#painter.close()
  }

  /** Nothing while an address is still being found out. */
  #sheetFor({ text, width, height, scale, time, resolve }: Omit<Question, "onChange">): Sheet | undefined {
    const markup = this.read(text)
    const urls = new Map<string, string>()
    for (const source of markup.sources) {
      const url = resolve(source)
      if (url === undefined) return undefined
      if (url !== null) urls.set(source, url)
    }
    const page = { markup, urls, width, height, scale, time }
    return { ...page, key: `${width}x${height}:${[...urls.values()].join("\n")}:${text}` }
  }

  /** Paints the latest, again and again until nothing newer was asked for: a page that changes on every frame shows, too. */
  async #paint(onChange: () => void): Promise<void> {
    try {
      while (!this.#isPainted && !this.#isReleased) {
        this.#isPainted = true
        const picture = await this.#painter.paint(this.#asked!)
        if (this.#isReleased) return
        this.#picture = picture ?? null
        onChange()
      }
    } finally {
      this.painting = undefined
    }
  }
}
