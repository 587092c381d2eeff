import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import type { AudioClip } from "../../shared/export/plan"
import { Failure } from "../../shared/failure"
import { MIX_FORMAT, mixSound } from "../export/mix/mix"
import { sha256 } from "../files/content/sums"
import { useFolder } from "../files/folders/in-use"
import { makeFolder } from "../files/paths"
import { writeNew } from "../files/project/made-files"
import { ownFile, readOwn } from "../files/project/own-files"
import { serial } from "../files/serial"
import { replaceFile } from "../files/writing/replace-file"
import { ffmpegFailure, streamFfmpeg } from "../media/ffmpeg"
import { type KeptWords, keptText, readKept, wordsEnd } from "./kept-words"
import { readProjectGlossary } from "./project-glossary"
import { type SceneUses, SpokenSceneFinder, soundKey } from "./spoken-scenes"
import type { TimedTranscript, Transcriber } from "./transcriber"
import { transcribeWhole } from "./whole-file"

interface Uses extends SceneUses {
  transcriber: Pick<Transcriber, "transcribe">
}

export interface SceneTranscript {
  transcript: TimedTranscript
  /** Its path in the project's library. */
  src: string
}

interface Place {
  dir: string
  /** In the library. */
  src: string
}

/**
 * The words of a scene's own sound, for captions without a transcript. They are kept in the project, where people correct
 * them, and made anew when the scene sounds otherwise; with another seed, too.
 */
export class SceneCaptions {
  /** Calls that wait for an earlier one. Whoever asks meanwhile gets what they find: of many cuts the last one counts. */
  readonly #waiting = new Map<string, Promise<SceneTranscript>>()
  /** The sound in which nobody spoke. Each edit asks again, and mixing it takes long. */
  readonly #silent = new Map<string, { sound: string; failure: Failure }>()
  /** The sound that the words were last known to be of. Whoever writes them anew may leave that out. */
  readonly #known = new Map<string, string>()
  readonly #scenes: SpokenSceneFinder

  constructor(private readonly uses: Uses) {
    this.#scenes = new SpokenSceneFinder(uses)
  }

  transcribe(project: string, scene: string, seed: unknown): Promise<SceneTranscript> {
    const place = this.#place(project, scene, seed)
    const id = join(place.dir, place.src)
    const waiting = this.#waiting.get(id)
    if (waiting) return waiting
    const answer = useFolder(place.dir, () =>
      serial(`captions#${id}`, () => {
        this.#waiting.delete(id)
        return this.#answer(project, scene, place)
      }),
    )
    this.#waiting.set(id, answer)
    return answer
  }

  /** The words that are there already, though they may be of an earlier cut. */
  async kept(project: string, scene: string, seed: unknown): Promise<TimedTranscript | null> {
    const { dir, src } = this.#place(project, scene, seed)
    return (await readWords(dir, src))?.transcript ?? null
  }

  #place(project: string, scene: string, seed: unknown): Place {
    const { dir } = this.uses.projects.get(project)
    return { dir, src: `generated/captions-${inFileName(scene)}-${inFileName(seed)}.json` }
  }

  async #answer(project: string, scene: string, place: Place): Promise<SceneTranscript> {
    const { dir, src } = place
    const id = join(dir, src)
    const { [scene]: heard } = await this.#scenes.find(project)
    const { clips = [], isWhole = true } = heard ?? {}
    const kept = await readWords(dir, src)
    // Nobody knows what is said in files that are away, so the words of them stay.
    if (kept && !isWhole) return { transcript: kept.transcript, src }
    const sound = await soundKey(clips)
    if (kept && this.#isOf(kept, sound, clips, id)) return { transcript: kept.transcript, src }
    if (clips.length === 0) {
      throw new Failure("not-found", "The scene has no unmuted audio or video source to transcribe")
    }
    const silent = this.#silent.get(id)
    if (silent?.sound === sound) throw silent.failure
    const transcript = await this.#read(dir, clips).catch((failure) => {
      if (failure.code === "not-found") this.#silent.set(id, { sound, failure })
      throw failure
    })
    const written = await keep(place, transcript, sound)
    this.#known.set(id, sound)
    return { transcript: written, src }
  }

  /** Words that somebody else wrote are of the sound that is heard as they are first seen, if they fit in it. */
  #isOf({ madeFrom, transcript }: KeptWords, sound: string, clips: readonly AudioClip[], id: string): boolean {
    const of = madeFrom?.sound ?? this.#known.get(id) ?? sound
    this.#known.set(id, of)
    const fits = madeFrom !== undefined || clips.length === 0 || wordsEnd(transcript) <= soundEnd(clips) + LATE_S
    return of === sound && fits
  }

  async #read(dir: string, clips: readonly AudioClip[]): Promise<TimedTranscript> {
    const folder = await mkdtemp(join(tmpdir(), "pelmor-scene-"))
    try {
      const wav = join(folder, "scene.wav")
      const args = ["-y", ...MIX_FORMAT, "-i", "pipe:0", "-ac", "1", "-ar", "16000", "-c:a", "pcm_s16le", wav]
      const { code, stderr } = await streamFfmpeg(args, () => {}, undefined, mixSound(clips, soundEnd(clips)))
      if (code !== 0) throw ffmpegFailure(stderr, code, 1)
      const transcript = await transcribeWhole(this.uses.transcriber, wav, { glossary: await readProjectGlossary(dir) })
      if (transcript) return transcript
      throw new Failure("not-found", "No speech detected")
    } finally {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  }
}

/** A last word may end a little after its sound. */
const LATE_S = 0.5

const soundEnd = (clips: readonly AudioClip[]) => Math.max(0, ...clips.map(({ at, duration }) => at + duration))

async function readWords(dir: string, src: string): Promise<KeptWords | undefined> {
  const path = join("assets", src)
  const text = await readOwn(dir, path)
  return text === null ? undefined : readKept(text, path)
}

/** Writes new words with what was corrected in the last ones, also a moment ago. */
async function keep({ dir, src }: Place, transcript: TimedTranscript, sound: string): Promise<TimedTranscript> {
  const path = join("assets", src)
  const file = await ownFile(dir, path)
  await makeFolder(dirname(file))
  for (;;) {
    const before = await readOwn(dir, path)
    const last = before === null ? undefined : readKept(before, path)
    const text = keptText(transcript, sound, last)
    // What somebody else wrote can't be told from what was heard, so all of it stays beside.
    if (last && !last.madeFrom) await writeNew(file, before!)
    if (await replaceFile(file, text, before)) return readKept(text, path).transcript
  }
}

/** Both come from a project's source, which anybody may have written. What no file may be called is told apart by its print. */
function inFileName(value: unknown): string {
  const text = String(value)
  if (/^[\p{L}\p{N}_-]{1,60}$/u.test(text)) return text
  const print = sha256(text).slice(0, 8)
  return `${text.replace(/[^\p{L}\p{N}_-]+/gu, "_").slice(0, 50)}-${print}`
}
