/** Where a clip's frames land: a canvas in memory, which costs a tenth of what the browser takes to draw a frame itself. */
export class Raster {
  /** The last one is drawn from; the others are on the way there. */
  readonly #canvases: OffscreenCanvasRenderingContext2D[] = []
  #pixels = new Uint8ClampedArray()
  picture: OffscreenCanvas | undefined

  /** Memory for a frame of that size; it is used again for each. */
  pixels(width: number, height: number): Uint8ClampedArray<ArrayBuffer> {
    const bytes = width * height * 4
    if (this.#pixels.length !== bytes) this.#pixels = new Uint8ClampedArray(bytes)
    return this.#pixels
  }

  /** Shows a frame, turned clockwise by quarters and halved that often. */
  show(pixels: Uint8ClampedArray<ArrayBuffer>, width: number, height: number, turns = 0, halvings = 0): void {
    let step = 0
    const next = (width: number, height: number) => this.#canvas(step++, width, height)
    let shown = next(width, height)
    shown.putImageData(new ImageData(pixels, width, height), 0, 0)
    if (turns > 0) {
      const turned = turns === 2 ? next(width, height) : next(height, width)
      turned.setTransform(new DOMMatrix().translate(turned.canvas.width / 2, turned.canvas.height / 2).rotate(90 * turns))
      turned.drawImage(shown.canvas, -width / 2, -height / 2)
      shown = turned
    }
    for (let i = 0; i < halvings; i++) {
      const half = next(halved(shown.canvas.width), halved(shown.canvas.height))
      half.drawImage(shown.canvas, 0, 0, half.canvas.width, half.canvas.height)
      shown = half
    }
    this.picture = shown.canvas
  }

  #canvas(step: number, width: number, height: number): OffscreenCanvasRenderingContext2D {
    const known = this.#canvases[step]
    if (known?.canvas.width === width && known.canvas.height === height) {
      known.resetTransform()
      known.globalCompositeOperation = "copy"
      return known
    }
    const made = new OffscreenCanvas(width, height).getContext("2d", { willReadFrequently: true })!
    made.globalCompositeOperation = "copy"
    this.#canvases[step] = made
    return made
  }
}

export const halved = (side: number) => Math.max(1, Math.ceil(side / 2))
