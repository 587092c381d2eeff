import { stat } from "node:fs/promises"
import { resolve } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { readYouTubeDraft, type YouTubeDraft } from "../../shared/publish/draft"
import type { PublishJobView, PublishRecord } from "../../shared/publish/job"
import { effectiveDraft, heldVideo } from "../../shared/publish/schedule"
import { type CutHost, currentExport, exportOfCut } from "../export/current-export"
import { ifMissing } from "../files/if-missing"
import { videoPlan } from "./dates/dates"
import { notPublishable, youtubeDraftOf } from "./drafts"
import type { Publishing } from "./publishing"
import { isOver, type OwnVideo, partsOf, withStepsToDo } from "./queue/job"
import { recordsOf } from "./records"

// How a publish begins, the first time and each time after it failed: with the cut as it is now, and as the form says now.

export interface PublishHost extends CutHost {
  publishing: Publishing
}

export interface PublishRequest {
  projectId: string
  sceneId?: string
  platform: string
  draft: unknown
  /** The scene as it is now, exported first unless a file holds it already. */
  film?: { path?: string; allowOffline?: boolean }
  /** Or a file that is sent as it is. */
  file?: string
  exportJobId?: string
  /** The waiting videos whose place the new one takes. */
  replace?: string[]
  /** Or the one that has this film already, and goes out as the form says. */
  video?: string
}

/** A video that waits for its time, and whether it is the film as it is now. */
export type HeldVideo = PublishRecord & { isThisCut: boolean }

/** YouTube is asked, as much can have happened since. `file` is what would be sent in place of the film. */
export async function heldVideosFor(
  host: PublishHost,
  projectId: string,
  sceneId: string,
  file?: string,
): Promise<HeldVideo[]> {
  const held = await host.publishing.heldVideos(projectId, sceneId)
  if (held.length === 0) return []
  const path = file ?? (await currentExport(host, projectId, sceneId))?.path
  const size = path && (await stat(path).catch(ifMissing(undefined)))?.size
  return held.map((video) => ({ ...video, isThisCut: video.file === path && video.size === size }))
}

const text = (value: unknown) => (typeof value === "string" ? value : "")

export async function startPublish(host: PublishHost, given: PublishRequest): Promise<PublishJobView> {
  const { publishing, projects, exporter } = host
  const request = Object(given) as PublishRequest
  const { sceneId, platform, exportJobId, replace, film } = request
  if (platform !== "youtube") throw notPublishable(platform)
  const connection = await publishing.connected()
  const { id: projectId, dir } = projects.get(text(request.projectId))
  const draft = await draftToSend(host, projectId, dir, sceneId, readYouTubeDraft(request.draft))
  const { id, name } = connection.profile
  const earlier = Array.isArray(replace) ? (await recordsOf(dir)).filter(({ postId }) => replace.includes(postId)) : []
  const isGoing = (video: PublishRecord) => heldVideo([video]) !== undefined && video.account.id === id
  const replaces = earlier.filter(isGoing)
  const there = request.video && (await recordsOf(dir)).find((video) => video.postId === request.video)
  if (there && isGoing(there)) {
    const known = publishing.publisher.videoOf(there.postId)
    const video = known ?? asRecorded(there, draft)
    const { file } = there
    return publishing.publisher.start({
      ...{ platform, projectId, dir, draft, account: { id, name }, file, video: withStepsToDo(video, draft) },
      ...(sceneId && { sceneId: text(sceneId) }),
      replaces: replaces.filter(({ postId }) => postId !== there.postId),
      notes: known ? [] : ["Its description, tags and category stay as they are on YouTube."],
    })
  }

  const job = exportJobId ? exporter.queue.jobs.get(exportJobId) : undefined
  if (exportJobId && !job) throw new Failure("not-found", "That export is no longer in the queue.")
  if (film && !sceneId) throw invalidInput("Choose the scene to publish.")
  const source = film
    ? await fileOfFilm(host, projectId, sceneId!, film)
    : { file: job?.path ?? text(request.file), ...(job && { exportJobId, film: {} }) }
  if (!source.file) throw invalidInput("Choose the file to publish.")
  return publishing.publisher.start({
    ...{ platform, projectId, dir, draft, account: { id, name }, ...source },
    ...(sceneId && { sceneId: text(sceneId) }),
    ...(replaces.length > 0 && { replaces }),
    notes: earlier.filter((video) => !isGoing(video)).map(keptNote),
  })
}

/** What a project remembers of a video: the rest stays on YouTube as it is. */
function asRecorded(record: PublishRecord, draft: YouTubeDraft): OwnVideo {
  const { postId, url, size, title, visibility, publishAt, privacy } = record
  const details = { ...draft, title, visibility, publishAt }
  return { postId, url, size, details, privacy, keptPublishAt: publishAt, steps: [] }
}

/** Publishes again what failed or was canceled. */
export async function retryPublish(host: PublishHost, id: string): Promise<PublishJobView> {
  const { publishing, projects } = host
  const job = publishing.publisher.get(id)
  // Without its project there is nothing that could have been said since.
  if (!job || !isOver(job) || !projects.ids().includes(job.projectId)) return publishing.publisher.retry(id)
  const { projectId, sceneId, file, left, now } = job
  const { dir } = projects.get(projectId)
  const said = sceneId === undefined ? null : await youtubeDraftOf(dir, sceneId)
  const draft = said ? await draftToSend(host, projectId, dir, sceneId, said) : job.draft
  const lost = now.state === "failed" ? now.lost : undefined
  // A video that is up needs no file any more.
  const isUp = now.state === "failed" && partsOf(job).video !== undefined && !left && !lost
  const film = job.film ?? (partsOf(job).exportJobId ? {} : undefined)
  if (!film || sceneId === undefined || isUp) return publishing.publisher.retry(id, { draft })
  // A file that YouTube can't play isn't sent a second time.
  const source = await fileOfFilm(host, projectId, sceneId, { ...film, path: file }, lost === "unplayable")
  return publishing.publisher.retry(id, { draft, source })
}

async function fileOfFilm(
  host: PublishHost,
  projectId: string,
  scene: string,
  film: PublishRequest["film"] = {},
  isNew = false,
) {
  const { path, allowOffline } = film
  const job = await exportOfCut(host, projectId, scene, { path, allowOffline: allowOffline === true, isNew })
  return {
    file: job.path,
    ...(job.state === "done" ? { stamp: job.written } : { exportJobId: job.id }),
    film: allowOffline === true ? { allowOffline } : {},
  }
}

async function draftToSend(
  { publishing }: PublishHost,
  projectId: string,
  dir: string,
  sceneId: string | undefined,
  given: YouTubeDraft,
): Promise<YouTubeDraft> {
  const { plan, publishTime } = await videoPlan(publishing.dates, projectId, sceneId)
  const draft = effectiveDraft(given, plan, publishTime)
  return draft.thumbnail ? { ...draft, thumbnail: resolve(dir, draft.thumbnail) } : draft
}

function keptNote(video: PublishRecord): string {
  const why = heldVideo([video])
    ? `is on the channel "${video.account.name}", which is not the connected one`
    : "was no longer waiting on YouTube (it went public, or was deleted)"
  return `The earlier scheduled video "${video.title}" ${why}, so Pelmor kept it and this cut is a separate video.`
}
