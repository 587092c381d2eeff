/*
 * Registers the calls by which windows ask about media. Most resolve a source name within its
 * project first, then pass the path to the function that does the work; those that keep results or
 * recordings also need the project's folder. Adding a recording is the one call that reports a
 * change back.
 */
import { isWebAddress } from "../../shared/media/src-name"
import type { Calls } from "../../shell/shell"
import { installFrameIpc } from "./frames/frame-readers"
import { probe } from "./probe"
import { mediaStamps, resolveMedia } from "./serve/resolve-media"
import { saveRecording } from "./sound/recording"
import type { Sources } from "./sources"
import { syncOffset } from "./sync/sync-offset"
import { clipPeaks, clipThumbnail } from "./timeline/clip-media"
import { cacheDir } from "./timeline/media-cache"

/** What windows ask about media. `assetsChanged` hears of a project that got a new file. */
export function installMediaIpc(
  calls: Pick<Calls, "handle">,
  sources: Sources,
  assetsChanged: (project: string) => void,
): void {
  const dirOf = (project: string) => sources.projects.get(project).dir
  installFrameIpc(calls)

  calls.handle("media:resolve", (_caller, project: string | undefined, src: string) =>
    resolveMedia(sources, project, src),
  )
  calls.handle("media:stamps", (_caller, project: string | undefined, srcs: string[]) =>
    mediaStamps(sources, project, srcs),
  )
  // Web addresses are passed on here too, unlike for peaks and thumbnails.
  calls.handle("media:probe", async (_caller, project: string | undefined, src: string) =>
    probe(await sources.resolveSrc(project, src)),
  )
  calls.handle("media:peaks", async (_caller, project: string, src: string, perSecond?: number) => {
    const path = await sources.resolveSrc(project, src)
    // Null tells the window that there are no peaks for a source on the web; thumbnails answer
    // alike.
    return isWebAddress(path) ? null : clipPeaks(dirOf(project), path, perSecond)
  })
  calls.handle("media:thumb", async (_caller, project: string, src: string, time: number, height?: number) => {
    const path = await sources.resolveSrc(project, src)
    return isWebAddress(path) ? null : clipThumbnail(dirOf(project), path, time, height)
  })
  calls.handle("media:sync", async (_caller, project: string, reference: string, clip: string) => {
    // The results keep the order of the names, whichever is resolved first, so the reference stays
    // the target.
    const [target, synced] = await Promise.all([reference, clip].map((src) => sources.resolveSrc(project, src)))
    return syncOffset(target!, synced!, cacheDir(dirOf(project), "sync"))
  })
  calls.handle("project:add-recording", async (_caller, project: string, bytes: Uint8Array) => {
    const take = await saveRecording(dirOf(project), bytes)
    // Comes after the save, so a recording that fails to be written announces nothing.
    assetsChanged(project)
    return take
  })
}
