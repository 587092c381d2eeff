import { readFile, stat } from "node:fs/promises"
import { basename, extname, join, resolve } from "node:path"
import { appEnv } from "../../shared/env"
import { safeName } from "../../shared/export/file-name"
import { Failure, invalidInput } from "../../shared/failure"
import { validPublishAt, validTime } from "../../shared/plan/publish-date"
import { checkYouTubeFile, type Problem, YOUTUBE } from "../../shared/publish/checks"
import { beginningOf } from "../../shared/text/beginning"
import type { Dialogs, System } from "../../shell/shell"
import { currentExport } from "../export/current-export"
import { ifMissing, ifUnreadable } from "../files/if-missing"
import { pathWithin } from "../files/paths"
import { ownFile } from "../files/project/own-files"
import { writeFileAtomic } from "../files/writing/write-file"
import type { AssetLibrary } from "../library/asset-library"
import type { Workspaces } from "../workspaces/workspaces"
import { creditsOf } from "./credits"
import { sayDate, videoPlan } from "./dates/dates"
import {
  deletePublishPreset,
  firstDraft,
  publishPresets,
  savePublishPreset,
  saveYouTubeDraft,
  youtubeDraftOf,
} from "./drafts"
import { mediaFacts } from "./media-facts"
import { readRecords, recordsOf, samePublished } from "./records"
import { heldVideosFor, type PublishHost, type PublishRequest, retryPublish, startPublish } from "./start"
import { thumbnailProblems } from "./youtube/runner"

const IMAGE_MAX = 10 * 1024 ** 2
const FRAME_NAME_MAX = 80

interface Uses extends PublishHost {
  workspaces: Workspaces
  assets: AssetLibrary
}

const text = (value: unknown) => (typeof value === "string" ? value : "")

