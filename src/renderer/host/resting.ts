const REST_MS = 30_000

/** What takes long to begin waits here for its next use, for half a minute and with no more than `most` of its kind. */
export class Resting<Item> {
  readonly #ends = new Map<Item, ReturnType<typeof setTimeout>>()

  constructor(
    private readonly most: number,
    private readonly end: (item: Item) => void,
  ) {}

  add(item: Item): void {
    this.#ends.set(
      item,
      setTimeout(() => this.#drop(item), REST_MS),
    )
    const [oldest] = this.#ends.keys()
    if (this.#ends.size > this.most) this.#drop(oldest!)
  }

  /** The last one that fits. */
  take(fits: (item: Item) => boolean): Item | undefined {
    const item = [...this.#ends.keys()].findLast(fits)
    if (item) this.#forget(item)
    return item
  }

  clear(): void {
    for (const item of this.#ends.keys()) this.#drop(item)
  }

  #drop(item: Item): void {
    this.#forget(item)
    this.end(item)
  }

  #forget(item: Item): void {
    clearTimeout(this.#ends.get(item))
    this.#ends.delete(item)
  }
}
