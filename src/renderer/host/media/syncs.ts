import type { SyncResult } from "../../../runtime/timing/media-lookup"
import { bridge } from "../bridge"
import type { Sources } from "./sources"

/** Where recordings lie in one another: each pair is measured once, and anew when a file of it was replaced. */
export class Syncs {
  readonly #results = new Map<string, SyncResult | null>()
  readonly #measuring = new Set<Promise<void>>()

  constructor(
    private readonly projectId: () => string,
    private readonly sources: Sources,
    private readonly onChange: () => void,
  ) {}

  /** Null while it is being measured. */
  get(reference: string, clip: string): SyncResult | null {
    const files = [reference, clip].map((src) => this.sources.file(src)?.url)
    if (files.includes(undefined)) return null
    const key = files.join("\n")
    const known = this.#results.get(key)
    if (known !== undefined) return known
    this.#results.set(key, null)
    const measuring = bridge
      .invoke("media:sync", this.projectId(), reference, clip)
      .catch((error: Error) => ({ error: error.message }))
      .then((result) => {
        this.#results.set(key, result)
        this.#measuring.delete(measuring)
        this.onChange()
      })
    this.#measuring.add(measuring)
    return null
  }

  /**
   * What the last build of the project has measured holds for as long as the files do. Tells whether some of it was not
   * known here.
   */
  follow(last: Syncs): boolean {
    const isNews = (pair: string, result: SyncResult | null) =>
      result && !("error" in result) && !this.#results.get(pair)
    const news = Array.from(last.#results).filter(([pair, result]) => isNews(pair, result))
    for (const [pair, result] of news) this.#results.set(pair, result)
    return news.length > 0
  }

  async settled(): Promise<void> {
    while (this.#measuring.size > 0) await Promise.all(this.#measuring)
  }
}
