// The media file that an agent names.

import { basename } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { heardTrack, type ProbeResult, type ProbeTrack } from "../../shared/media/probe"
import { exists } from "../files/paths"
import { probe } from "../media/probe"
import { requireProject } from "../projects/known-project"
import type { Projects } from "../projects/projects"
import { assetOfflineSentence } from "./resolve-media"
import type { Sources } from "./sources"

/** What finding the files that agents name takes. */
export interface MediaPlaces {
  projects: Pick<Projects, "get">
  sources: Pick<Sources, "resolveSrc" | "records">
}

interface MediaArguments {
  path: string
  /**
   * Without it, a file that isn't there is reported as a wrong path, since the records are asked
   * only within a project.
   */
  projectId?: string
}

export interface OpenedMedia {
  file: string
  probed: ProbeResult
  track: ProbeTrack
  /** Seconds; 0 when the file doesn't say. */
  duration: number
}

/** The absolute path of an existing file on this machine. */
export async function localMedia(
  { projects, sources }: MediaPlaces,
  { path, projectId }: MediaArguments,
): Promise<string> {
  const project = projectId && requireProject(projects, projectId).id
  const file = await sources.resolveSrc(project, path)
  // Has to come before the look at the disk, which would report a URL as a missing file.
  if (/^https?:/i.test(file)) {
    throw invalidInput(
      `${path} is a URL, and this tool reads local files. Fetch it with media_download first, then pass the path it returns.`,
    )
  }
  if (await exists(file)) return file
  // Asked only once the file isn't found: an asset on record as offline needs the user, while a
  // wrong path is something the agent can correct.
  const asset = project ? await sources.records?.offline(project, path, file) : undefined
  throw new Failure(
    "not-found",
    asset
      ? `${assetOfflineSentence(asset)} Tell the user; it cannot be read until then.`
      : `There is no file at ${file}. Check the path, or list the project's assets folder.`,
  )
}

export async function openVideo(
  places: MediaPlaces,
  given: MediaArguments,
  signal: AbortSignal,
): Promise<OpenedMedia & { rate: number }> {
  const opened = await open(places, given, signal, "video")
  // Catches two cases: no video track at all, and a file that has one but was probed as another
  // type.
  if (opened?.probed.type !== "video") {
    throw invalidInput(`${basename(given.path)} has no video. Use media_waveform for its sound.`)
  }
  // A rate of 0 counts as unknown too, which `??` would let through: 0 gives 30, 23.976 stays.
  return { ...opened, rate: opened.track.fps || 30 }
}

export async function openAudio(places: MediaPlaces, given: MediaArguments, signal: AbortSignal): Promise<OpenedMedia> {
  const opened = await open(places, given, signal, "audio")
  if (!opened) {
    throw invalidInput(`${basename(given.path)} has no audio track. Use media_probe to see what it holds.`)
  }
  return opened
}

/**
 * Returns nothing where the track is lacking, so that each caller can name the tool that fits
 * instead.
 */
async function open(
  places: MediaPlaces,
  given: MediaArguments,
  signal: AbortSignal,
  type: "video" | "audio",
): Promise<OpenedMedia | undefined> {
  const file = await localMedia(places, given)
  const probed = await probe(file, signal)
  // For video the first such track counts; for sound, `heardTrack` chooses among them.
  const track = type === "audio" ? heardTrack(probed.tracks) : probed.tracks.find((track) => track.type === type)
  // Damage matters only when it leaves no track to use: a damaged file whose track was found still
  // opens. Thrown here, the reason reaches the agent before a caller can say that the track
  // doesn't exist.
  if (!track && probed.damage) throw invalidInput(`${basename(given.path)} can't be read. ${probed.damage.reason}`)
  return track && { file, probed, track, duration: probed.duration ?? 0 }
}
