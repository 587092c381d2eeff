/*
 * Keeps probe results by path in a Map that is read from one JSON file on first use and written
 * back in batches. An entry answers only for the key it was stored with, so a changed file misses.
 */
import { join } from "node:path"
import { isRecord } from "../../shared/is-record"
import type { ProbeResult } from "../../shared/media/probe"
import { readJson } from "../files/content/json"
import { ifUnreadable } from "../files/if-missing"
import { writeFileAtomic } from "../files/writing/write-file"

const LIMIT = 2000
const SAVE_AFTER_MS = 2000

interface Entry {
  /** The file's size and time when it was probed. */
  key: string
  result: ProbeResult
}

/** Probes kept from run to run: a project of hundreds of files has its timeline at once. */
export class ProbeStore {
  #entries: Promise<Map<string, Entry>> | undefined
  #timer: NodeJS.Timeout | undefined

  constructor(private readonly file: string) {}

  static in(profile: string): ProbeStore {
    return new ProbeStore(join(profile, "probe-cache.json"))
  }

  async get(path: string, key: string): Promise<ProbeResult | undefined> {
    const entry = (await this.#load()).get(path)
    return entry?.key === key ? entry.result : undefined
  }

  async set(path: string, key: string, result: ProbeResult): Promise<void> {
    // The first change starts the clock and later ones join it, so steady changes can't put off
    // saving. The timer doesn't keep the process alive; flush saves what is left.
    this.#timer ??= setTimeout(() => this.flush(), SAVE_AFTER_MS).unref()
    const entries = await this.#load()
    // The oldest stand first.
    entries.delete(path)
    entries.set(path, { key, result })
    // At 2001 entries one goes. Setting a path again moves it to the end.
    for (const oldest of entries.keys()) {
      if (entries.size <= LIMIT) break
      entries.delete(oldest)
    }
  }

  /** Writes what has not been written yet. */
  async flush(): Promise<void> {
    if (!this.#timer) return
    clearTimeout(this.#timer)
    // Cleared before any waiting, so that a change made during the write starts a new timer.
    this.#timer = undefined
    const entries = Object.fromEntries(await this.#load())
    await writeFileAtomic(this.file, JSON.stringify(entries)).catch(() => {})
  }

  #load(): Promise<Map<string, Entry>> {
    // The promise is kept, not the Map, so calls that come together share one reading.
    this.#entries ??= readJson<unknown>(this.file, {})
      .catch(ifUnreadable({}))
      .then(
        (kept) =>
          new Map(
            Object.entries(isRecord(kept) ? kept : {}).filter((entry): entry is [string, Entry] => isEntry(entry[1])),
          ),
      )
    return this.#entries
  }
}

function isEntry(value: unknown): value is Entry {
  return isRecord(value) && typeof value.key === "string" && isRecord(value.result)
}
