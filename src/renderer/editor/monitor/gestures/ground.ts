// A group turns and grows about the middle of all that it holds, so it shifts when one of them is dragged further out.
// What is dragged has to stay under the pointer all the same.

import type { Matrix } from "../../../../runtime/draw/box"
import type { Point } from "../../../../runtime/draw/matrix"
import type { SceneNode } from "../../../../runtime/scene/node"

const MOST_TRIES = 8

/** From the space that an element's place counts in to the monitor, as it is now. */
export type GroundOf = (node: SceneNode) => Matrix | undefined

export class Grounds {
  readonly #grounds = new Map<SceneNode | undefined, { node: SceneNode; start: Matrix; drift: Drift }>()

  constructor(
    nodes: readonly SceneNode[],
    private readonly groundOf: GroundOf,
  ) {
    for (const node of nodes) {
      const start = groundOf(node)
      if (start && !this.#grounds.has(node.parent)) this.#grounds.set(node.parent, { node, start, drift: new Drift() })
    }
  }

  /** As it was at the press. */
  startOf = ({ parent }: SceneNode): Matrix | undefined => this.#grounds.get(parent)?.start

  /**
   * Shows a change, again and again until it has reckoned with how far the ground of each element shifts by it. Only the
   * last time its numbers have to be whole.
   */
  settle(show: (driftOf: (node: SceneNode) => Point, isLast: boolean) => void): void {
    const grounds = [...this.#grounds.values()]
    const driftOf = ({ parent }: SceneNode) => this.#grounds.get(parent)?.drift.guess ?? STAYING
    const isOff = () => {
      const misses = grounds.map(({ node, start, drift }) => {
        const now = this.groundOf(node) ?? start
        return drift.learn({ x: now[4] - start[4], y: now[5] - start[5] })
      })
      return misses.includes(true)
    }
    for (const { drift } of grounds) drift.start()
    show(driftOf, false)
    for (let tries = 1; isOff(); tries++) {
      if (tries === MOST_TRIES) {
        // Turned upside down, a group can shift just as far as what is dragged in it: nothing brings that to the pointer.
        for (const { drift } of grounds) drift.giveUp()
        break
      }
      show(driftOf, false)
    }
    show(driftOf, true)
  }
}

const STAYING: Point = { x: 0, y: 0 }
const NEAR_PX = 0.1

/** Finds the shift that comes out as it was reckoned with, by what each guess led to. */
export class Drift {
  guess = STAYING
  #best = { guess: this.guess, miss: Infinity }
  #last: { guess: Point; miss: Point } | undefined
  /** From a miss to the step that mends it. */
  #mend = [1, 0, 0, 1] as const as readonly [number, number, number, number]

  start(): void {
    this.#last = undefined
    this.#best = { guess: STAYING, miss: Infinity }
  }

  /** Takes what the guess has led to; whether another one is needed. */
  learn(found: Point): boolean {
    const { guess } = this
    const miss = { x: found.x - guess.x, y: found.y - guess.y }
    const distance = Math.hypot(miss.x, miss.y)
    if (distance < this.#best.miss) this.#best = { guess, miss: distance }
    if (distance <= NEAR_PX) return false
    if (this.#last) this.#compare(this.#last, { guess, miss })
    this.#last = { guess, miss }
    const [a, b, c, d] = this.#mend
    this.guess = { x: guess.x + a * miss.x + b * miss.y, y: guess.y + c * miss.x + d * miss.y }
    return true
  }

  giveUp(): void {
    this.guess = this.#best.guess
    this.#mend = [1, 0, 0, 1]
  }

  /** Two guesses and their misses tell how one follows from the other (Broyden's method). */
  #compare(last: { guess: Point; miss: Point }, now: { guess: Point; miss: Point }): void {
    const [a, b, c, d] = this.#mend
    const step = { x: now.guess.x - last.guess.x, y: now.guess.y - last.guess.y }
    const won = { x: last.miss.x - now.miss.x, y: last.miss.y - now.miss.y }
    const reckoned = { x: a * won.x + b * won.y, y: c * won.x + d * won.y }
    const along = { x: step.x * a + step.y * c, y: step.x * b + step.y * d }
    const weight = along.x * won.x + along.y * won.y
    if (Math.abs(weight) < 1e-9) return
    const [ex, ey] = [(step.x - reckoned.x) / weight, (step.y - reckoned.y) / weight]
    this.#mend = [a + ex * along.x, b + ex * along.y, c + ey * along.x, d + ey * along.y]
  }
}
