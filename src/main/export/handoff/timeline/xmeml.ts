// The interchange format "xmeml", version 4: tracks of clips that each say where they lie, on the scene's frames.

import { exactRate } from "../../../../shared/frame-rate"
import { groupBy } from "../../../../shared/group-by"
import type { HandoffPlan } from "../../../../shared/handoff/plan"
import { round } from "../../../../shared/numbers"
import { laneClips } from "./lanes"
import { attributes, field, group } from "./markup"
import { describeSource, type FactsByPath, fileName, fileUrl, type HandoffFile } from "./source"
import { type Item, layTracks, type Track } from "./tracks"

interface LinkedFile {
  id: string
  source: HandoffFile
  /** The first item that uses it describes it; for the others its id is enough. */
  first: Item
}

export function toXmeml(plan: HandoffPlan, facts: FactsByPath): string {
  const { scene } = plan
  const lanes = laneClips(plan)
  const { video, audio } = layTracks(lanes, facts)
  const items = [...video, ...audio].flatMap((track) => track.items)
  const files = linkedFiles(items, facts, scene.fps)
  const parts = groupBy(items, ({ clip }) => clip)
  const rate = rateElement(scene.fps)

  const itemElement = (item: Item) => {
    const { id, clip, channel } = item
    const file = files.get(clip.path)!
    const isStill = clip.kind === "image"
    const start = isStill ? 0 : clip.src0
    const length = clip.f1 - clip.f0
    const children = [
      field("name", fileName(clip.path)),
      field("enabled", "TRUE"),
      field("duration", isStill ? length : Math.max(1, lanes.clock.frames(file.source.seconds))),
      rate,
      field("start", clip.f0),
      field("end", clip.f1),
      field("in", start),
      field("out", start + length),
      file.first === item ? fileElement(file, scene) : `<file${attributes({ id: file.id })}/>`,
      ...(channel ? soundElements(channel, clip.volumeDb) : []),
      ...linkElements(parts.get(clip)!),
    ]
    const lines = children.map((child) => `              ${child}`).join("\n")
    return `            <clipitem${attributes({ id })}>\n${lines}\n            </clipitem>`
  }
  const trackElement = ({ items, half }: Track) => {
    const pair = half && {
      currentExplodedTrackIndex: half - 1,
      totalExplodedTrackCount: 2,
      premiereTrackType: "Stereo",
    }
    // Some editors stop reading where a track doesn't say so.
    const state = [field("enabled", "TRUE"), field("locked", "FALSE")].map((line) => `            ${line}`)
    const lines = [`<track${attributes({ ...pair })}>`, ...items.map(itemElement), ...state, "          </track>"]
    return `          ${lines.join("\n")}`
  }

  const picture = group("samplecharacteristics", rate, pictureSize(scene), field("fielddominance", "none"))
  const sound = group("samplecharacteristics", field("depth", 16), field("samplerate", 48000))
  return [
    `<?xml version="1.0" encoding="UTF-8"?>`,
    `<!DOCTYPE xmeml>`,
    `<xmeml version="4">`,
    `  <sequence id="sequence-1">`,
    `    ${field("name", scene.name)}`,
    `    ${field("duration", lanes.total)}`,
    `    ${rate}`,
    `    ${timecodeElement(rate, "00:00:00:00", 0)}`,
    `    <media>`,
    `      <video>`,
    `        ${group("format", picture)}`,
    ...video.map(trackElement),
    `      </video>`,
    `      <audio>`,
    `        ${field("numOutputChannels", 2)}`,
    `        ${group("format", sound)}`,
    ...audio.map(trackElement),
    `      </audio>`,
    `    </media>`,
    `  </sequence>`,
    `</xmeml>`,
    "",
  ].join("\n")
}

function linkedFiles(items: readonly Item[], facts: FactsByPath, sceneFps: number): Map<string, LinkedFile> {
  const files = new Map<string, LinkedFile>()
  for (const [path, uses] of groupBy(items, ({ clip }) => clip.path)) {
    const clips = uses.map(({ clip }) => clip)
    files.set(path, { id: `file-${files.size + 1}`, source: describeSource(clips, facts, sceneFps), first: uses[0]! })
  }
  return files
}

function fileElement({ id, source }: LinkedFile, scene: HandoffPlan["scene"]): string {
  const { path, facts, fps, isStill, hasVideo, hasAudio, start, frames } = source
  const rate = rateElement(fps)
  const size = { width: facts.width ?? scene.width, height: facts.height ?? scene.height }
  const video = group("video", group("samplecharacteristics", rate, pictureSize(size)))
  const sound = group("samplecharacteristics", field("depth", 16), field("samplerate", facts.sampleRate ?? 48000))
  const audio = group("audio", sound, field("channelcount", facts.channels ?? 2))
  const content = [
    field("name", fileName(path)),
    field("pathurl", fileUrl(path, "localhost")),
    rate,
    field("duration", frames),
    timecodeElement(rate, facts.timecodeLabel ?? "00:00:00:00", start, facts.dropFrame),
    group("media", hasVideo ? video : "", !isStill && (hasAudio || facts.channels) ? audio : ""),
  ]
  return `<file${attributes({ id })}>${content.join("")}</file>`
}

/** One channel of a clip's sound, and its level unless that is the file's own. */
function soundElements(channel: number, volumeDb: number): string[] {
  const source = group("sourcetrack", field("mediatype", "audio"), field("trackindex", channel))
  if (Math.abs(volumeDb) <= 1e-6) return [source]
  const level = group(
    "parameter",
    field("parameterid", "level"),
    field("name", "Level"),
    field("valuemin", 0),
    field("valuemax", 3.98109),
    field("value", round(10 ** (volumeDb / 20), 5)),
  )
  const kind = ["effectid", "effectcategory", "effecttype"].map((tag) => field(tag, "audiolevels"))
  const effect = group("effect", field("name", "Audio Levels"), ...kind, field("mediatype", "audio"), level)
  return [source, group("filter", effect)]
}

/** Keep a clip's picture and the channels of its sound together when one of them is moved. */
function linkElements(parts: readonly Item[]): string[] {
  if (parts.length === 1) return []
  return parts.map(({ id, channel, track, index }) =>
    group(
      "link",
      field("linkclipref", id),
      field("mediatype", channel ? "audio" : "video"),
      field("trackindex", track),
      field("clipindex", index),
      channel ? field("groupindex", 1) : "",
    ),
  )
}

function pictureSize({ width, height }: { width: number; height: number }): string {
  return field("width", width) + field("height", height) + field("pixelaspectratio", "square")
}

function timecodeElement(rate: string, label: string, frame: number, dropFrame = false): string {
  const format = field("displayformat", dropFrame ? "DF" : "NDF")
  return group("timecode", rate, field("string", label), field("frame", frame), format)
}

/** A rate such as 29.97 is written as the whole one that it is a thousandth short of. */
function rateElement(fps: number): string {
  const { num, den, value } = exactRate(fps)
  const isShort = den === 1001
  return group(
    "rate",
    field("timebase", Math.round(isShort ? num / 1000 : value)),
    field("ntsc", isShort ? "TRUE" : "FALSE"),
  )
}
