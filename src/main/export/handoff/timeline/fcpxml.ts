// FCPXML 1.10: one storyline with the lowest pictures, and everything else connected to what plays under it.

import { groupBy } from "../../../../shared/group-by"
import type { HandoffPlan } from "../../../../shared/handoff/plan"
import { round } from "../../../../shared/numbers"
import { addTimes, type FrameClock, type Rational, timeText } from "./clock"
import { type Lanes, laneClips, type PlacedClip } from "./lanes"
import { attributes } from "./markup"
import { describeSource, type FactsByPath, fileStem, fileUrl, type HandoffFile } from "./source"

/** An element's lines, without the margin that they get where they stand. */
type Lines = string[]

interface Asset {
  id: string
  source: HandoffFile
  /** The asset itself and, before it, its format if it has one. */
  resources: Lines[]
}

/** A clip of the storyline, or the gap between two. */
interface Item {
  f0: number
  f1: number
  clip?: PlacedClip
}

interface Connected {
  clip: PlacedClip
  /** From 1 above the storyline, from -1 below it. */
  lane: number
}

const COLORS = "1-1-1 (Rec. 709)"
const SILENCE_DB = -96

export function toFcpxml(plan: HandoffPlan, facts: FactsByPath): string {
  const lanes = laneClips(plan)
  const { clock, total } = lanes
  const { name, width, height, fps } = plan.scene
  const assets = listAssets(lanes, facts, fps)
  const assetOf = (clip: PlacedClip) => assets.get(assetKey(clip))!
  const format = element("format", {
    id: "r1",
    name: `Pelmor ${width}x${height}`,
    frameDuration: clock.time(1),
    width,
    height,
    colorSpace: COLORS,
  })
  const settings = {
    format: "r1",
    duration: clock.time(total),
    tcStart: "0s",
    tcFormat: "NDF",
    audioLayout: "stereo",
    audioRate: "48k",
  }
  const sequence = element("sequence", settings, [element("spine", {}, storyline(lanes, assetOf))])
  const event = element("event", { name: "Pelmor" }, [element("project", { name }, [sequence])])
  return [
    `<?xml version="1.0" encoding="UTF-8"?>`,
    `<!DOCTYPE fcpxml>`,
    `<fcpxml version="1.10">`,
    `  <resources>`,
    ...[format, ...[...assets.values()].flatMap(({ resources }) => resources)].flat().map((line) => `      ${line}`),
    `  </resources>`,
    ...element("library", {}, [event]).map((line) => `  ${line}`),
    `</fcpxml>`,
    "",
  ].join("\n")
}

/** One for each file, and another where the file also serves as a still. */
function listAssets({ pictures, sounds }: Lanes, facts: FactsByPath, sceneFps: number): Map<string, Asset> {
  const clips = [...pictures, ...sounds].flat().sort((a, b) => a.f0 - b.f0)
  let resources = 1
  const nextId = () => `r${++resources}`
  const assets = new Map<string, Asset>()
  for (const [key, uses] of groupBy(clips, assetKey)) {
    assets.set(key, makeAsset(describeSource(uses, facts, sceneFps), nextId))
  }
  return assets
}

const assetKey = ({ kind, path }: PlacedClip) => `${kind === "image" ? "still" : "moving"} ${path}`

function makeAsset(source: HandoffFile, nextId: () => string): Asset {
  const { path, facts, clock, hasVideo, hasAudio, start, frames } = source
  const id = nextId()
  const look = formatOf(source)
  const format = look && nextId()
  const sound = hasAudio && {
    hasAudio: 1,
    audioSources: 1,
    audioChannels: facts.channels ?? 2,
    audioRate: facts.sampleRate ?? 48000,
  }
  const about = { id, name: fileStem(path), start: clock.time(start), duration: clock.time(frames) }
  const file = element("media-rep", { kind: "original-media", src: fileUrl(path) })
  const asset = element("asset", { ...about, hasVideo: hasVideo ? 1 : undefined, ...sound, format }, [file])
  return {
    id,
    source,
    resources: look ? [element("format", { id: format, ...look, colorSpace: COLORS }), asset] : [asset],
  }
}

