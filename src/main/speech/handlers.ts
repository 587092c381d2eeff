import { log } from "../log/log"
import type { Models } from "../models/models"
import type { Report } from "../processes/work"
import type { Worker } from "../windows/worker"
import { type CaptionUses, captionDownload, writeCaptionFile } from "./caption-file"
import { SceneCaptions } from "./scene-captions"
import type { SceneUses } from "./spoken-scenes"
import type { Transcriber } from "./transcriber"

interface Uses extends CaptionUses {
  projects: CaptionUses["projects"] & SceneUses["projects"]
  worker: Worker
  transcriber: Transcriber
  models: Pick<Models, "cancel">
}

/** What windows ask about speech and its models. A download goes on while its answer tells how it stands. */
export function speechHandlers(uses: Uses, tell: (job: string, report: Report) => void) {
  const { transcriber } = uses
  const sceneCaptions = new SceneCaptions(uses)
  const jobs = new Map<string, AbortController>()
  return {
    "app:transcriber": () => transcriber.status(),
    "app:install-transcriber": (pack?: "languages") => {
      const installed = pack === "languages" ? transcriber.installLanguages() : transcriber.install()
      installed.catch((error) => {
        if (error.code !== "canceled") log("error", `[transcribe] ${error.message}`)
      })
      return transcriber.status()
    },
    "app:cancel-transcriber": (pack?: "languages") => {
      transcriber.cancelInstall(pack)
      return transcriber.status()
    },
    "app:cancel-model": (id: string) => uses.models.cancel(id),

    "media:transcribe-scene": (project: string, scene: string, seed: unknown) =>
      sceneCaptions.transcribe(project, scene, seed),
    "media:scene-words": (project: string, scene: string, seed: unknown) => sceneCaptions.kept(project, scene, seed),
    "media:transcribe-download": (project: string, files: readonly string[], language: string) =>
      captionDownload(uses, project, files, language),
    /** `job` is the window's own name for it, to hear how far it is and to cancel it. */
    "media:transcribe": async (project: string, src: string, language: string, job: string, isUnsure: boolean) => {
      const canceling = new AbortController()
      jobs.set(job, canceling)
      try {
        const call = { language, isUnsure, signal: canceling.signal, tell: (report: Report) => tell(job, report) }
        return await writeCaptionFile(uses, project, src, call)
      } finally {
        jobs.delete(job)
      }
    },
    "media:cancel-transcribe": (job: string) => jobs.get(job)?.abort(),
  }
}
