import type { CompileResult, ProjectBundle } from "../../compiler/compile"

// When a project is built. One build runs at a time, at most one waits behind it, and what has not changed since is
// never built again.

/** A save of many files makes one build. */
const SETTLE_MS = 80

/** A build by its turn: a later one has a higher number. */
export interface NumberedBuild extends CompileResult {
  number: number
}

interface BuildTools {
  /** Reads and bundles the source, and changes nothing. */
  bundle(): Promise<ProjectBundle>
  /** Builds the source, from its bundle where there is one. */
  build(bundle?: Promise<ProjectBundle>): Promise<CompileResult>
  /** Whether files that a build read are others on disk by now, though nothing told of it. */
  catchUp(latest: CompileResult): Promise<boolean>
  /** Hears of each build that changes on disk brought about. */
  announce(result: NumberedBuild): void
  /** Hears of a build that nobody waited for and that could not run. */
  failed(error: Error): void
}

/** All builds of this run. A project that moved goes on with other ones, and a window knows them by their numbers. */
let count = 0

export class Builds {
  /** The last good build, which the editor goes on showing. */
  compiled: NumberedBuild | undefined
  /** The good build before that, which a window may still show. */
  before: NumberedBuild | undefined
  /** The latest build, while it is a failed one. */
  failed: NumberedBuild | undefined
  #timer: NodeJS.Timeout | undefined
  /** The source as it was read when the change that waits was told of. */
  #ahead: Promise<ProjectBundle> | undefined
  /** Reading has been asked for in this very moment, and has not begun. */
  #isReadNext = false
  #stale = false
  #running: Promise<NumberedBuild> | undefined
  #next: Promise<NumberedBuild> | undefined
  #announced: NumberedBuild | undefined

  constructor(readonly tools: BuildTools) {}

  get latest(): NumberedBuild | undefined {
    return this.failed ?? this.compiled
  }

  /** Whether the latest build says nothing of the source as it is now. */
  get isDue(): boolean {
    return this.#stale || this.#timer !== undefined || this.#running !== undefined || !this.latest
  }

  /**
   * Builds soon, once no more changes come. Mostly none do, so the source is bundled as it is after the first. What the app
   * has written itself is whole, and waits for nothing.
   */
  schedule(isWhole = false): void {
    const isFirst = this.#timer === undefined && this.#running === undefined
    this.cancel()
    // The app's own files land together and are told of one after another, before any of them is read.
    if (!isWhole || !this.#isReadNext) this.#ahead = isFirst ? this.tools.bundle() : undefined
    this.#ahead?.catch(() => {})
    this.#isReadNext = this.#ahead !== undefined
    queueMicrotask(() => {
      this.#isReadNext = false
    })
    this.#timer = setTimeout(() => void this.#buildDue().catch(this.tools.failed), isWhole ? 0 : SETTLE_MS)
  }

  cancel(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }

  /** Notes a change that the editor shows already: the next one who asks for a build gets a new one. */
  markStale(): void {
    this.#stale = true
  }

  /** The build of the source as it is now; with `force` a new one in any case. */
  async compile(force = false): Promise<NumberedBuild> {
    // It may have read a file that was still being saved.
    while (!force && !this.#stale && !this.#timer && this.#running) await this.#running
    const missed = !force && !this.isDue && (await this.tools.catchUp(this.latest!))
    const isAnnounced = missed || this.#timer !== undefined
    this.cancel()
    if (!force && !isAnnounced && !this.#stale) {
      const known = this.#running ?? this.latest
      if (known) return known
    }
    const hadFailed = this.failed !== undefined
    const result = await this.#build()
    if (isAnnounced || (hadFailed && result.ok)) this.#announce(result)
    return result
  }

  /** The number of the first build that has all changes that were told of until now. */
  async current(): Promise<number> {
    const build = this.#timer ? await this.#buildDue() : ((await (this.#next ?? this.#running)) ?? this.latest)
    return build?.number ?? 0
  }

  /** Builds the change that waits. */
  async #buildDue(): Promise<NumberedBuild> {
    this.cancel()
    const result = await this.#build(this.#stale ? undefined : this.#ahead)
    this.#announce(result)
    return result
  }

  /** Several may have waited for one build. */
  #announce(result: NumberedBuild): void {
    if (result === this.#announced) return
    this.#announced = result
    this.tools.announce(result)
  }

  #build(bundle?: Promise<ProjectBundle>): Promise<NumberedBuild> {
    if (this.#running) {
      this.#next ??= this.#running
        .catch(() => {})
        .then(() => {
          this.#next = undefined
          return this.#build()
        })
      return this.#next
    }
    this.#stale = false
    this.#running = this.#keep(bundle).finally(() => {
      this.#running = undefined
    })
    return this.#running
  }

  async #keep(bundle?: Promise<ProjectBundle>): Promise<NumberedBuild> {
    const result = { ...(await this.tools.build(bundle)), number: ++count }
    if (result.ok) {
      this.before = this.compiled
      this.compiled = result
      this.failed = undefined
    } else this.failed = result
    return result
  }
}
