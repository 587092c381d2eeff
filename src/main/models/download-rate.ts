/** More at once was on the disk already, and tells nothing of the network. */
const RESUMED_BYTES = 8_000_000
const EVERY_MS = 200
const WINDOW_MS = 5000
const LEAST_MS = 1000

/** How fast a download is, by its last seconds. */
export class DownloadRate {
  #points: { ms: number; bytes: number }[] = []
  #last = 0

  /** Bytes a second after so many have arrived; nothing while it is too early to tell. */
  after(bytes: number, ms: number): number | undefined {
    if (bytes - this.#last > RESUMED_BYTES) this.#points = []
    this.#last = bytes
    const newest = this.#points.at(-1)
    if (!newest || ms - newest.ms >= EVERY_MS) this.#points.push({ ms, bytes })
    while (this.#points.length > 2 && ms - this.#points[0]!.ms > WINDOW_MS) this.#points.shift()
    const first = this.#points[0]!
    const seconds = (ms - first.ms) / 1000
    return seconds * 1000 >= LEAST_MS ? (bytes - first.bytes) / seconds : undefined
  }
}
