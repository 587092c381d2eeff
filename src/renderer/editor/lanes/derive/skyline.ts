interface Stretch {
  start: number
  end: number
}

/** What lies on top at every moment, where each thing covers what was there before. */
export class Skyline<T> {
  /** Where each piece begins; it lasts until the next one. */
  readonly #from: number[] = [-Infinity]
  readonly #top: (T | undefined)[] = [undefined]

  /** Whether nothing lies there yet. */
  isBare({ start, end }: Stretch): boolean {
    const at = this.#at(start)
    return this.#top[at] === undefined && !(this.#from[at + 1]! < end)
  }

  /** Shows everything that is on top during the stretch, from its start to its end. */
  visit({ start, end }: Stretch, see: (top: T) => void): void {
    for (let i = this.#at(start); i < this.#from.length && this.#from[i]! < end; i++) {
      const top = this.#top[i]
      if (top !== undefined) see(top)
    }
  }

  cover({ start, end }: Stretch, top: T): void {
    if (!(start < end)) return
    const first = this.#at(start)
    let last = first
    while (this.#from[last + 1]! < end) last++
    const at = this.#from[first]! < start ? first + 1 : first
    const covered = last + 1 - at
    if (this.#from[last + 1] === end) {
      this.#from.splice(at, covered, start)
      this.#top.splice(at, covered, top)
    } else {
      const after = this.#top[last]
      this.#from.splice(at, covered, start, end)
      this.#top.splice(at, covered, top, after)
    }
  }

  /** The piece that the time falls in. */
  #at(time: number): number {
    let low = 0
    let high = this.#from.length - 1
    // Most clips come in the order of time.
    if (this.#from[high]! <= time) return high
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if (this.#from[middle]! <= time) low = middle
      else high = middle - 1
    }
    return low
  }
}
