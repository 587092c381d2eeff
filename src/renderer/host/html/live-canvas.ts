// Lays markup out as real document content inside a canvas, where the page's own engine paints it.

import { PageMotion } from "./page-motion"

declare global {
  interface HTMLCanvasElement {
    /** The canvas lays out the elements in it, and shows them only where they are drawn. */
    layoutSubtree: boolean
    /** Has a "paint" event follow the next frame, in which the elements can be drawn as they are then. */
    requestPaint(): void
  }
  interface CanvasRenderingContext2D {
    drawElementImage(element: Element, x: number, y: number): unknown
  }
}

export const canDrawElements = () => "drawElementImage" in CanvasRenderingContext2D.prototype

/** Below everything, but on the screen: elsewhere the browser keeps no record of what it painted. */
const CANVAS_STYLE = "all: initial; position: fixed; left: 0; top: 0; z-index: -2147483647; pointer-events: none"

/** No style of the markup reaches beyond this box, not even one for its own host element. */
const BOX_STYLE =
  "all: initial; display: block; width: 100%; height: 100%; overflow: hidden; contain: strict; font-family: Inter, sans-serif"

/**
 * The browser paints an element in memory of its own. Of this much it has some at hand; for a whole picture it would ask the
 * system for more each time, which takes longer than all the painting.
 */
const STRIP_PIXELS = 230_400

export class LiveCanvas {
  readonly #canvas = document.createElement("canvas")
  readonly #box = document.createElement("div")
  readonly #page: ShadowRoot
  readonly #removed: Promise<void>
  #size = { width: 0, height: 0 }
  /** What was handed out last stands at the end. */
  readonly #frames = [0, 1].map(() => new OffscreenCanvas(1, 1).getContext("2d", { willReadFrequently: true })!)
  #motion = new PageMotion()
  #remove = () => {}

  constructor() {
    this.#removed = new Promise((resolve) => {
      this.#remove = resolve
    })
    this.#canvas.layoutSubtree = true
    // Nobody can click, focus or find what is in there.
    this.#canvas.inert = true
    this.#canvas.setAttribute("aria-hidden", "true")
    this.#box.style.cssText = BOX_STYLE
    const host = document.createElement("div")
    host.style.cssText = "display: block; width: 100%; height: 100%"
    this.#page = host.attachShadow({ mode: "open" })
    this.#box.append(host)
    this.#canvas.append(this.#box)
    document.body.append(this.#canvas)
  }

  /** Whether the page looks different at another time. */
  get isMoving(): boolean {
    return !this.#motion.isStill
  }

  /** Lays out other content, in a page of that size. */
  show(content: DocumentFragment, width: number, height: number): void {
    this.#size = { width, height }
    this.#canvas.style.cssText = `${CANVAS_STYLE}; width: ${width}px; height: ${height}px`
    this.#page.replaceChildren(document.importNode(content, true))
    this.#motion = new PageMotion(this.#page)
  }

  /** The page as it is `time` seconds after its start, that much larger; nothing once the canvas has been removed. */
  async paint(time: number, scale: number): Promise<OffscreenCanvas | undefined> {
    const width = Math.round(this.#size.width * scale)
    const height = Math.round(this.#size.height * scale)
    if (this.#canvas.width !== width) this.#canvas.width = width
    if (this.#canvas.height !== height) this.#canvas.height = height
    await Promise.race([this.#ready(time), this.#removed])
    if (!this.#canvas.isConnected) return undefined
    const ctx = this.#canvas.getContext("2d", { willReadFrequently: true })!
    drawStrips(ctx, this.#box)
    // The frame is handed out, so it must not change with the canvas. It is there until the one after the next is painted: a
    // new canvas for each would take longer than all the rest.
    const frame = this.#frames.shift()!
    this.#frames.push(frame)
    if (frame.canvas.width !== width) frame.canvas.width = width
    if (frame.canvas.height !== height) frame.canvas.height = height
    frame.globalCompositeOperation = "copy"
    frame.drawImage(this.#canvas, 0, 0)
    ctx.clearRect(0, 0, width, height)
    return frame.canvas
  }

  remove(): void {
    this.#canvas.remove()
    this.#remove()
  }

  async #ready(time: number): Promise<void> {
    // Fonts load once a layout needs them.
    this.#box.getBoundingClientRect()
    const pictures = [...this.#page.querySelectorAll("img")].map((picture) => picture.decode().catch(() => {}))
    await Promise.all([...pictures, this.#motion.seek(time), document.fonts.ready])
    await new Promise((painted) => {
      this.#canvas.addEventListener("paint", painted, { once: true })
      this.#canvas.requestPaint()
    })
  }
}

/** Draws the element on as many pixels as the canvas has for it. */
function drawStrips(ctx: CanvasRenderingContext2D, element: Element): void {
  const { width, height } = ctx.canvas
  const rows = Math.max(1, Math.floor(STRIP_PIXELS / width))
  for (let y = 0; y < height; y += rows) {
    ctx.save()
    ctx.beginPath()
    ctx.rect(0, y, width, rows)
    ctx.clip()
    ctx.drawElementImage(element, 0, 0)
    ctx.restore()
  }
}
