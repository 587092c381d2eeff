import type { AudioClip } from "../../shared/export/plan"
import { isWebAddress } from "../../shared/media/src-name"
import { round } from "../../shared/numbers"
import { keyOf } from "../../shared/remember"
import type { SpokenScene } from "../../shared/worker/films"
import { readOverrides } from "../edit/overrides"
import { fileVersion } from "../files/content/file-version"
import { sha256 } from "../files/content/sums"
import { ifUnreadable } from "../files/if-missing"
import { contentId } from "../library/footage-store/content-id"
import type { Projects } from "../projects/projects"
import type { Worker } from "../windows/worker"

export interface SceneUses {
  projects: Pick<Projects, "get" | "compile">
  worker: Pick<Worker, "ask">
}

type SpokenScenes = Record<string, SpokenScene>

interface Found {
  build: string
  versions: string
  scenes: SpokenScenes
}

/** What is heard in the scenes whose captions show what they say: found once for a build and the files that it plays. */
export class SpokenSceneFinder {
  readonly #found = new Map<string, Promise<Found>>()

  constructor(private readonly uses: SceneUses) {}

  async find(project: string): Promise<SpokenScenes> {
    const { number } = await this.uses.projects.compile(project)
    const build = keyOf([number, await readOverrides(this.uses.projects.get(project).dir)])
    // Others may be looking.
    const known = await this.#found.get(project)?.catch(() => undefined)
    if (known?.build === build && known.versions === (await versionsIn(known.scenes))) return known.scenes
    const finding = this.#look(project, build)
    this.#found.set(project, finding)
    return (await finding).scenes
  }

  async #look(projectId: string, build: string): Promise<Found> {
    const scenes = await this.uses.worker.ask("spoken-scenes", { projectId })
    return { build, versions: await versionsIn(scenes), scenes }
  }
}

/** Never the same while files are missing: they may come back. */
async function versionsIn(scenes: SpokenScenes): Promise<string> {
  const all = Object.values(scenes)
  if (!all.every(({ isWhole }) => isWhole)) return crypto.randomUUID()
  const paths = new Set(all.flatMap(({ clips }) => clips.map(({ path }) => path)))
  const versions = Array.from(paths, (path) =>
    isWebAddress(path) ? path : fileVersion(path).catch(ifUnreadable(null)),
  )
  return keyOf(await Promise.all(versions))
}

/**
 * Names what is heard: which stretches of which files, and when. Projects are copied and moved, so a file is known by its
 * bytes. How loud it is changes no word.
 */
export async function soundKey(clips: readonly AudioClip[]): Promise<string> {
  const parts = clips.filter(isAudible).map(async ({ path, track = 0, ...clip }) => {
    const file = isWebAddress(path) ? path : await contentId(await fileVersion(path))
    const times = [clip.at, clip.duration, clip.sourceStart, clip.rate].map((seconds) => round(seconds, 3))
    return [file, track, ...times].join(" ")
  })
  const heard = (await Promise.all(parts)).sort()
  return sha256(heard.join("\n")).slice(0, 16)
}

const isAudible = ({ volumeDb, volumeTrack }: AudioClip) =>
  volumeTrack ? volumeTrack.some(([, db]) => db > SILENT_DB) : volumeDb > SILENT_DB

const SILENT_DB = -60
