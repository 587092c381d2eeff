import { readFile, stat } from "node:fs/promises"
import { basename, extname, isAbsolute, join, relative, resolve, sep } from "node:path"
import { appEnv } from "../../shared/env"
import { Failure, invalidInput } from "../../shared/failure"
import { validTime } from "../../shared/plan/publish-date"
import { checkYouTubeFile, type Problem, YOUTUBE } from "../../shared/publish/checks"
import { readYouTubeDraft } from "../../shared/publish/draft"
import { effectiveDraft, waitingVideo } from "../../shared/publish/schedule"
import type { Dialogs, System } from "../../shell/shell"
import type { Exporter } from "../export/exporter"
import { ownFile } from "../files/own-files"
import { writeFileAtomic } from "../files/write-file"
import type { Projects } from "../projects/projects"
import type { Workspaces } from "../workspaces/workspaces"
import {
  deletePublishPreset,
  notPublishable,
  publishPresets,
  savePublishPreset,
  saveYouTubeDraft,
  youtubeDraftOf,
} from "./drafts"
import { readRecords, recordsOf, samePublished } from "./records"
import { mediaFacts, type Social } from "./social"
import { thumbnailProblems } from "./youtube/runner"

const IMAGE_MAX = 10 * 1024 ** 2
const FRAME_NAME_MAX = 80

interface PublishRequest {
  projectId: string
  sceneId?: string
  platform: string
  draft: unknown
  file?: string
  exportJobId?: string
  /** A waiting video whose place the new one takes. */
  replace?: string
}

interface Uses {
  social: Social
  projects: Projects
  workspaces: Workspaces
  exporter: Exporter
}

const text = (value: unknown) => (typeof value === "string" ? value : "")

/** Connected accounts and publishing. Only people publish: no tool of agents leads here. */
export function publishHandlers(
  { social, projects, workspaces, exporter }: Uses,
  shell: { dialogs: Dialogs; system: System },
) {
  const dirOf = (project: unknown) => projects.get(text(project)).dir
  const timeOf = (project: unknown) => workspaces.publishTime(workspaces.of(text(project))?.id ?? "")

  return {
    "social:state": () => social.state(),
    "social:connect": (platform: string) => {
      if (platform !== "youtube") throw new Failure("unsupported", `Pelmor cannot connect ${platform} yet.`)
      return social.connect(platform)
    },
    "social:cancel": () => social.cancelConnect(),
    "social:disconnect": (platform: string) => {
      if (platform !== "youtube") throw new Failure("unsupported", `Pelmor cannot connect ${platform} yet.`)
      return social.disconnect(platform)
    },
    "social:open-profile": async () => {
      const url = (await social.store.get("youtube"))?.profile.url
      if (url) await shell.system.openAddress(url)
    },

    /** The makers' site has the guide that failures point to. */
    "publish:site": () => appEnv("SITE_URL") ?? null,
    "publish:youtube-options": (fresh?: boolean) => {
      const { region } = new Intl.Locale(Intl.DateTimeFormat().resolvedOptions().locale)
      return social.youtubeOptions(region ?? "US", fresh === true)
    },
    "publish:check-file": async (project: string, file: string) => {
      const dir = dirOf(project)
      const facts = await mediaFacts(text(file)).catch(() => null)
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

    "publish:schedule": async (project: string) => ({
      plan: (await projects.plan(text(project))) ?? {},
      publishTime: await timeOf(project),
    }),
    "publish:set-schedule": async (project: string, publishAt: string, time?: string, reopen?: boolean) => {
      const plan = await projects.setPlan(text(project), {
        publishAt: text(publishAt),
        ...(reopen === true && { stage: "ready" }),
      })
      const workspace = workspaces.of(text(project))
      if (validTime(time) && workspace) await workspaces.setPublishTime(workspace.id, time)
      return plan
    },
    "publish:reschedule": (project: string, postId: string) => social.reschedule(text(project), text(postId)),

    "publish:start": async (request: PublishRequest) => {
      const { projectId, sceneId, platform, exportJobId, replace } = Object(request) as PublishRequest
      if (platform !== "youtube") throw notPublishable(platform)
      const connection = await social.store.get("youtube")
      if (!connection) {
        throw new Failure(
          "unavailable",
          "No YouTube channel is connected. Connect one in Settings > Connected Accounts.",
        )
      }
      const dir = dirOf(projectId)
      const job = exportJobId ? exporter.queue.jobs.get(exportJobId) : undefined
      if (exportJobId && !job) throw new Failure("not-found", "That export is no longer in the queue.")
      const file = job?.path ?? text(request.file)
      if (!file) throw invalidInput("Choose the file to publish.")

      const given = readYouTubeDraft(request.draft)
      const draft = effectiveDraft(given, await projects.plan(projectId), await timeOf(projectId))
      if (draft.thumbnail) draft.thumbnail = resolve(dir, draft.thumbnail)
      const { id, name } = connection.profile
      const earlier = replace ? (await recordsOf(dir)).filter(({ postId }) => postId === replace) : []
      const waiting = waitingVideo(earlier, Date.now())
      const replaces = waiting?.account.id === id ? waiting : undefined
      const kept = replace && !replaces ? [keptNote(earlier[0]?.title, waiting?.account.name)] : []
      return social.publisher.start({
        platform,
        projectId,
        ...(sceneId && { sceneId: text(sceneId) }),
        file,
        ...(exportJobId && { exportJobId }),
        draft,
        account: { id, name },
        ...(replaces && { replaces }),
        notes: kept,
      })
    },
    "publish:list": () => social.publisher.list(),
    "publish:cancel": (job: string) => social.publisher.cancel(text(job)),
    "publish:dismiss": (job: string) => social.publisher.dismiss([text(job)]).length > 0,
    "publish:retry": (job: string) => social.publisher.retry(text(job)),
    "publish:records": (project: string) => readRecords(dirOf(project)),

    "publish:draft": (project: string, scene: string, ...draft: unknown[]) =>
      draft.length > 0 && draft[0] !== undefined
        ? saveYouTubeDraft(dirOf(project), text(scene), draft[0])
        : youtubeDraftOf(dirOf(project), text(scene)),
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
      const name = (text(given) || "thumbnail").replace(/[/\\:*?"<>|]+/g, "-").slice(0, FRAME_NAME_MAX)
      const path = await ownFile(dir, join("thumbnails", `${name}.jpg`))
      await writeFileAtomic(path, image)
      return keptName(dir, path)
    },
    "publish:image": async (project: string, name: string) => {
      const path = resolve(dirOf(project), text(name))
      const type = { ".png": "png", ".jpg": "jpeg", ".jpeg": "jpeg" }[extname(path).toLowerCase()]
      const file = await stat(path).catch(() => undefined)
      if (!type || !file?.isFile() || file.size > IMAGE_MAX) return null
      return `data:image/${type};base64,${(await readFile(path)).toString("base64")}`
    },
  }
}

/** An image in the project moves with it. */
function keptName(dir: string, path: string): string {
  const within = relative(dir, path)
  return within.startsWith("..") || isAbsolute(within) ? path : within.split(sep).join("/")
}

function keptNote(title: string | undefined, channel: string | undefined): string {
  const which = title ? ` "${title}"` : ""
  const why = channel
    ? `is on the channel "${channel}", which is not the connected one`
    : "was no longer waiting on YouTube (it went public, or was deleted)"
  return `The earlier scheduled video${which} ${why}, so Pelmor kept it and this cut is a separate video.`
}
