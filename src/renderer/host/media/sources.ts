// What the `src`s of a composition name: each file is asked for once, and read again when it is replaced.

import type { MediaInfo } from "../../../runtime/timing/media-lookup"
import { Failure } from "../../../shared/failure"
import type { ResolvedInfo, ResolvedMedia } from "../../../shared/media/resolved-media"
import { type Stamp, staleSources } from "../../../shared/media/stamp"
import { bridge } from "../bridge"
import { mediaUrl } from "../media-url"
import { requireWhole } from "./damage"
import { sourceKey } from "./source-key"

/** A file that was replaced may still be being written: so long after its last change its failures don't count. */
const REPLACE_SETTLE_MS = 10_000
const REPLACE_MAX_MS = 60_000
const RETRY_MS = 150
const SETTLE_TIMEOUT_MS = 60_000
/** First answers come in a burst when a project opens; it is drawn again this often meanwhile. */
const BURST_MS = 100

/** What is read bit by bit as it plays. */
const PLAYED: ReadonlySet<string> = new Set(["video", "audio", "sequence"])

export interface SourceFile extends ResolvedMedia {
  /** Where it loads from now. It changes with the file. */
  url: string
}

interface Source {
  /** How the composition writes it. */
  spellings: Set<string>
  /** Counts the reads: only the answer to the latest one counts. */
  reads: number
  isReading: boolean
  /** While a file is read again, this is what it was. */
  outcome?: { file: SourceFile } | { error: string; info?: ResolvedInfo }
  /** What the file was read with. */
  stamp: Stamp
  /** Since when the file is being replaced, and when it last changed. */
  replaced?: { since: number; changed: number }
}

export interface SourcesOwner {
  projectId(): string
  /** On whose behalf the files are opened, if not the person's. */
  reader?: string
  /** Facts changed that timing derives from. */
  onFacts(): void
  /** It is time to draw with them. */
  onChange(): void
}

export class Sources {
  /** What is wrong with a file, by each `src` that names it. */
  readonly errors = new Map<string, string>()
  /** What will not show of it as its author meant it. */
  readonly warnings = new Map<string, readonly string[]>()
  readonly #sources = new Map<string, Source>()
  /** What the files were in the last build of the project. */
  readonly #before = new Map<string, Source["outcome"]>()
  readonly #waiting = new Set<() => void>()
  #burst: ReturnType<typeof setTimeout> | undefined
  #isClosed = false

  constructor(private readonly owner: SourcesOwner) {}

  /** The file that a `src` names; nothing while that is being found out, and when it can't be read. */
  file(src: string): SourceFile | undefined {
    const { outcome } = this.#ask(src)
    return outcome && "file" in outcome ? outcome.file : undefined
  }

  info(src: string): MediaInfo | undefined {
    const { outcome } = this.#ask(src)
    if (!outcome || "file" in outcome) return outcome?.file.info
    return { ...outcome.info, error: outcome.error, ...(outcome.info && { offline: true }) }
  }

  /** Whether it is known what the `src` names, or that it names nothing. */
  isKnown(src: string): boolean {
    return this.#ask(src).outcome !== undefined
  }

  /** Says what came of reading the inside of a file that was found. */
  report({ url }: SourceFile, error?: string, warnings: readonly string[] = []): void {
    for (const { outcome, spellings } of this.#sources.values()) {
      if (!outcome || !("file" in outcome) || outcome.file.url !== url) continue
      for (const src of spellings) {
        if (error !== undefined) this.errors.set(src, error)
        if (warnings.length > 0) this.warnings.set(src, warnings)
      }
    }
  }