/** Connected accounts and publishing. Only people publish: no tool of agents leads here. */
export function publishHandlers(host: Uses, shell: { dialogs: Dialogs; system: System }) {
  const { publishing, projects, workspaces } = host
  const dirOf = (project: unknown) => projects.get(text(project)).dir

  return {
    "social:state": () => publishing.state(),
    "social:connect": (platform: string) => {
      if (platform !== "youtube") throw new Failure("unsupported", `Pelmor cannot connect ${platform} yet.`)
      return publishing.connect(platform)
    },
    "social:cancel": () => publishing.cancelConnect(),
    "social:disconnect": (platform: string) => {
      if (platform !== "youtube") throw new Failure("unsupported", `Pelmor cannot connect ${platform} yet.`)
      return publishing.disconnect(platform)
    },
    "social:open-profile": async () => {
      const url = (await publishing.store.get("youtube"))?.profile.url
      if (url) await shell.system.openAddress(url)
    },

    /** The makers' site has the guide that failures point to. */
    "publish:site": () => appEnv("SITE_URL") ?? null,
    "publish:youtube-options": (fresh?: boolean) => {
      const { region } = new Intl.Locale(Intl.DateTimeFormat().resolvedOptions().locale)
      return publishing.youtubeOptions(region ?? "US", fresh === true)
    },
    "publish:check-file": async (project: string, file: string) => {
      const dir = dirOf(project)
      const facts = await mediaFacts(text(file)).catch(ifMissing(null))
      if (!facts) {
        const message = `Pelmor cannot read ${basename(text(file))}. Choose another file.`
        const problem: Problem = { field: "file", level: "error", message }
        return { facts, problems: [problem], published: [] }
      }
      const published = samePublished(await readRecords(dir), "youtube", file, facts.size)
      return { facts, problems: checkYouTubeFile(facts), published }
    },
    "publish:check-thumbnail": (project: string, name: string) =>
      thumbnailProblems(resolve(dirOf(project), text(name))),

    /** The project's plan, as it holds for the video of a scene. */
    "publish:schedule": (project: string, scene?: string) =>
      videoPlan(publishing.dates, projects.get(text(project)).id, text(scene)),
    /** `scenes` are all that the project has: each keeps its date when another one gets its own. */
    "publish:set-schedule": async (
      project: string,
      publishAt: string,
      time?: string,
      reopen?: boolean,
      scene?: string,
      scenes?: string[],
    ) => {
      const { id } = projects.get(text(project))
      const all = Array.isArray(scenes) ? scenes.map(text) : []
      if (!validPublishAt(publishAt)) throw invalidInput(`"${publishAt}" is not a publish date.`)
      await sayDate(publishing.dates, id, text(scene), publishAt, { scenes: all, reopen: reopen === true })
      const workspace = workspaces.of(id)
      if (validTime(time) && workspace) await workspaces.setPublishTime(workspace.id, time)
      return (await videoPlan(publishing.dates, id, text(scene))).plan
    },
    /** Moves the project's date, or that of one scene's video, with what waits on YouTube for it. */
    "publish:move-date": (project: string, publishAt: string | null, scene?: string) => {
      if (publishAt !== null && !validPublishAt(publishAt)) throw invalidInput(`"${publishAt}" is not a publish date.`)
      return publishing.moveDate(projects.get(text(project)).id, publishAt, scene)
    },
    "publish:reschedule": (project: string, postId: string) => publishing.reschedule(text(project), text(postId)),

    "publish:start": (request: PublishRequest) => startPublish(host, request),
    "publish:list": () => publishing.publisher.list(),
    "publish:cancel": (job: string) => publishing.publisher.cancel(text(job)),
    "publish:dismiss": (job: string) => publishing.publisher.dismiss([text(job)]).length > 0,
    "publish:retry": (job: string) => retryPublish(host, text(job)),
    "publish:records": (project: string) => recordsOf(dirOf(project)),
    "publish:held": (project: string, scene: string, file?: string) =>
      heldVideosFor(host, projects.get(text(project)).id, text(scene), file),

    "publish:draft": (project: string, scene: string, ...draft: unknown[]) =>
      draft.length > 0 && draft[0] !== undefined
        ? saveYouTubeDraft(dirOf(project), text(scene), draft[0])
        : youtubeDraftOf(dirOf(project), text(scene)),
    "publish:first-draft": (project: string, scene: string, isShort?: boolean) => {
      const { dir, name } = projects.get(text(project))
      return firstDraft(dir, text(scene), name, isShort === true)
    },
    "publish:credits": (project: string, scene: string) => creditsOf(host, projects.get(text(project)).id, text(scene)),
    /** The file that holds the scene as it is now; null where it has to be exported first. */
    "publish:current-film": async (project: string, scene: string) =>
      (await currentExport(host, text(project), text(scene)))?.path ?? null,
    "publish:presets": (project: string) => publishPresets(dirOf(project)),
    "publish:preset-save": (project: string, name: string, draft: unknown) =>
      savePublishPreset(dirOf(project), text(name), draft),
    "publish:preset-delete": (project: string, preset: string) => deletePublishPreset(dirOf(project), text(preset)),

    "publish:pick-video": async (project: string) => {
      const [file] = await shell.dialogs.open({
        pick: "file",
        title: "Choose a video to publish",
        startIn: join(dirOf(project), "exports"),
        filters: [{ name: "Videos", extensions: YOUTUBE.containers }],
      })
      return file ?? null
    },
    "publish:pick-thumbnail": async (project: string) => {
      const dir = dirOf(project)
      const filters = [{ name: "Images", extensions: YOUTUBE.thumbnailTypes }]
      const [file] = await shell.dialogs.open({ pick: "file", title: "Choose a thumbnail", startIn: dir, filters })
      return file ? keptName(dir, file) : null
    },
    "publish:save-frame": async (project: string, given: string, image: Uint8Array) => {
      const dir = dirOf(project)
      if (!(image instanceof Uint8Array)) throw invalidInput("The frame came without its picture. Try again.")
      const name = safeName(beginningOf(text(given) || "thumbnail", FRAME_NAME_MAX))
      const path = await ownFile(dir, join("thumbnails", `${name}.jpg`))
      await writeFileAtomic(path, image)
      return keptName(dir, path)
    },
    "publish:image": async (project: string, name: string) => {
      const path = resolve(dirOf(project), text(name))
      const type = { ".png": "png", ".jpg": "jpeg", ".jpeg": "jpeg" }[extname(path).toLowerCase()]
      const file = await stat(path).catch(ifUnreadable(undefined))
      if (!type || !file?.isFile() || file.size > IMAGE_MAX) return null
      return `data:image/${type};base64,${(await readFile(path)).toString("base64")}`
    },
  }
}

/** An image in the project moves with it. */
const keptName = (dir: string, path: string): string => pathWithin(dir, path) ?? path
