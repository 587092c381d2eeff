// Three-point editing: what is marked in the Source monitor goes to the timeline's In, or to its playhead, on the lanes
// that it is patched to.

import type { Size } from "../../../../../runtime/draw/box"
import { frameSize } from "../../../../../runtime/scene/frame-size"
import type { InsertEdit } from "../../../../../shared/source/edits"
import { newId } from "../../../../../shared/source/element-id"
import { settle } from "../../../actions/clipboard/paste"
import { frameOrCut } from "../../../actions/cutting/frame-or-cut"
import { splitBeforeEdit } from "../../../actions/cutting/link"
import { inTurn } from "../../../actions/in-turn"
import { sourceTexts } from "../../../actions/source-text"
import { writeCuts } from "../../../actions/write-cuts"
import { lengthOf, type Range } from "../../../cuts/clips/timed"
import { LOCK_HINT } from "../../../cuts/plan/plan"
import { planInsertTime } from "../../../cuts/time/lift"
import { placeMedia } from "../../../elements/place-media"
import { deriveTracks } from "../../../lanes/derive/derive-tracks"
import { type Spot, stackSpot } from "../../../lanes/landing/paint-order"
import { underCaptions } from "../../../lanes/landing/paste-lanes"
import { isSwitchedOn } from "../../../lanes/state/lane-state"
import { keyOf, laneId, type Tracks } from "../../../lanes/tracks"
import type { EditorProject } from "../../../project/editor-project"
import type { TimelineView } from "../../../project/view/timeline-link"
import type { ViewState } from "../../../project/view/view-state"
import { notify } from "../../../ui/toast"
import { markedRange, programMarks } from "../../marks/marks"
import type { SourceFileItem, SourceItem, SourceSceneItem } from "../source-item"
import { sourceOf } from "../source-monitor"
import { halfCleared, planClear } from "./clear-range"
import { destinations, laneIds } from "./destinations"
import { fileClip, type Landing, type NewClip, type NewClips, wholeFrames } from "./new-clips"
import { type SourceChild, sceneClips } from "./scene-clips"

/** Insert moves what is there along; Overwrite takes its place. */
export type Placing = "insert" | "overwrite"

/** The marked part of an item, as it was when the key was pressed. */
interface Marked {
  item: SourceItem
  /**
   * Seconds of the source as marked, not yet cut to whole frames.
   */
  range: Range
  size: Size
  hasAudio: boolean
  /**
   * Frames per second of the source, which decide how short a range may be and where it is cut.
   */
  fps: number
}

/**
 * What a source became, or the sentence that says why it can't land. Callers tell them apart by
 * "error".
 */
type Made = NewClips | { error: string }

/**
 * Takes down the item, its marks and what is known of its media first, then queues the edit
 * through inTurn. What waits in the queue works from that copy, so moving the monitor on meanwhile
 * doesn't change what lands.
 */
export async function placeSource(project: EditorProject, placing: Placing): Promise<void> {
  const source = sourceOf(project)
  const item = source.item()
  if (!item) {
    notify("Open a clip in the Source monitor first: double-click it in the Project panel.")
    return
  }
  // Whoever goes on to the next clip at once has marked this one.
  const marks = source.marks()
  // A duration of 0 means that the length isn't known yet, and the range is worked out from it.
  if (source.duration() === 0) await source.found()
  // The monitor may show another item after the wait. Its length and size would then be mixed with
  // the marks of the first one.
  if (source.item()?.key !== item.key) return
  const marked: Marked = {
    item,
    range: markedRange(marks, source.duration()),
    size: source.size(),
    hasAudio: source.hasAudio(),
    fps: source.fps(),
  }
  await inTurn((project, time) => place(project, marked, placing, time))(project)
}

/**
 * Goes from checks to writing: it makes the clips, collects their lanes, asks for a refusal, parts
 * half-covered videos, and only then writes the cuts and inserts together. Nothing in the scene is
 * changed before the refusal is settled.
 */
