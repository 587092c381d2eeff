/*
 * Probes the files of a timeline side by side and collects size, rate, sound and start timecode by
 * path. A missing file has no entry in the map, so its readers must cope with a path without
 * facts.
 */
import { standardRate } from "../../../shared/frame-rate"
import { heardTrack } from "../../../shared/media/probe"
import { ifMissing } from "../../files/if-missing"
import { probe } from "../../media/probe"
import { dropFrameLabel, isDropFrameRate, timecodeSeconds } from "./timecode"
import type { FactsByPath, SourceFacts } from "./timeline/source"

/** What a timeline says about its files. One that isn't there is linked without. */
export async function sourceFacts(paths: Iterable<string>): Promise<FactsByPath> {
  const facts = new Map<string, SourceFacts>()
  const read = async (path: string) => {
    const found = await factsOf(path).catch(ifMissing(undefined))
    if (found) facts.set(path, found)
  }
  // The set keeps a file that several clips use from being probed more than once.
  await Promise.all([...new Set(paths)].map(read))
  return facts
}

async function factsOf(path: string): Promise<SourceFacts> {
  const { tracks, tags, duration, width, height } = await probe(path)
  const video = tracks.find(({ type }) => type === "video")
  const audio = heardTrack(tracks)
  const fps = standardRate(video?.fps) ?? standardRate(video?.nominalFps)
  const label = tags?.timecode?.trim()
  // Without a readable label or a rate this is undefined, and the label is then left out as well.
  const timecode = timecodeSeconds(label, fps)
  // dropFrame is true or undefined, never false.
  return {
    duration,
    width: video?.width ?? width,
    height: video?.height ?? height,
    fps,
    sampleRate: audio?.sampleRate,
    channels: audio?.channels,
    timecode,
    timecodeLabel: timecode === undefined ? undefined : label,
    dropFrame: (fps && label && isDropFrameRate(fps) && dropFrameLabel(label)) || undefined,
  }
}
