interface Stretch {
  start: number
  end: number
}

/** What lies on top at every moment, where each thing covers what was there before. */
export class Skyline<T> {
  /** Where each piece begins; it lasts until the next one. */
  readonly #from: number[] = [-Infinity]
  readonly #top: (T | undefined)[] = [undefined]

  /** What is on top during the stretch, from its start to its end. Bare ground is left out. */
  within({ start, end }: Stretch): T[] {
    const found: T[] = []
    for (let i = this.#at(start); i < this.#from.length && this.#from[i]! < end; i++) {
      const top = this.#top[i]
      if (top !== undefined) found.push(top)
    }
    return found
  }

  cover({ start, end }: Stretch, top: T): void {
    if (!(start < end)) return
    const first = this.#at(start)
    let last = first
    while (last + 1 < this.#from.length && this.#from[last + 1]! < end) last++
    const from = [start]
    const tops = [top]
    const after = this.#top[last]
    if (this.#from[last + 1] !== end) {
      from.push(end)
      tops.push(after as T)
    }
    const keep = this.#from[first]! < start ? first + 1 : first
    this.#from.splice(keep, last - keep + 1, ...from)
    this.#top.splice(keep, last - keep + 1, ...tops)
  }

  /** The piece that the time falls in. */
  #at(time: number): number {
    let low = 0
    let high = this.#from.length - 1
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if (this.#from[middle]! <= time) low = middle
      else high = middle - 1
    }
    return low
  }
}
