/*
 * Makes sound with the models on this machine: it sees that the model is there, builds a job to
 * suit the engine and hands it to the model process. Kokoro reads by a lexicon, so its text is
 * simplified and checked against the known words before anything is sent; Supertonic gets the text
 * as it came. Words that the lexicon lacks travel in a small extra file, named after its content.
 */
import { join } from "node:path"
import { Failure } from "../../shared/failure"
import { remember } from "../../shared/remember"
import { type FileVersion, fileVersion } from "../files/content/file-version"
import { sha256 } from "../files/content/sums"
import { exists } from "../files/paths"
import { writeFileAtomic } from "../files/writing/write-file"
import type { ModelProcess } from "../model-process/model-process"
import type { SpeakJob } from "../model-process/voices/speak"
import { type DownloadProgress, type Models, setUpFailure } from "../models/models"
import type { Engine } from "./engines/engine"
import { supertonicSid } from "./engines/engines"
import { kokoroLexicons, kokoroSid } from "./engines/kokoro-voices"
import { engineText, hasSound } from "./lexicon/engine-text"
import { type Lexicon, lexiconLines, loadLexicon } from "./lexicon/lexicon"
import type { Quality, SpeakRequest } from "./voiceover/voiceover"

/** How often Supertonic goes over its sound. */
const STEPS: Record<Quality, number> = { draft: 4, final: 8 }

interface LocalSpeakerUses {
  modelProcess: Pick<ModelProcess, "call">
  models: Pick<Models, "areInstalled" | "dir" | "folder" | "prepare" | "progress">
}

/** Each is megabytes of text. */
const lexiconOf = remember(({ files }: { files: FileVersion[] }) => loadLexicon(files.map(({ path }) => path)), {
  most: 4,
})

/** The voices whose models run on this machine. */
export class LocalSpeaker {
  constructor(private readonly uses: LocalSpeakerUses) {}

  isInstalled({ manifest }: Engine): Promise<boolean> {
    // Needs an engine with a manifest, as the local ones have.
    return this.uses.models.areInstalled([manifest!])
  }

  /** Downloads an engine's model where it is missing. */
  install({ manifest, label }: Engine, signal?: AbortSignal): Promise<void> {
    return this.uses.models.prepare(manifest!, signal).catch(setUpFailure(label))
  }

  /** How far that download is; nothing while there is none. */
  download({ manifest }: Engine): DownloadProgress | undefined {
    return manifest && this.uses.models.progress(manifest)
  }

  /** The words that a voice knows, which come with its model. */
  async lexicon(engine: Engine, voice: string, signal?: AbortSignal): Promise<Lexicon> {
    // The lexicon files are part of the download, so they can be looked up only after it.
    await this.install(engine, signal)
    const files = kokoroLexicons(voice).lexicons.map((name) => join(this.uses.models.folder(engine.manifest!), name))
    // File versions are passed rather than bare paths, so a changed file makes for a different
    // request to the remembered loader. The order of the files is kept, since the first that has a
    // word wins.
    return lexiconOf({ files: await Promise.all(files.map((file) => fileVersion(file))) })
  }

  async speak(request: SpeakRequest): Promise<{ duration: number }> {
    const { engine, chunks, language, speed, output, signal } = request
    await this.install(engine, signal)
    const { models, modelProcess } = this.uses
    const own = await (engine.id === "kokoro" ? this.#kokoroJob(request) : supertonicJob(request))
    // The engine's own fields are spread last, so Kokoro's simplified chunks replace the ones set
    // here.
    const job = {
      models: models.dir,
      modelId: engine.manifest!.id,
      chunks: [...chunks],
      language,
      speed,
      output,
      ...own,
    }
    return modelProcess.call("speak", job, { signal })
  }

  async #kokoroJob(request: SpeakRequest): Promise<Partial<SpeakJob> & Pick<SpeakJob, "engine" | "sid">> {
    const { engine, voice, lexiconEntries = {}, signal } = request
    // Checked before the lexicon is loaded, so a wrong voice fails early. A voice in a language
    // without a lexicon, such as "jf_alpha", has no number either.
    const sid = requireSid(kokoroSid(voice), request)
    const lexicon = await this.lexicon(engine, voice, signal)
    const chunks = request.chunks.map(({ text, pause }) => ({ text: engineText(text), pause }))
    // Tests the simplified text, which is what the engine will get. A single chunk without a known
    // word is enough to refuse the whole request, and extra entries count as known.
    const silent = chunks.findIndex(({ text }) => !hasSound(text, lexicon, lexiconEntries))
    if (silent >= 0) {
      throw new Failure(
        "invalid-input",
        `The Kokoro voice ${voice} knows no word of "${request.chunks[silent]!.text.slice(0, 60)}". Pick a voice for the language of the text.`,
      )
    }
    const extraLexicon = await this.#extraLexicon(lexiconEntries)
    return { engine: "kokoro", sid, chunks, extraLexicon, ...kokoroLexicons(voice) }
  }

  /** The same words are always in the same file. */
  async #extraLexicon(entries: Record<string, string>): Promise<string | undefined> {
    const lines = lexiconLines(entries)
    // Without entries there is no file to write or to name in the job.
    if (!lines) return undefined
    const path = join(this.uses.models.dir, ".lexicons", `${sha256(lines).slice(0, 16)}.txt`)
    // The name comes from the content, so a file that exists needs no rewriting. Since existing
    // counts as complete, the write must be atomic.
    if (!(await exists(path))) await writeFileAtomic(path, lines)
    return path
  }
}

function supertonicJob(request: SpeakRequest): Pick<SpeakJob, "engine" | "sid" | "steps"> {
  return { engine: "supertonic", sid: requireSid(supertonicSid(request.voice), request), steps: STEPS[request.quality] }
}

function requireSid(sid: number | undefined, { engine, voice }: SpeakRequest): number {
  // Compared with undefined because 0 is a real number: "af_alloy" is the first Kokoro voice.
  if (sid !== undefined) return sid
  throw new Failure("not-found", `${engine.label} has no voice "${voice}".`)
}