async function place(project: EditorProject, marked: Marked, placing: Placing, time: number): Promise<void> {
  const timeline = project.timeline.view()
  const scene = project.picture.scene()?.source
  if (!timeline || !scene) return
  const { fps } = marked
  // This has to come before wholeFrames, which would stretch a shorter range to one frame. At 25
  // fps a frame is 0.04 s, so 0.03 s is refused; the 1e-6 lets through a full frame that came out
  // a hair short.
  if (lengthOf(marked.range) < 1 / fps - 1e-6) {
    notify("The marked range is shorter than a frame. Move the In or Out mark in the Source monitor.", "error")
    return
  }
  const range = wholeFrames(marked.range, fps)
  // The Program monitor's In wins over the playhead. An In at 0 counts as well, since ?? passes
  // over only null and undefined.
  const landing: Landing = { range, time: frameOrCut(project, programMarks(project.picture).in ?? time) }
  const made = await clipsOf(project, timeline, marked, landing)
  // Taken from what the clips ask for, not from the patch, as a scene can spread over more lanes
  // than the patched ones.
  const lanes = new Set("error" in made ? [] : made.clips.flatMap(({ asked }) => laneIds(asked)))
  // The length is that of the whole frames, so exactly as much is cleared or moved as lands: 2 s
  // at second 10 fill 10 to 12.
  const span: Range = { start: landing.time, end: landing.time + lengthOf(range) }
  // A function, as it runs twice: once to ask for a refusal, and again after the split, which may
  // have changed the clips in the model.
  const plan = () =>
    placing === "insert"
      ? planInsertTime(timeline.model(), span.start, lengthOf(span), lanes)
      : planClear(timeline.model(), span, lanes)

  // An error in made ends this before plan runs, so no plan is made for an empty set of lanes.
  const refusal = refusalOf(project.view, made, lanes) ?? plan().error
  if ("error" in made || refusal !== undefined) {
    notify(refusal!, "error")
    return
  }
  const label = `${placing === "insert" ? "Insert" : "Overwrite"} ${marked.item.name}`
  // One key for the split and the cuts of this placing, and a new one for the next.
  const step = `source-edit:${newId()}`
  const halves = placing === "overwrite" ? halfCleared(timeline.model(), span, lanes) : []
  // halfCleared returns only clips with a source, hence the "!". One whose node isn't found is
  // left out.
  const videos = halves.flatMap(({ source }) => project.picture.node(source!) ?? [])
  if (!(await splitBeforeEdit(project, videos, step, label))) return
  const inserts = insertsOf(made.clips, scene, spotFor(timeline.tracks(), made.clips, span, lanes))
  // If nothing was written, the split from before is undone. That is done only where there were
  // videos to split, or undo would take back an earlier edit.
  const result = await writeCuts(project, plan(), label, [...inserts, ...made.inside], step)
  if (result) {
    const landed = made.clips.map(({ insert, asked }) => ({ source: insert.source, asked }))
    settle(project, result, inserts, landed, span.end)
    project.timeline.reveal(span.end)
  } else if (videos.length > 0) await project.edits.undo()
}

/**
 * The first reason wins: no lanes, then no clips, then a lock on a lane that the clips ask for.
 */
function refusalOf(view: ViewState, made: Made, lanes: ReadonlySet<string>): string | undefined {
  if ("error" in made) return made.error
  if (made.clips.length === 0) return "Nothing in the marked range can land on the patched tracks."
  // The clips of a scene reach further than the patched lanes.
  return [...lanes].some((lane) => isSwitchedOn(view.tracks(), lane, "locked")) ? LOCK_HINT : undefined
}

/**
 * With these counts, a patch to a lane that isn't there falls back to the last one: V5 becomes 3
 * of 3.
 */
const countsOf = ({ tracks }: TimelineView) => ({ video: tracks().video.length, audio: tracks().audio.length })

function clipsOf(
  project: EditorProject,
  timeline: TimelineView,
  marked: Marked,
  landing: Landing,
): Made | Promise<Made> {
  const { item } = marked
  return item.kind === "scene"
    ? clipsOfScene(project, timeline, item, landing)
    : clipsOfFile(project, timeline, item, marked, landing)
}

