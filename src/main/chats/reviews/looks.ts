import type { ToolImage } from "../../calls/tool"

/** A call with which a reviewer looks at the work. */
export interface ReviewLook {
  tool: string
  phase: "start" | "done"
  /** What it was shown. */
  images?: readonly ToolImage[]
}

/** Tells whoever waits for a review what the reviewer is looking at. The endpoint sees that, whichever program reviews. */
export class ReviewLooks {
  readonly #watchers = new Map<string, (look: ReviewLook) => void>()

  /** Gives the operation that ends it. */
  watch(run: string, hear: (look: ReviewLook) => void): () => void {
    this.#watchers.set(run, hear)
    return () => void this.#watchers.delete(run)
  }

  report(run: string, look: ReviewLook): void {
    this.#watchers.get(run)?.(look)
  }
}
