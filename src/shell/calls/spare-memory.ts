// Memory of large arrays that have served. To touch fresh memory for the first time can take longer than all else that
// is done with it, and frames of an export come by the hundred.

export class SpareMemory {
  /** Weak, so that nothing is held when no more such arrays come. */
  #spare: WeakRef<ArrayBufferLike>[] = []

  give({ buffer }: Uint8Array): void {
    this.#spare = [...this.#spare.filter((spare) => spare.deref()), new WeakRef(buffer)]
  }

  take(size: number): Uint8Array {
    for (const spare of this.#spare) {
      const buffer = spare.deref()
      if (buffer?.byteLength !== size) continue
      this.#spare.splice(this.#spare.indexOf(spare), 1)
      return new Uint8Array(buffer)
    }
    return new Uint8Array(size)
  }
}
