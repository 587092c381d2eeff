/*
 * Answers questions about media by first turning a project and a src into a path or web address,
 * then passing that to the code that measures, draws or compares. Peaks and thumbnails are given
 * up for web addresses, with null. The recording handlers work on the project's folder instead,
 * and those that may add a file to the library report the project through the callback once the
 * file is saved.
 */
import type { SoundBlock } from "../../../shared/media/sound-block"
import { isWebAddress } from "../../../shared/media/src-name"
import { openFor } from "../../calls/film-reader"
import { fileVersion } from "../../files/content/file-version"
import { holesOf } from "../../media/holes"
import { cacheFolder } from "../../media/media-cache"
import { probe } from "../../media/probe"
import { dropTake, keepTake, recoverTakes, saveRecording } from "../../media/sound/recording"
import { soundBlock } from "../../media/sound/sound-blocks"
import { syncOffset } from "../../media/sync/sync-offset"
import { clipPeaks } from "../../media/timeline/clip-peaks"
import { clipThumbnail } from "../../media/timeline/clip-pictures"
import { filmsAmong } from "../films-among"
import { mediaStamps, resolveMedia } from "../resolve-media"
import type { Sources } from "../sources"

/** What windows ask about media. `assetsChanged` hears of a project that got a new file. */
export function mediaHandlers(sources: Sources, assetsChanged: (project: string) => void) {
  // Looks the folder up anew at each call. Keeping the result would break the second try in
  // add-recording, which relies on seeing a renamed folder.
  const dirOf = (project: string) => sources.projects.get(project).dir

  return {
    "media:resolve": async (project: string | undefined, src: string, reader?: string) => {
      // A web address is returned as it is, because openFor is given only paths on this machine.
      const media = await resolveMedia(sources, project, src)
      if (isWebAddress(media.abs)) return media
      const abs = await openFor(reader, media.abs)
      // What belongs to a Lottie file lies beside it.
      return media.info.type === "lottie" ? media : { ...media, abs }
    },
    "media:stamps": (project: string | undefined, srcs: string[]) => mediaStamps(sources, project, srcs),
    "media:probe": async (project: string | undefined, src: string) => probe(await sources.resolveSrc(project, src)),
    "media:holes": async (path: string) => holesOf(await fileVersion(path)),
    "media:films": (paths: string[], most: number) => filmsAmong(paths, most),
    "media:peaks": async (project: string, src: string, perSecond?: number) => {
      const path = await sources.resolveSrc(project, src)
      return isWebAddress(path) ? null : clipPeaks(dirOf(project), path, perSecond)
    },
    "media:thumb": async (
      project: string,
      src: string,
      time: number,
      height?: number,
      spare?: [earlyS: number, lateS: number],
    ) => {
      const path = await sources.resolveSrc(project, src)
      return isWebAddress(path) ? null : clipThumbnail(dirOf(project), path, time, height, spare)
    },
    "media:sound": async (project: string | undefined, src: string, block: SoundBlock) =>
      soundBlock(await sources.resolveSrc(project, src), block),
    "media:sync": async (project: string, reference: string, clip: string) => {
      // Promise.all keeps the order of its input, so target belongs to the reference and synced to
      // the clip, whichever resolves first.
      const [target, synced] = await Promise.all([reference, clip].map((src) => sources.resolveSrc(project, src)))
      return syncOffset(target!, synced!, await cacheFolder(dirOf(project), "sync"))
    },
    "project:add-recording": async (project: string, bytes: Uint8Array, earlyS = 0) => {
      // Remembered from before the save, so that the error handler can tell a renamed folder from
      // any other failure. If the folder was "before" and is now "after", the take is saved once
      // more; if it is unchanged, the error goes to the caller.
      const dir = dirOf(project)
      const take = await saveRecording(dir, bytes, earlyS).catch((error) => {
        // Nobody can speak it again: if the folder was renamed meanwhile, the take goes to where it is now.
        if (dirOf(project) === dir) throw error
        // There is no third try: if this one fails too, the handler rejects and assetsChanged is
        // not called.
        return saveRecording(dirOf(project), bytes, earlyS)
      })
      // Comes after the save, so whoever reads the assets on this call finds the take there.
      assetsChanged(project)
      return take
    },
    "project:keep-take": (project: string, take: string, bytes: Uint8Array) => keepTake(dirOf(project), take, bytes),
    "project:drop-take": (project: string, take: string) => dropTake(dirOf(project), take),
    "project:recover-takes": async (project: string) => {
      const saved = await recoverTakes(dirOf(project))
      // When nothing was recovered the library is unchanged, and nobody needs to read it again.
      if (saved.length > 0) assetsChanged(project)
      return saved
    },
  }
}
