// Films are read in the order in which somebody looks at them. This is the one place that decides it.

import { within } from "../../../../shared/within"

/** Somebody's look at what is read. */
export interface Sight {
  /** What shows it: whoever asks again tells anew where it is. */
  by: object
  /** Whether it is seen now, after a small step, or nowhere any more. */
  where(): "seen" | "near" | "gone"
}

interface Wish {
  sights: Map<object, Sight>
  read(): Promise<void>
}

/** What takes longer waits for a slow disk or a long recording, and holds up nothing else. */
const PATIENCE_MS = 2000

export class ReadingOrder {
  readonly #wishes = new Map<string, Wish>()
  #reading = 0

  constructor(private readonly atOnce: number) {}

  /** What nobody sees any more when its turn comes isn't read. */
  ask(name: string, sight: Sight, read: () => Promise<void>): void {
    // What is drawn together is all known before the first of it is read.
    if (this.#wishes.size === 0) queueMicrotask(() => this.#readOn())
    const wish = this.#wishes.get(name) ?? { sights: new Map(), read }
    this.#wishes.set(name, wish)
    wish.sights.set(sight.by, sight)
  }

  #readOn(): void {
    while (this.#reading < this.atOnce) {
      const wish = this.#next()
      if (!wish) return
      this.#reading++
      void within(PATIENCE_MS, wish.read()).then(() => {
        this.#reading--
        this.#readOn()
      })
    }
  }

  #next(): Wish | undefined {
    let next: string | undefined
    for (const [name, { sights }] of this.#wishes) {
      const places = [...sights.values()].map((sight) => sight.where())
      if (places.includes("seen")) {
        next = name
        break
      }
      if (places.includes("near")) next ??= name
      else this.#wishes.delete(name)
    }
    if (next === undefined) return undefined
    const wish = this.#wishes.get(next)
    this.#wishes.delete(next)
    return wish
  }
}
