import { extname } from "node:path"
import type { MediaFacts } from "../../shared/publish/checks"
import { probe } from "../media/probe"

/** What the checks of a publish ask of a file. */
export async function mediaFacts(file: string): Promise<MediaFacts> {
  const { size, type, duration, tracks, damage } = await probe(file)
  const picture = tracks.find((track) => track.type === "video" && track.width)
  return {
    size,
    ...(duration && { duration }),
    width: picture?.width,
    height: picture?.height,
    container: extname(file).slice(1).toLowerCase(),
    hasVideo: type === "video" && picture !== undefined,
    hasAudio: tracks.some((track) => track.type === "audio"),
    ...(damage && { damage: damage.reason }),
  }
}
