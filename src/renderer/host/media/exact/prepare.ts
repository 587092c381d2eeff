// Loads all that one frame draws, and waits for it: the frame is then a function of its time alone.

import { keyframed } from "../../../../runtime/animation/keyframes"
import { isVisiblePaint } from "../../../../runtime/draw/body/paints"
import type { Size } from "../../../../runtime/draw/box"
import { type DrawnSize, drawnBox } from "../../../../runtime/draw/drawn-box"
import { frameSize } from "../../../../runtime/scene/frame-size"
import { type SceneNode, timeOf } from "../../../../runtime/scene/node"
import type { Spans } from "../../../../runtime/timing/spans"
import { familiesOf, loadFamily } from "../../../fonts/load"
import { cardKnown, runsOnProcessor } from "../../shaders/processor-grades"
import type { Lotties } from "../lotties"
import { isMaskFile, type Masks } from "../masks"
import type { Pictures } from "../pictures"
import type { ShaderPaints } from "../shader-paints"
import type { SourceFile, Sources } from "../sources"
import type { Transcripts } from "../transcripts"
import { clipsAround, masksOf, type NearClip, type Nearness } from "./clips-around"
import type { ExactVideos } from "./exact-videos"
import type { FrameRequest } from "./frame"
import { halvingsOf } from "./pixels/halvings"

/** A clip's decoder starts this long before its first frame, and ends soon after its last. */
const IN_EXPORT: Nearness = { before: 1, after: 0.6 }
const OTHERWISE: Nearness = { before: 2, after: 2 }

export interface ExactParts {
  sources: Sources
  pictures: Pictures
  videos: ExactVideos
  masks: Masks
  lotties: Lotties
  shaders: ShaderPaints
  transcripts: Transcripts
  /** Paints the node's HTML in that size. */
  paintHtml(node: SceneNode, size: DrawnSize, time: number): Promise<void>
}

export interface ExactFrame {
  scene: SceneNode
  /** Seconds of the scene. */
  time: number
  spans: Spans
  /** Frames a second, when one frame after the other is drawn. */
  fps?: number
  /** Device pixels for one pixel of the composition. */
  scale: number
  /** A clip that is all there is in the picture, which has that size. */
  alone?: { clip: SceneNode; size: Size }
}

export async function prepareFrame(parts: ExactParts, frame: ExactFrame): Promise<void> {
  const clips = clipsAround(frame.scene, frame.time, frame.spans, frame.fps ? IN_EXPORT : OTHERWISE)
  parts.videos.keep(new Set(clips.map(({ node }) => node.uid)))
  if (clips.some(({ node }) => node.tag === "colorGrade")) await cardKnown()
  const work = clips.flatMap((clip) => (clip.is === "behind" ? [] : prepareClip(parts, frame, clip)))
  await Promise.all([...work, ...prepareMasks(parts, { node: frame.scene, clock: { pictured: frame.time } })])
  await document.fonts.ready
}

function prepareClip(parts: ExactParts, frame: ExactFrame, clip: NearClip): Promise<unknown>[] {
  const { node, clock, is } = clip
  const { src } = node.props
  const file = typeof src === "string" && src ? parts.sources.file(src) : undefined
  const isOn = is === "on"
  switch (node.tag) {
    case "video":
    case "videoPaint":
    case "image":
    case "imagePaint":
      return [...(file ? preparePicture(parts, frame, clip, file) : []), ...(isOn ? prepareMasks(parts, clip) : [])]
    case "lottie":
      return [...(file ? [waitIf(isOn, parts.lotties.read(file))] : []), ...(isOn ? prepareMasks(parts, clip) : [])]
    case "shaderPaint":
    case "colorGrade":
      return isOn ? [parts.shaders.prepare(node, clock.local)] : []
    case "html":
    case "htmlPaint":
      return isOn ? [parts.paintHtml(node, boxSize(frame, clip), clock.local), ...prepareMasks(parts, clip)] : []
    case "text":
    case "textRange":
    case "captions":
      return isOn ? [...prepareWords(parts, node), ...prepareMasks(parts, clip)] : []
    default:
      return isOn ? prepareMasks(parts, clip) : []
  }
}

const waitIf = (isNeeded: boolean, work: Promise<unknown>) => (isNeeded ? work : Promise.resolve())

function preparePicture(parts: ExactParts, frame: ExactFrame, clip: NearClip, file: SourceFile): Promise<unknown>[] {
  const { node, clock, is } = clip
  if (file.info.type === "audio") return []
  if (!isFilm(node, file)) {
    return [waitIf(is === "on", parts.pictures.prepare(node.uid, file, clock.pictured, node.props.frameRate))]
  }
  const { damage } = file.info
  // Behind the end of what there is stands a placeholder.
  if (clock.pictured >= (damage?.until ?? Infinity)) return []
  const request = frameRequest(frame, clip, file)
  if (is === "on") {
    const reading = parts.videos.read(node.uid, file, request)
    return [damage ? reading.catch(() => {}) : reading]
  }
  parts.videos.warm(node.uid, file, request)
  return []
}

/** Of what lies on the web only its element tells whether it moves. */
export function isFilm({ tag }: SceneNode, { info }: SourceFile): boolean {
  return info.type === "video" || (info.type === "remote" && (tag === "video" || tag === "videoPaint"))
}

function frameRequest(frame: ExactFrame, clip: NearClip, file: SourceFile): FrameRequest {
  const { fps } = frame
  const { node, clock, pace, startsIn } = clip
  const box = boxSize(frame, clip)
  const halvings = halvingsOf(file, { ...box, scale: box.scale * frame.scale }, node.props.objectFit)
  // The first frame that is drawn of a clip can lie a bit behind its start.
  const late = fps && startsIn > 0 ? Math.ceil(startsIn * fps - 1e-6) / fps - startsIn : 0
  const time = clock.pictured + late * pace
  const grade = gradeOver(clip)
  const alone = frame.alone?.clip === node ? frame.alone.size : undefined
  return { time, fps: fps && fps / pace, halvings, grade, alone }
}

/** The first grade that the clip's picture goes through, if the processor works it out. */
function gradeOver({ node, holder, clock }: NearClip): string | undefined {
  const paints = holder.children.filter(isVisiblePaint)
  // Those of an element lie over its own picture.
  const next = paints[paints.indexOf(node) + 1]
  const values = next?.tag === "colorGrade" ? keyframed(next, clock.local) : undefined
  return values && runsOnProcessor(values) ? JSON.stringify(values) : undefined
}

/** The box that the clip or the paint's holder draws now. */
function boxSize({ scene, time, spans }: ExactFrame, { holder }: NearClip): DrawnSize {
  if (holder === scene) return { ...frameSize(scene), scale: 1 }
  return drawnBox(holder, time, spans, true) ?? { width: 100, height: 100, scale: 1 }
}

function prepareMasks(
  { sources, masks, pictures }: ExactParts,
  { node, clock }: { node: SceneNode; clock: { pictured: number } },
): Promise<unknown>[] {
  return masksOf(node).flatMap((mask): Promise<unknown>[] => {
    const { src, frameRate } = mask.props
    const file = typeof src === "string" && src ? sources.file(src) : undefined
    if (!file) return []
    if (isMaskFile(file)) return [masks.read(file)]
    return [pictures.prepare(mask.uid, file, clock.pictured - (timeOf(mask, "sourceIn") ?? 0), frameRate)]
  })
}

function prepareWords({ transcripts }: ExactParts, node: SceneNode): Promise<unknown>[] {
  return [...familiesOf(node).map(loadFamily), ...(node.tag === "captions" ? [transcripts.settled(node)] : [])]
}