function clipsOfFile(
  { view, picture }: EditorProject,
  timeline: TimelineView,
  item: SourceFileItem,
  { size, hasAudio }: Marked,
  landing: Landing,
): Made {
  // Everything but a sound file counts as having a picture, stills too.
  const has = { video: item.kind !== "audio", audio: hasAudio }
  const lanes = destinations(view.tracks(), has, countsOf(timeline))
  if ("error" in lanes) return lanes
  const box = placeMedia(frameSize(picture.scene()!), item.kind, size)
  return { clips: [fileClip(item, { ...box, hasAudio }, lanes, landing)], inside: [] }
}

async function clipsOfScene(
  project: EditorProject,
  timeline: TimelineView,
  { scene: source, name }: SourceSceneItem,
  landing: Landing,
): Promise<Made> {
  // Looked up again by its address, as the scene may have been deleted since it was opened.
  const scene = project.picture.node(source)
  const into = project.picture.scene()!
  if (!scene) return { error: `The scene ${name} is gone. Close it in the Source monitor.` }
  if (scene === into) {
    return {
      error:
        "A scene cannot go inside itself. Open another scene in the Program monitor, or another clip in the Source monitor.",
    }
  }
  const spans = project.picture.spans()
  // What has no source can't be copied, and what has no span can't be cut to the range. The span
  // check here is also what lets the lookup further down use "!".
  const nodes = scene.nodeChildren().filter((node) => node.tag !== "marker" && node.source && spans?.get(node))
  const isHeard = nodes.some((node) => node.tag === "audio" || (node.tag === "video" && timeline.hasAudio(node)))
  const isNest = timeline.nests()
  // A nest is one group on a video lane, so it never asks for an audio lane, and without a video
  // lane it is refused.
  const has = { video: true, audio: !isNest && isHeard }
  const lanes = destinations(project.view.tracks(), has, countsOf(timeline))
  if ("error" in lanes) return lanes
  const copied = await sourceTexts(project, nodes)
  // Counted before anything is written, so a scene lands with all its elements or not at all.
  if (copied.length < nodes.length) return { error: `Part of ${name} could not be copied, so nothing was placed.` }
  // The lanes as they are within the source scene itself. sceneClips counts on from the patch with
  // them.
  const own = deriveTracks(scene, { span: project.picture.sceneSpan, hasAudio: timeline.hasAudio }).lanes
  const children = copied.map(({ node, jsx }): SourceChild => {
    const key = keyOf(node)
    return { node, jsx, span: spans!.get(node)!, own: { video: own.video[key], audio: own.audio[key] } }
  })
  return sceneClips({ name, scene, children }, { ...landing, lanes, isNest, into: into.source! })
}

/** Where the new clips go in the picture. What is on their lanes makes room for them. */
function spotFor(tracks: Tracks, clips: readonly NewClip[], span: Range, lanes: ReadonlySet<string>): Spot {
  // Without a picture there is no place to look for, and the empty spot adds nothing to the
  // insert.
  const lane = clips.find(({ asked }) => asked.video !== undefined)?.asked.video
  if (lane === undefined) return {}
  // Clips on the lanes to be filled can't serve as neighbours to land next to, so only the other
  // lanes count.
  const staying = tracks.stacks.video.filter((each) => !lanes.has(laneId("video", each.lane)))
  return underCaptions(stackSpot(staying, lane, span), tracks)
}

/** One over the other, from one place in the picture. */
function insertsOf(clips: readonly NewClip[], parent: string, first: Spot): InsertEdit[] {
  // The first clip takes the found spot, and each later one goes after the one before it by its
  // pending address: A at the spot, B after A, C after B.
  let spot = first
  return clips.map(({ insert }) => {
    const edit: InsertEdit = { kind: "insert", parent, ...spot, ...insert }
    spot = { after: insert.source }
    return edit
  })
}
