import type { Stats } from "node:fs"
import { realpath, stat } from "node:fs/promises"
import { basename } from "node:path"
import { Failure, invalidInput } from "../../shared/failure"
import { type AssetKind, type AssetProbe, assetProbe } from "../../shared/media/assets"
import {
  heardPlace,
  heardTrack,
  isMatroska,
  type ProbeResult,
  type ProbeTrack,
  runUpOf,
} from "../../shared/media/probe"
import type { ResolvedInfo, ResolvedMedia } from "../../shared/media/resolved-media"
import { isWebAddress, parseAddress } from "../../shared/media/src-name"
import type { Stamp } from "../../shared/media/stamp"
import { cannotBe } from "../files/app-state/trouble"
import { isMissing } from "../files/if-missing"
import { probe } from "../media/probe"
import { knownMedia } from "./known-media"
import { OfflineSource } from "./library-file"
import { framesIn, mediaStamp } from "./media-stamp"
import type { OfflineAsset, Sources } from "./sources"

/** What a src names and what that is, as every window that plays it needs to know. */
export async function resolveMedia(sources: Sources, project: string | undefined, src: string): Promise<ResolvedMedia> {
  let abs: string
  try {
    abs = await sources.resolveSrc(project, src)
  } catch (error) {
    return lastKnown(sources, project, src, error)
  }
  if (isWebAddress(abs)) return { abs, info: { type: "remote" } }
  let file: Stats
  try {
    file = await stat(abs)
  } catch (error) {
    return offlineAsset(sources, project, src, abs, error)
  }
  const stamp = await mediaStamp(abs)
  if (file.isDirectory()) return { abs, stamp, info: await sequenceInfo(abs) }
  const probed = await probe(abs)
  if (project && parseAddress(src)) await noteLibraryFile(sources, project, src, probed).catch(() => {})
  // A Lottie file's pictures lie beside the file itself, not beside a link to it.
  return { abs: probed.type === "lottie" ? await realpath(abs) : abs, stamp, info: infoOf(probed) }
}

/** The stamps of sources as their files are now; null for one without a file, none for what comes from the web. */
export async function mediaStamps(
  sources: Sources,
  project: string | undefined,
  srcs: readonly string[],
): Promise<Record<string, Stamp>> {
  const stamps = srcs.map(async (src): Promise<[string, Stamp] | undefined> => {
    try {
      const abs = await sources.resolveSrc(project, src)
      return isWebAddress(abs) ? undefined : [src, await mediaStamp(abs)]
    } catch {
      return [src, null]
    }
  })
  return Object.fromEntries((await Promise.all(stamps)).filter((entry) => entry !== undefined))
}

function infoOf({ type, format, damage, duration, width, height, fps, tracks }: ProbeResult): ResolvedInfo {
  const video = tracks.find((track) => track.type === "video")
  const audio = heardTrack(tracks)
  const runUp = runUpOf(format, tracks)
  return {
    type,
    damage,
    duration,
    width,
    height,
    hasAudio: audio !== undefined,
    audioChannels: audio?.channels,
    audioTrack: heardPlace(tracks) || undefined,
    hasVideo: video !== undefined,
    fps: video?.fps ?? fps,
    nominalFps: video?.nominalFps,
    firstFrame: (video && audio && Math.max(0, video.firstTimestamp - audio.firstTimestamp - runUp)) || undefined,
    clockStart:
      (video && isMatroska(format) && Math.min(...tracks.map((track) => track.firstTimestamp)) + runUp) || undefined,
    playsOtherwise: video && (isBright(video) || isRgb(video) || waitsForSound(format, video, audio)),
  }
}

/** Its light has to be brought to the scene's, which no player does as the export does. */
const isBright = ({ otherColours }: ProbeTrack) => otherColours === "hlg" || otherColours === "pq"

/** Some screen recorders write red, green and blue as they are, which players take for brightness and colour. */
const isRgb = ({ colorSpace }: ProbeTrack) => colorSpace === "gbr"

/** Of such files browsers show nothing before their sound begins. */
function waitsForSound(format: string | null, video: ProbeTrack, audio = video): boolean {
  return isMatroska(format) && audio.firstTimestamp - video.firstTimestamp > LATE_SOUND_S
}

/** As much is usual, and nobody sees it. */
const LATE_SOUND_S = 0.1

async function sequenceInfo(folder: string): Promise<ResolvedInfo> {
  const frameFiles = await framesIn(folder)
  if (frameFiles.length === 0) throw invalidInput(`${basename(folder)} is a folder with no numbered frames`)
  return { type: "sequence", hasAudio: false, frames: frameFiles.length, frameFiles }
}

async function noteLibraryFile(sources: Sources, project: string, src: string, probed: ProbeResult): Promise<void> {
  const { type } = probed
  if (type !== "video" && type !== "audio" && type !== "image") return
  const { dir } = sources.projects.get(project)
  await knownMedia.note(dir, { [src]: { kind: type, probed: assetProbe(type, probed) } })
}

/** A library file that went away keeps its clips' length and sound for the project that used it. */
async function lastKnown(
  sources: Sources,
  project: string | undefined,
  src: string,
  error: unknown,
): Promise<ResolvedMedia> {
  if (!project || !(error instanceof OfflineSource)) throw error
  const known = await knownMedia.get(sources.projects.get(project).dir, src)
  if (!known) throw error
  return { abs: error.path, offline: error.message, info: offlineInfo(known.kind, known.probed) }
}

async function offlineAsset(
  sources: Sources,
  project: string | undefined,
  src: string,
  abs: string,
  error: unknown,
): Promise<ResolvedMedia> {
  const asset = project ? await sources.records?.offline(project, src, abs) : undefined
  if (!asset) throw isMissing(error) ? new Failure("not-found", `File not found: ${abs}`) : error
  const offline = isMissing(error)
    ? assetOfflineSentence(asset)
    : `${asset.path} is offline: ${asset.source} ${cannotBe("read", error)}. See that its disk is connected and that you may read it.`
  return { abs, offline, info: offlineInfo(asset.kind, asset.probed) }
}

export function assetOfflineSentence({ path, source }: Pick<OfflineAsset, "path" | "source">): string {
  return `${path} is offline: ${source} was moved, renamed or deleted. Relink it (Project panel, right-click it, Relink...) or put the file back.`
}

function offlineInfo(kind: AssetKind, { duration, width, height, hasAudio }: AssetProbe = {}): ResolvedInfo {
  return {
    type: kind === "video" || kind === "audio" || kind === "image" ? kind : "other",
    duration: kind === "image" ? undefined : duration,
    width,
    height,
    hasAudio: kind === "audio" || hasAudio === true,
    hasVideo: kind === "video",
  }
}
