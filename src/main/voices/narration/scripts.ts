import { EventEmitter } from "node:events"
import { invalidInput } from "../../../shared/failure"
import { NARRATION, NARRATION_WORDS, SCRIPT_FILE } from "../../../shared/narration/narration"
import { composeScript, type ParsedScript, parseScript, type ScriptMeta } from "../../../shared/narration/script"
import { round } from "../../../shared/numbers"
import { useFolder } from "../../files/folders/in-use"
import { readOwn } from "../../files/project/own-files"
import { log } from "../../log/log"
import { PARAGRAPH_PAUSE_S } from "../../model-process/voices/voice-sound"
import type { Projects } from "../../projects/projects"
import { voiceName } from "../engines/engines"
import type { Quality, Speaker } from "../voiceover/voiceover"
import type { PreparedRead, ReadRequest, Voices } from "../voices"
import { type BeatStatus, beatStatuses, beatStem } from "./beats"
import { type NarrationFile, readNarration } from "./narration-file"
import { narrationPlaced } from "./placed"
import { noBeats, type VoiceOptions, type VoiceResult, voiceScript } from "./voice-script"

/** A project's script, and how its narration stands to it. Times are seconds. */
export interface ScriptState extends Pick<ParsedScript, "meta" | "bodyLine" | "error"> {
  exists: boolean
  /** The whole file. */
  text: string
  beats: BeatStatus[]
  /** The voice that reads it, or why none can. */
  voice: { id: string; label: string } | { error: string }
  seconds: number
  /** `placed` tells whether the film plays it. */
  narration: { libraryPath: string; transcript: string; duration: number; placed: boolean } | null
  /** The narration says something else than the script, or in another voice. */
  stale: boolean
}

/** The whole text, or the parts that shall change; null or an empty text takes a field away. */
export interface ScriptChange {
  text?: string
  body?: string
  meta?: { [Field in keyof ScriptMeta]: ScriptMeta[Field] | null }
}

export type ScriptVoiced = VoiceResult & Pick<PreparedRead, "approximated">

interface ScriptsUses {
  /** The project's folder. */
  dir(project: string): string
  voices: Pick<Voices, "prepare" | "titleOf">
  speaker: Speaker
  changed(project: string): void
  /** Notes what the use of the narration requires. */
  rights(project: string, path: string, read: PreparedRead): Promise<void>
  write: Projects["writeText"]
}

interface Reading {
  /** What is read. */
  text: Promise<string>
  quality: Quality
  voiced: Promise<ScriptVoiced>
  signal?: AbortSignal
}

interface ScriptEvents {
  /** How many beats of all have been read, whoever asked for it; nulls once it has ended. */
  progress: [project: string, done: number | null, total: number | null]
}

/** Every project's narration script: the words, and what a voice makes of them. */
export class Scripts extends EventEmitter<ScriptEvents> {
  /** The readings that are under way, by project. */
  readonly #runs = new Map<string, Reading>()

  constructor(private readonly uses: ScriptsUses) {
    super()
  }

