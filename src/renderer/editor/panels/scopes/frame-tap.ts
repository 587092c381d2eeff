import type { Rect } from "../../../../runtime/draw/box"
import { countedSize } from "./counting"
import type { CountAnswer, CountRequest, ScopeTraces } from "./traces"

/** A drawn picture, with the scene's frame in it. */
export interface OfferedPicture {
  canvas: HTMLCanvasElement
  /** In pixels of the canvas. */
  frame: Rect
  isPlaying: boolean
}

/** While the film plays, frames are taken no sooner after each other. */
const LEAST_GAP_MS = 80
/** A thread that is silent for longer is given up. */
const LONGEST_COUNT_MS = 4000

/**
 * Has the pictures counted that it is offered: one at a time, and then the newest. What comes too fast is left out, so
 * the scopes never hold up playback.
 */
export class FrameTap {
  readonly #show: (traces: ScopeTraces | undefined) => void
  #worker: Worker | undefined
  #isCounting = false
  #waiting: OfferedPicture | undefined
  #pause: ReturnType<typeof setTimeout> | undefined
  #watchdog: ReturnType<typeof setTimeout> | undefined
  #takenAt = -Infinity
  #lastId = 0
  /** The one frame whose traces are still wanted. */
  #wanted: number | undefined
  #isClosed = false

  constructor(show: (traces: ScopeTraces | undefined) => void) {
    this.#show = show
  }

  /** Without a picture there is nothing to show. */
  offer(picture: OfferedPicture | undefined): void {
    this.#waiting = picture
    if (picture) this.#take()
    else this.#clear()
  }

  close(): void {
    this.#isClosed = true
    this.#waiting = undefined
    clearTimeout(this.#pause)
    this.#stopWorker()
    this.#clear()
  }

  #clear(): void {
    this.#wanted = undefined
    this.#show(undefined)
  }

  #take(): void {
    const picture = this.#waiting
    if (!picture || this.#isCounting || this.#pause !== undefined) return
    const wait = picture.isPlaying ? this.#takenAt + LEAST_GAP_MS - performance.now() : 0
    if (wait > 0) {
      this.#pause = setTimeout(() => {
        this.#pause = undefined
        this.#take()
      }, wait)
      return
    }
    this.#waiting = undefined
    const { x, y, width, height } = wholePixels(picture)
    if (width < 2 || height < 2) {
      this.#clear()
      return
    }
    this.#isCounting = true
    this.#takenAt = performance.now()
    this.#wanted = ++this.#lastId
    void this.#count(this.#lastId, picture.canvas, { x, y, width, height })
  }

  async #count(id: number, canvas: HTMLCanvasElement, { x, y, width, height }: Rect): Promise<void> {
    const size = countedSize(width, height)
    const options = { resizeWidth: size.width, resizeHeight: size.height, resizeQuality: "medium" } as const
    const frame = await createImageBitmap(canvas, x, y, width, height, options).catch(() => undefined)
    if (this.#isClosed || !frame) {
      frame?.close()
      this.#isCounting = false
      this.#take()
      return
    }
    this.#worker ??= this.#startWorker()
    this.#watchdog = setTimeout(() => {
      this.#stopWorker()
      this.#take()
    }, LONGEST_COUNT_MS)
    const request: CountRequest = { id, frame }
    this.#worker.postMessage(request, [frame])
  }

  #startWorker(): Worker {
    const worker = new Worker("scopes-worker.js")
    worker.onerror = () => this.#stopWorker()
    worker.onmessage = ({ data: { id, traces } }: MessageEvent<CountAnswer>) => {
      clearTimeout(this.#watchdog)
      this.#isCounting = false
      if (traces && id === this.#wanted) this.#show(traces)
      this.#take()
    }
    return worker
  }

  #stopWorker(): void {
    clearTimeout(this.#watchdog)
    this.#worker?.terminate()
    this.#worker = undefined
    this.#isCounting = false
  }
}

/** What of the frame lies on the canvas. */
function wholePixels({ canvas, frame }: OfferedPicture): Rect {
  const [x, y] = [Math.max(0, Math.floor(frame.x)), Math.max(0, Math.floor(frame.y))]
  return {
    x,
    y,
    width: Math.min(canvas.width, Math.ceil(frame.x + frame.width)) - x,
    height: Math.min(canvas.height, Math.ceil(frame.y + frame.height)) - y,
  }
}
