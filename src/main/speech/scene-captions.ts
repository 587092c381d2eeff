import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { Failure } from "../../shared/failure"
import { MIX_FORMAT, mixSound } from "../export/mix/mix"
import { ownFile, readOwn } from "../files/own-files"
import { serial } from "../files/serial"
import { writeFileAtomic } from "../files/write-file"
import { ffmpegFailure, streamFfmpeg } from "../media/ffmpeg"
import type { Projects } from "../projects/projects"
import type { Worker } from "../windows/worker"
import { readProjectGlossary } from "./glossary/project-glossary"
import type { Transcriber } from "./transcriber"

interface Uses {
  projects: Pick<Projects, "get">
  worker: Pick<Worker, "ask">
  transcriber: Pick<Transcriber, "transcribe">
}

/**
 * The words of a scene's own sound, for captions without a transcript. They are made once and kept in the project; with
 * another seed they are made anew.
 */
export function transcribeScene(uses: Uses, project: string, scene: string, seed: unknown) {
  const { dir } = uses.projects.get(project)
  const src = `generated/captions-${inFileName(scene)}-${inFileName(seed)}.json`
  // The editor and an export may ask at the same time.
  return serial(`captions#${dir}#${src}`, async () => {
    const path = join("assets", src)
    const kept = await readOwn(dir, path)
    if (kept !== null) return { transcript: JSON.parse(kept), src }
    // All of it, also where somebody works on a part: captions count from the scene's start.
    const order = { projectId: project, id: scene, isWhole: true }
    const { clips, duration } = await uses.worker.ask("audio-plan", order)
    if (clips.length === 0) {
      throw new Failure("not-found", "The scene has no unmuted audio or video source to transcribe")
    }
    const folder = await mkdtemp(join(tmpdir(), "pelmor-scene-"))
    try {
      const wav = join(folder, "scene.wav")
      const args = ["-y", ...MIX_FORMAT, "-i", "pipe:0", "-ac", "1", "-ar", "16000", "-c:a", "pcm_s16le", wav]
      const { code, stderr } = await streamFfmpeg(args, () => {}, undefined, mixSound(clips, duration))
      if (code !== 0) throw ffmpegFailure(stderr, code, 1)
      const transcript = await uses.transcriber.transcribe(wav, { glossary: await readProjectGlossary(dir) })
      await writeFileAtomic(await ownFile(dir, path), JSON.stringify(transcript, null, 1))
      return { transcript, src }
    } finally {
      await rm(folder, { recursive: true, force: true }).catch(() => {})
    }
  })
}

/** Both come from a project's source, which anybody may have written. */
const inFileName = (value: unknown) =>
  String(value)
    .replace(/[^\w-]+/g, "_")
    .slice(0, 60)