  async exists(project: string): Promise<boolean> {
    return (await this.#text(project)) !== null
  }

  async read(project: string): Promise<ScriptState> {
    const dir = this.uses.dir(project)
    const text = await this.#text(project)
    const script = parseScript(text ?? "")
    const read = await this.#prepare(script, "final", []).catch((error: Error) => error)
    const settled = read instanceof Error ? null : read
    const narration = await readNarration(dir)
    const beats = await beatStatuses(dir, script, settled, narration)
    const { meta, bodyLine, error } = script
    const pauses = PARAGRAPH_PAUSE_S * Math.max(0, beats.length - 1)
    return {
      exists: text !== null,
      text: text ?? "",
      ...{ meta, bodyLine, error, beats },
      voice: read instanceof Error ? { error: read.message } : await this.#shownVoice(read),
      seconds: round(beats.reduce((sum, { seconds }) => sum + seconds, pauses)),
      narration: narration && {
        libraryPath: NARRATION,
        transcript: NARRATION_WORDS,
        duration: narration.duration,
        placed: await narrationPlaced(dir),
      },
      stale: beats.length > 0 && !isJoined(beats, meta, settled, narration),
    }
  }

  /** With `expect`, only where the file still holds that; null stands for no file. */
  async write(
    project: string,
    change: ScriptChange,
    options: { agent?: boolean; expect?: string | null } = {},
  ): Promise<ScriptState> {
    await this.uses.write(project, SCRIPT_FILE, (onDisk) => changed(onDisk ?? "", change), options)
    this.uses.changed(project)
    return this.read(project)
  }

  /** Whoever asks while the same words are being read waits for that reading; other words are read after it. */
  async voice(project: string, options: VoiceOptions = {}): Promise<ScriptVoiced> {
    const { quality = "final", signal } = options
    const text = this.#text(project).then((text) => text ?? "")
    const underWay = this.#runs.get(project)
    if (underWay && ((await text) !== (await underWay.text) || underWay.quality !== quality)) {
      await underWay.voiced.catch(() => {})
      return this.voice(project, options)
    }
    if (underWay) {
      return underWay.voiced.catch((error) => {
        // Whoever began it gave up, and nobody else did.
        if (underWay.signal?.aborted) return this.voice(project, options)
        throw error
      })
    }
    const onProgress = (done: number, total: number) => {
      this.emit("progress", project, done, total)
      options.onProgress?.(done, total)
    }
    const voiced = this.#voice(project, text, { ...options, onProgress }).finally(() => {
      this.#runs.delete(project)
      this.emit("progress", project, null, null)
    })
    this.#runs.set(project, { text, quality, voiced, signal })
    return voiced
  }

  async #voice(project: string, text: Promise<string>, options: VoiceOptions): Promise<ScriptVoiced> {
    const script = parseScript(await text)
    if (script.error) throw invalidInput(script.error)
    if (script.beats.length === 0) throw noBeats()
    const texts = script.beats.map(({ text }) => text)
    const read = await this.#prepare(script, options.quality ?? "final", texts)
    const dir = this.uses.dir(project)
    const voiced = await useFolder(dir, () => voiceScript(dir, script, read, this.uses.speaker, options))
    // Its sound is there either way.
    await this.uses
      .rights(project, NARRATION, read)
      .catch(({ message }) => log("warn", `[voice] could not note whose voice ${NARRATION} has: ${message}`))
    this.uses.changed(project)
    return { ...voiced, approximated: read.approximated }
  }

  #text(project: string): Promise<string | null> {
    return readOwn(this.uses.dir(project), SCRIPT_FILE)
  }

  async #shownVoice({ engine, voice }: PreparedRead): Promise<{ id: string; label: string }> {
    const title = await this.uses.voices.titleOf(engine, voice)
    return { id: voiceName(engine, voice), label: `${engine.label} · ${title}` }
  }

  #prepare({ meta }: ParsedScript, quality: Quality, texts: ReadRequest["texts"]): Promise<PreparedRead> {
    const { voice, language, pronounce } = meta
    return this.uses.voices.prepare({ voice, language, pronounce, quality, texts })
  }
}

/** The file's next text; fails where its front matter could not be read again. */
function changed(onDisk: string, { text, body, meta }: ScriptChange): string {
  if (text !== undefined) return readable(text)
  const now = parseScript(onDisk)
  // Written from its fields, a file that can't be read would lose all of them.
  if (now.error) throw invalidInput(now.error, { advice: "Mend it in script.md, or pass the whole text with it." })
  const fields = Object.entries({ ...now.meta, ...meta }).filter(([, value]) => value !== null && value !== "")
  return readable(composeScript(Object.fromEntries(fields), body ?? now.body))
}

function readable(text: string): string {
  const { error } = parseScript(text)
  if (error) throw invalidInput(error)
  return text
}

/** Whether the narration says what the script does, all of it and in the same voice. */
function isJoined(
  beats: readonly BeatStatus[],
  { pronounce }: ScriptMeta,
  read: PreparedRead | null,
  narration: NarrationFile | null,
): boolean {
  if (!read || narration?.beats.length !== beats.length) return false
  return beats.every(
    ({ state, text }, i) => state === "voiced" && narration.beats[i]!.stem === beatStem(text, read, pronounce),
  )
}
