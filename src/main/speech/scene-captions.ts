import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import type { AudioClip } from "../../shared/export/plan"
import { Failure } from "../../shared/failure"
import { MIX_FORMAT, mixSound } from "../export/mix/mix"
import { useFolder } from "../files/in-use"
import { ownFile, readOwn } from "../files/own-files"
import { makeFolder } from "../files/paths"
import { replaceFile } from "../files/replace-file"
import { ffmpegFailure, streamFfmpeg } from "../media/ffmpeg"
import type { Projects } from "../projects/projects"
import type { Worker } from "../windows/worker"
import { readProjectGlossary } from "./project-glossary"
import type { TimedTranscript, Transcriber } from "./transcriber"
import { transcribeWhole } from "./whole-file"

interface Uses {
  projects: Pick<Projects, "get">
  worker: Pick<Worker, "ask">
  transcriber: Pick<Transcriber, "transcribe">
}

export interface SceneTranscript {
  transcript: TimedTranscript
  /** Its path in the project's library. */
  src: string
}

/**
 * The words of a scene's own sound, for captions without a transcript. They are made once and kept in the project; with
 * another seed they are made anew.
 */
export class SceneCaptions {
  readonly #running = new Map<string, Promise<SceneTranscript>>()
  /** The sound in which nobody spoke. Each edit asks again, and mixing it takes long. */
  readonly #silent = new Map<string, { sound: string; failure: Failure }>()

  constructor(private readonly uses: Uses) {}

  /** To find the sound, the worker draws the scene, whose captions then ask for their words as well: they share the answer. */
  transcribe(project: string, scene: string, seed: unknown): Promise<SceneTranscript> {
    const { dir } = this.uses.projects.get(project)
    const src = `generated/captions-${inFileName(scene)}-${inFileName(seed)}.json`
    const path = join(dir, "assets", src)
    const running =
      this.#running.get(path) ??
      useFolder(dir, () => this.#make(dir, src, project, scene)).finally(() => this.#running.delete(path))
    this.#running.set(path, running)
    return running
  }

  async #make(dir: string, src: string, project: string, scene: string): Promise<SceneTranscript> {
    const path = join("assets", src)
    const kept = await readOwn(dir, path)
    if (kept !== null) return { transcript: JSON.parse(kept), src }
    const { clips, duration } = await this.uses.worker.ask("scene-sound", { projectId: project, id: scene })
    if (clips.length === 0) {
      throw new Failure("not-found", "The scene has no unmuted audio or video source to transcribe")
    }
    const sound = JSON.stringify(clips)
    const silent = this.#silent.get(join(dir, src))
    if (silent?.sound === sound) throw silent.failure
    const transcript = await this.#read(dir, clips, duration).catch((failure) => {
      if (failure.code === "not-found") this.#silent.set(join(dir, src), { sound, failure })
      throw failure
    })
    const file = await ownFile(dir, path)
    await makeFolder(dirname(file))
    // Somebody may have written it meanwhile.
    const isNew = await replaceFile(file, JSON.stringify(transcript, null, 1), null)
    return isNew ? { transcript, src } : this.#make(dir, src, project, scene)
  }

  async #read(dir: string, clips: readonly AudioClip[], duration: number): Promise<TimedTranscript> {
    const folder = await mkdtemp(join(tmpdir(), "pelmor-scene-"))
    try {
      const wav = join(folder, "scene.wav")
      const args = ["-y", ...MIX_FORMAT, "-i", "pipe:0", "-ac", "1", "-ar", "16000", "-c:a", "pcm_s16le", wav]
      const { code, stderr } = await streamFfmpeg(args, () => {}, undefined, mixSound(clips, duration))
      if (code !== 0) throw ffmpegFailure(stderr, code, 1)
      const transcript = await transcribeWhole(this.uses.transcriber, wav, { glossary: await readProjectGlossary(dir) })
      if (transcript) return transcript
      throw new Failure("not-found", "No speech detected")
    } finally {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  }
}

/** Both come from a project's source, which anybody may have written. */
const inFileName = (value: unknown) =>
  String(value)
    .replace(/[^\w-]+/g, "_")
    .slice(0, 60)
