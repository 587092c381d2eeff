import { log } from "../log/log"
import type { Projects } from "../projects/projects"
import type { Worker } from "../windows/worker"
import { transcribeScene } from "./scene-captions"
import type { Transcriber } from "./transcriber"

interface Uses {
  projects: Projects
  worker: Worker
  transcriber: Transcriber
}

/** What windows ask about speech and its models. A download goes on while its answer tells how it stands. */
export function speechHandlers({ transcriber, ...places }: Uses) {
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
    "media:transcribe-scene": (project: string, scene: string, seed: unknown) =>
      transcribeScene({ ...places, transcriber }, project, scene, seed),
  }
}