  /**
   * Until a file is read here it is what it was there, so that a new build of a project knows at once when its clips
   * play, and none of them stops. Tells whether some were asked for and not known here.
   */
  follow(last: Sources): boolean {
    for (const [key, { outcome }] of last.#sources) if (outcome && "file" in outcome) this.#before.set(key, outcome)
    const news = Array.from(this.#sources).filter(([key, { outcome }]) => !outcome && this.#before.has(key))
    for (const [key, source] of news) source.outcome = this.#before.get(key)
    return news.length > 0
  }

  /** Waits until it is known what each of them names. */
  async settled(srcs: Iterable<string>): Promise<void> {
    const sources = new Map(Array.from(srcs, (src) => [sourceKey(src), this.#ask(src)]))
    const pending = () => Array.from(sources).flatMap(([key, { isReading }]) => (isReading ? key : []))
    if (pending().length === 0) return
    let isLate = false
    const late = setTimeout(() => {
      isLate = true
      this.#wake()
    }, SETTLE_TIMEOUT_MS)
    while (!isLate && !this.#isClosed && pending().length > 0) {
      await new Promise<void>((wake) => this.#waiting.add(wake))
    }
    clearTimeout(late)
    if (isLate && pending().length > 0) {
      throw new Failure(
        "timeout",
        `Timed out reading ${pending().join(", ")}; try again once the machine is less busy.`,
      )
    }
  }

  /** Reads files again that were replaced, came or went; gives every `src` that names one. */
  async refresh(): Promise<string[]> {
    const known = new Map(Array.from(this.#sources, ([key, { stamp }]) => [key, stamp]))
    const now = await this.#stamps([...known.keys()])
    const stale = this.#isClosed ? [] : staleSources(known, now)
    for (const key of stale) {
      const source = this.#sources.get(key)!
      const changed = performance.now()
      source.replaced = { since: source.replaced?.since ?? changed, changed }
      source.stamp = now[key] ?? null
      void this.#read(key, source)
    }
    return stale.flatMap((key) => [...this.#sources.get(key)!.spellings])
  }

  /** The films, sounds and sequences that have another content by now, by the names that the project has for them. */
  async replacedFilms(): Promise<string[]> {
    const known = new Map<string, Stamp>()
    for (const [key, { outcome, stamp }] of this.#sources) {
      const type = outcome && "file" in outcome ? outcome.file.info.type : undefined
      if (type && PLAYED.has(type)) known.set(key, stamp)
    }
    const now = await this.#stamps([...known.keys()])
    return staleSources(known, now).filter((key) => now[key])
  }

  /** Every file that was asked for, as it was when it was last read. */
  stamps(): Record<string, Stamp> {
    return Object.fromEntries(Array.from(this.#sources, ([key, { stamp }]) => [key, stamp]))
  }

  /** Where the files are that could be read. */
  paths(): string[] {
    return [...this.#sources.values()].flatMap(({ outcome }) => (outcome && "file" in outcome ? outcome.file.abs : []))
  }

  close(): void {
    this.#isClosed = true
    clearTimeout(this.#burst)
    this.#wake()
  }

  #ask(src: string): Source {
    const key = sourceKey(src)
    let source = this.#sources.get(key)
    if (!source) {
      source = { spellings: new Set(), reads: 0, isReading: false, stamp: null, outcome: this.#before.get(key) }
      this.#sources.set(key, source)
      void this.#read(key, source)
    }
    if (!source.spellings.has(src)) {
      source.spellings.add(src)
      const [first] = source.spellings
      const [error, warnings] = [this.errors.get(first!), this.warnings.get(first!)]
      if (error !== undefined) this.errors.set(src, error)
      if (warnings) this.warnings.set(src, warnings)
    }
    return source
  }

  async #read(key: string, source: Source): Promise<void> {
    if (this.#isClosed) return
    const read = ++source.reads
    source.isReading = true
    const isOver = () => this.#isClosed || read !== source.reads
    try {
      const media = await bridge.invoke("media:resolve", this.owner.projectId(), key, this.owner.reader)
      if (isOver()) return
      const was = source.outcome && "file" in source.outcome ? source.outcome.file.info.type : "other"
      if (source.replaced && media.info.type === "other" && was !== "other") {
        throw new Error(`${key} is not a media file now`)
      }
      const url = mediaUrl(media.abs, media.stamp)
      if (source.replaced && media.info.type === "image") {
        await requireWhole(url)
        if (isOver()) return
      }
      source.stamp = media.stamp ?? null
      if (media.offline) this.#end(source, { error: media.offline, info: media.info })
      else this.#end(source, { file: { ...media, url } })
    } catch (error) {
      if (isOver()) return
      const isBeingWritten = source.replaced && (await this.#isBeingWritten(key, source))
      if (isOver()) return
      if (isBeingWritten) setTimeout(() => void (isOver() || this.#read(key, source)), RETRY_MS)
      else this.#end(source, { error: (error as Error).message })
    }
  }

  async #isBeingWritten(key: string, source: Source): Promise<boolean> {
    const { replaced } = source
    const stamp = (await this.#stamps([key]))[key]
    if (!replaced) return false
    const now = performance.now()
    if (stamp !== undefined && stamp !== source.stamp) {
      replaced.changed = now
      source.stamp = stamp
    }
    return now - replaced.changed < REPLACE_SETTLE_MS && now - replaced.since < REPLACE_MAX_MS
  }

  #stamps(keys: string[]): Promise<Record<string, Stamp>> {
    return bridge.invoke("media:stamps", this.owner.projectId(), keys).catch(() => ({}))
  }

  #end(source: Source, outcome: NonNullable<Source["outcome"]>): void {
    const isFirst = !source.replaced
    // Nearly all files are what they were in the last build, and all that plays would be timed anew.
    const isNews = !isFirst || JSON.stringify(outcome) !== JSON.stringify(source.outcome)
    source.isReading = false
    source.replaced = undefined
    source.outcome = outcome
    for (const spelling of source.spellings) {
      this.warnings.delete(spelling)
      if ("error" in outcome) this.errors.set(spelling, outcome.error)
      else this.errors.delete(spelling)
    }
    if (isNews) this.owner.onFacts()
    this.#wake()
    if (!isNews && !this.#burst) return
    const isBurst = isFirst && [...this.#sources.values()].some(({ isReading }) => isReading)
    if (isBurst) this.#burst ??= setTimeout(() => this.#tell(), BURST_MS)
    else this.#tell()
  }

  #tell(): void {
    clearTimeout(this.#burst)
    this.#burst = undefined
    this.owner.onChange()
  }

  #wake(): void {
    for (const wake of this.#waiting) wake()
    this.#waiting.clear()
  }
}