function formatOf({ facts, clock, isStill, hasVideo }: HandoffFile) {
  const { width, height, fps } = facts
  const size = width && height ? { width, height } : undefined
  if (isStill) return { name: "FFVideoFormatRateUndefined", ...size }
  return hasVideo && size ? { frameDuration: fps ? clock.time(1) : undefined, ...size } : undefined
}

/** The lowest pictures with the gaps between them, each with what is connected to it. */
function storyline(lanes: Lanes, assetOf: (clip: PlacedClip) => Asset): Lines[] {
  const { clock } = lanes
  const connected = connectedClips(lanes)
  return storyItems(lanes).map(({ f0, f1, clip }) => {
    const start = clip ? sourceStart(clip, assetOf(clip).source) : clock.rat(0)
    const others = connected
      .filter((other) => other.clip.f0 >= f0 && other.clip.f0 < f1)
      .map(({ clip: other, lane }) => {
        // Counted on the clock of the clip that it hangs on.
        const offset = timeText(addTimes(start, clock.rat(other.f0 - f0)))
        return clipElement(other, assetOf(other), clock, { lane, offset })
      })
    const offset = clock.time(f0)
    if (clip) return clipElement(clip, assetOf(clip), clock, { offset }, others)
    return element("gap", { name: "Gap", offset, duration: clock.time(f1 - f0) }, others)
  })
}

function storyItems({ pictures: [lowest = []], total }: Lanes): Item[] {
  const items: Item[] = []
  let end = 0
  for (const clip of lowest) {
    if (clip.f0 > end) items.push({ f0: end, f1: clip.f0 })
    items.push({ f0: clip.f0, f1: clip.f1, clip })
    end = clip.f1
  }
  if (end < total) items.push({ f0: end, f1: total })
  return items
}

function connectedClips({ pictures, sounds }: Lanes): Connected[] {
  const above = pictures.slice(1).map((clips, i) => ({ clips, lane: i + 1 }))
  const below = sounds.map((clips, i) => ({ clips, lane: -1 - i }))
  return [...above, ...below].flatMap(({ clips, lane }) => clips.map((clip) => ({ clip, lane })))
}

function clipElement(
  clip: PlacedClip,
  { id, source }: Asset,
  clock: FrameClock,
  { lane, offset }: { lane?: number; offset: string },
  connected: Lines[] = [],
): Lines {
  const duration = clock.time(clip.f1 - clip.f0)
  const values = { ref: id, lane, name: fileStem(clip.path), offset, duration }
  if (source.isStill) return element("video", values, connected)
  const level = levelDb(clip, source)
  const volume = level === undefined ? [] : [element("adjust-volume", { amount: `${level}dB` })]
  const start = timeText(sourceStart(clip, source))
  // The sound of a J or L cut would bring its picture along.
  const srcEnable = clip.kind === "audio" && source.hasVideo ? "audio" : undefined
  return element("asset-clip", { ...values, start, srcEnable }, [...volume, ...connected])
}

/** Where a clip begins in its file, which counts from its own timecode. */
function sourceStart(clip: PlacedClip, { isStill, clock, start, hasSceneRate }: HandoffFile): Rational {
  const { src0, sourceIn, pictureLead = 0, rate } = clip
  return clock.rat(isStill ? 0 : start + (hasSceneRate && rate === 1 ? src0 : clock.shown(sourceIn + pictureLead)))
}

/** Nothing where a clip plays at its file's own level. */
function levelDb({ kind, hasAudio, volumeDb }: PlacedClip, { facts }: HandoffFile): number | undefined {
  if (hasAudio) return Math.abs(volumeDb) > 1e-6 ? Math.max(SILENCE_DB, round(volumeDb, 2)) : undefined
  // A muted clip would bring its file's sound along.
  return kind === "video" && (facts.channels ?? 0) >= 1 ? SILENCE_DB : undefined
}

function element(tag: string, values: Parameters<typeof attributes>[0], children: Lines[] = []): Lines {
  const start = `${tag}${attributes(values)}`
  if (children.length === 0) return [`<${start}/>`]
  return [`<${start}>`, ...children.flat().map((line) => `  ${line}`), `</${tag}>`]
}
