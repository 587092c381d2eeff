// The words that `<captions>` show: of a file, or of what their scene says.

import { isJson, parseTranscript } from "../../../runtime/captions/parse-transcript"
import type { Transcript } from "../../../runtime/captions/transcript"
import { type SceneNode, sceneOf } from "../../../runtime/scene/node"
import type { Failure } from "../../../shared/failure"
import type { Stamp } from "../../../shared/media/stamp"
import type { Generation } from "../../../shared/worker/films"
import { bridge } from "../bridge"
import type { SourceFile, Sources } from "./sources"

/** While somebody cuts, each cut is a new build, and the next one comes sooner. */
const REST_MS = 1500

const NO_CAPTIONS = "It holds no captions with times. SRT, WebVTT and Pelmor's own JSON can be read."

interface Loaded {
  transcript: Transcript | null
  loading: Promise<void>
  generation?: Generation
  /** Where the words of a scene's own sound are kept, which people correct there. */
  kept?: [src: string, stamp: Stamp]
}

export class Transcripts {
  /** By the file as it is now, or by scene and seed: captions that show the same words share them. */
  readonly #transcripts = new Map<string, Loaded>()
  #isClosed = false

  constructor(
    private readonly projectId: () => string,
    private readonly sources: Sources,
    private readonly onChange: () => void,
    /** Whether what scenes say is wanted as it was last heard, until a cut rests; or at once, or never. */
    private readonly mode: () => "live" | "exact" | "none" = () => "exact",
  ) {}

  /** Null while the words are being read or made. */
  get(captions: SceneNode): Transcript | null {
    return this.#ask(captions)?.transcript ?? null
  }

  /**
   * The words that the last build of the project has read of a file hold for as long as the file does. Tells whether some
   * were not known here.
   */
  follow(last: Transcripts): boolean {
    const isNews = (url: string, { transcript, generation }: Loaded) =>
      transcript && !generation && !this.#transcripts.get(url)?.transcript
    const news = Array.from(last.#transcripts).filter(([url, loaded]) => isNews(url, loaded))
    for (const [url, loaded] of news) this.#transcripts.set(url, loaded)
    return news.length > 0
  }

  async settled(captions: SceneNode): Promise<void> {
    const { src } = captions.props
    if (isFile(src)) await this.sources.settled([src])
    await this.#ask(captions)?.loading
  }

  /** Why captions have no words although something is said; nothing while they are being made. */
  failure(captions: SceneNode): string | undefined {
    const { state, isNothingSaid, error } = this.#ask(captions)?.generation ?? {}
    return state === "failed" && !isNothingSaid ? error : undefined
  }

  /** Those that were made, or tried, for this mount. */
  get generations(): Generation[] {
    return Array.from(this.#transcripts.values()).flatMap(({ generation }) => generation ?? [])
  }

  /** The files that hold what scenes say, as they were read. */
  stamps(): Record<string, Stamp> {
    return Object.fromEntries(Array.from(this.#transcripts.values()).flatMap(({ kept }) => (kept ? [kept] : [])))
  }

  /** What waits for a cut to rest isn't asked for any more. */
  close(): void {
    this.#isClosed = true
  }

  #ask(captions: SceneNode): Loaded | undefined {
    const { src, seed = 0 } = captions.props
    if (isFile(src)) {
      const file = this.sources.file(src)
      return file && (this.#transcripts.get(file.url) ?? this.#load(file.url, () => this.#read(src, file)))
    }
    const scene = sceneOf(captions)?.id
    if (scene === undefined || this.mode() === "none") return undefined
    const key = `${scene}\n${seed}`
    const known = this.#transcripts.get(key)
    if (known) return known
    const generation: Generation = { element: captions.source, state: "running" }
    const keep = (src: string, stamp: Stamp) => {
      made.kept = [src, stamp]
    }
    const made: Loaded = this.#load(key, async () => {
      const last = this.mode() === "live" ? await this.#lastHeard(scene, seed) : null
      if (last) {
        made.transcript = last
        this.onChange()
        await new Promise((rested) => setTimeout(rested, REST_MS))
        if (this.#isClosed) return last
      }
      return this.#generate(scene, seed, generation, keep)
    })
    made.generation = generation
    return made
  }

  #load(key: string, load: () => Promise<Transcript | null>): Loaded {
    const loaded: Loaded = {
      transcript: null,
      loading: load().then((transcript) => {
        loaded.transcript = transcript
        this.onChange()
      }),
    }
    this.#transcripts.set(key, loaded)
    return loaded
  }

  async #read(src: string, file: SourceFile): Promise<Transcript | null> {
    try {
      const { text, name } = await bridge.invoke("media:read-text", this.projectId(), src)
      const { warnings, ...transcript } = parseTranscript(text, name)
      // The app's own transcripts may be empty: of a recording in which nobody speaks.
      if (transcript.segments.length === 0 && !isJson(text, name)) throw new Error(NO_CAPTIONS)
      this.sources.report(file, undefined, warnings)
      return transcript
    } catch (error) {
      this.sources.report(file, `The transcript can't be read: ${(error as Error).message}`)
      return null
    }
  }

  /** The words as they were before the last cuts. */
  async #lastHeard(scene: string, seed: unknown): Promise<Transcript | null> {
    const words = await bridge.invoke("media:scene-words", this.projectId(), scene, seed).catch(() => null)
    return words && parseTranscript(JSON.stringify(words))
  }

  async #generate(
    scene: string,
    seed: unknown,
    generation: Generation,
    keep: (src: string, stamp: Stamp) => void,
  ): Promise<Transcript | null> {
    try {
      const made = await bridge.invoke("media:transcribe-scene", this.projectId(), scene, seed)
      const { [made.src]: stamp = null } = await bridge.invoke("media:stamps", this.projectId(), [made.src])
      keep(made.src, stamp)
      generation.state = "done"
      return parseTranscript(JSON.stringify(made.transcript))
    } catch (error) {
      const { message, code } = error as Failure
      Object.assign(generation, { state: "failed", error: message, isNothingSaid: code === "not-found" })
      return null
    }
  }
}

const isFile = (src: unknown): src is string => typeof src === "string" && src !== ""
