// A monitor's canvas. A frame whose pictures are still to come would flash dark, so the last one stays until they are there.

import { type Canvas2D, newCanvas } from "../../runtime/draw/canvas"
import type { MediaProvider } from "../../runtime/draw/media-provider"
import type { SceneNode } from "../../runtime/scene/node"

/** Then whatever is there shows: somebody may wait for a film from the web. */
const WAIT_MS = 1000

/** What a provider answers with null until it has it. */
const LOADED: ReadonlySet<PropertyKey> = new Set(["info", "image", "frame", "lottie", "html", "shader"])

/** The provider itself, which says what each picture is of that is still to come or is there: its `src`, or its node. */
export function watchPictures(
  media: MediaProvider,
  onMissing: (what: unknown) => void,
  onThere?: (what: unknown) => void,
): MediaProvider {
  const isLost = (src: unknown, node: SceneNode) =>
    typeof src === "string" && Boolean(media.info(src, node)?.error || media.failed?.(src, node))
  return new Proxy(media, {
    get(media, name) {
      const member = Reflect.get(media, name)
      if (typeof member !== "function") return member
      return (...asked: [unknown, SceneNode]) => {
        const answer = member.apply(media, asked)
        if (!LOADED.has(name)) return answer
        if (answer == null) {
          if (!isLost(...asked)) onMissing(asked[0])
          // What is known of a file is no picture yet.
        } else if (name !== "info") onThere?.(asked[0])
        return answer
      }
    },
  })
}

export interface CanvasFrame {
  /** In device pixels. */
  width: number
  height: number
  /** Nothing where there is no project to show yet. */
  media: MediaProvider | undefined
  /** Playback waits for nothing. */
  isPlaying: boolean
}

export class SteadyCanvas {
  readonly #next = newCanvas(1, 1)
  /** When what is on show began to wait for the next frame. */
  #waitingSince: number | undefined
  #timer: ReturnType<typeof setTimeout> | undefined
  /** What was waited for in vain. It may never come, and holds up no other frame until it does. */
  readonly #givenUp = new Set<unknown>()

  /** `drawAgain` asks for another draw, also when no picture has come. */
  constructor(
    private readonly canvas: HTMLCanvasElement,
    private readonly drawAgain: () => void,
  ) {}

  /** Tells whether it waited for all pictures, and has them. */
  draw(
    { width, height, media, isPlaying }: CanvasFrame,
    paint: (ctx: Canvas2D, media: MediaProvider | undefined) => void,
  ): boolean {
    const isEmpty = this.canvas.width === 0
    if (isPlaying || isEmpty || !media) {
      this.#show(width, height, (ctx) => paint(ctx, media))
      return false
    }
    const [missing, there] = [new Set<unknown>(), new Set<unknown>()]
    const next = this.#next
    sizeTo(next.canvas, width, height)
    next.resetTransform()
    next.clearRect(0, 0, width, height)
    paint(
      next,
      watchPictures(
        media,
        (what) => missing.add(what),
        (what) => there.add(what),
      ),
    )
    for (const what of there) if (!missing.has(what)) this.#givenUp.delete(what)
    const isWaiting = [...missing].some((what) => !this.#givenUp.has(what))
    const now = performance.now()
    this.#waitingSince ??= now
    const restMs = this.#waitingSince + WAIT_MS - now
    if (isWaiting && restMs > 0) {
      clearTimeout(this.#timer)
      this.#timer = setTimeout(this.drawAgain, restMs)
      return false
    }
    for (const what of missing) this.#givenUp.add(what)
    this.#show(width, height, (ctx) => ctx.drawImage(next.canvas, 0, 0))
    return true
  }

  close(): void {
    clearTimeout(this.#timer)
  }

  #show(width: number, height: number, paint: (ctx: Canvas2D) => void): void {
    clearTimeout(this.#timer)
    this.#waitingSince = undefined
    sizeTo(this.canvas, width, height)
    const ctx = this.canvas.getContext("2d")!
    // Whoever painted last may have moved it.
    ctx.resetTransform()
    ctx.clearRect(0, 0, width, height)
    paint(ctx)
  }
}

/** Setting a size empties a canvas, even the size that it has. */
function sizeTo(canvas: HTMLCanvasElement, width: number, height: number): void {
  if (canvas.width !== width) canvas.width = width
  if (canvas.height !== height) canvas.height = height
}
