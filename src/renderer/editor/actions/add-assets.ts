// Library files become elements of a scene.

import { frameSize } from "../../../runtime/scene/frame-size"
import type { SceneNode } from "../../../runtime/scene/node"
import { footageFps } from "../../../runtime/timing/frame-rate"
import { exactRate } from "../../../shared/frame-rate"
import { type AssetKind, assetProbe, STILL_SECONDS } from "../../../shared/media/assets"
import type { Asset } from "../../../shared/media/library"
import { srcFileName } from "../../../shared/media/src-name"
import { round } from "../../../shared/numbers"
import { landed, pendingAddress } from "../../../shared/source/address"
import type { InsertEdit } from "../../../shared/source/edits"
import type { Range } from "../cuts/clips/timed"
import { placeNew } from "../cuts/paste/paste"
import { assetTag, boxProps, inARow, placeMedia } from "../elements/place-media"
import { freeLane } from "../lanes/landing/free-lanes"
import { lanesOfNew, type Spot } from "../lanes/landing/paint-order"
import type { Asked } from "../lanes/landing/paste-lanes"
import { isSwitchedOn } from "../lanes/state/lane-state"
import type { EditorProject } from "../project/editor-project"
import { standing } from "../project/edits/prop-edits"
import type { Picture } from "../project/picture/picture"
import { notify } from "../ui/toast"
import { frameOrCut } from "./cutting/frame-or-cut"
import { inTurn } from "./in-turn"
import { laneSpot, topSpot } from "./top-spot"

export interface AssetPlace {
  /** Where it was dropped on the picture, in pixels of the scene. */
  at?: { x: number; y: number }
  /** The one on show unless given. */
  scene?: SceneNode
  /** Seconds of the scene; the playhead unless given. */
  time?: number
  /** The lane that it was dropped on. It lands there unless something is in its way. */
  lane?: Asked
}

/** Adds a file, by its library path or address, and selects its element. */
export async function addAsset(
  project: EditorProject,
  path: string,
  kind: AssetKind,
  { at, scene = project.picture.scene(), time = project.playhead.time(), lane }: AssetPlace = {},
): Promise<void> {
  if (!hasSource(scene)) return
  const file = await withFacts(project, project.libraries.knownAsset(path) ?? { path, kind })
  if (file.kind === "other") {
    notify(`${srcFileName(path)} is no picture, sound, animation or captions, so it can't go into a scene.`, "error")
    return
  }
  const place = inTurn(() => {
    const into = standing(project.picture, scene)
    if (!hasSource(into)) return undefined
    const start = frameOrCut(project, time)
    const span = { start, end: start + lengthOf(file) }
    const spot = spotOf(project, into, lane, span)
    const asked = lane && withRoom(project, lane, span)
    return add(project, [insertFile(file, into, start, spot, at)], `Add ${srcFileName(path)}`, asked)
  })
  await place(project)
}

/** Adds several files, one behind the other, as one step. Files that no library knows are left out. */
export async function addAssets(
  project: EditorProject,
  paths: readonly string[],
  time: number,
  lane?: Asked,
): Promise<void> {
  const known = paths.flatMap((path) => project.libraries.knownAsset(path) ?? [])
  const facts = await Promise.all(known.map((asset) => withFacts(project, asset)))
  const files = facts.filter(({ kind }) => kind !== "other")
  await inTurn(() => addRow(project, files, time, lane))(project)
}

async function addRow(
  project: EditorProject,
  files: readonly File[],
  time: number,
  lane: Asked | undefined,
): Promise<void> {
  const scene = project.picture.scene()
  if (!hasSource(scene)) return
  const start = frameOrCut(project, time)
  const row = inARow(files, start, rateWith(project.picture, scene, files))
  const last = row.at(-1)
  if (!last) return
  const span = { start, end: last.start + lengthOf(last.file) }
  let spot = spotOf(project, scene, lane, span)
  const inserts = row.map(({ file, start }) => {
    const insert = insertFile(file, scene, start, spot)
    // Each is written behind the one before it.
    if (spot.after !== undefined && isPicture(assetTag(file.kind))) spot = { after: insert.source }
    return insert
  })
  await add(project, inserts, `Add ${inserts.length} files`, lane && withRoom(project, lane, span))
}

/** Where files would come to lie if they were let go there, as far as the library knows them. */
export function landingOf(
  project: EditorProject,
  paths: readonly string[],
  time: number,
  lane?: Asked,
): Landing | null {
  const scene = project.picture.scene()
  const tracks = project.timeline.view()?.tracks()
  const files = paths.flatMap((path) => project.libraries.knownAsset(path) ?? [])
  const isSeen = files.some(({ kind }) => isPicture(assetTag(kind)))
  const known = files.filter(({ kind }) => kind !== "other" && isPicture(assetTag(kind)) === isSeen)
  const isSound = known.every(({ kind }) => assetTag(kind) === "audio")
  if (!scene?.source || !tracks || known.length === 0 || !(isSeen || isSound)) return null
  const row = inARow(known, frameOrCut(project, time), rateWith(project.picture, scene, known))
  const clips = row.map(({ file, start }) => ({ start, end: start + lengthOf(file), label: srcFileName(file.path) }))
  const span = { start: clips[0]!.start, end: clips.at(-1)!.end }
  if (isSeen) {
    const lanes = lanesOfNew(tracks.stacks.video, spotOf(project, scene, lane, span), clips, lane?.video)
    return { side: "video", clips: clips.map((clip, i) => ({ ...clip, lane: lanes[i]! })) }
  }
  const { audio = 1 } = withRoom(project, { audio: lane?.audio ?? 1 }, span)
  return { side: "audio", clips: clips.map((clip) => ({ ...clip, lane: audio })) }
}

interface Landing {
  side: "video" | "audio"
  clips: { lane: number; start: number; end: number; label: string }[]
}

function hasSource(scene: SceneNode | undefined): scene is SceneNode & { source: string } {
  if (scene?.source) return true
  notify("Nothing to insert into. Open a scene first.", "error")
  return false
}

async function add(
  { edits, selection, view }: EditorProject,
  inserts: readonly InsertEdit[],
  label: string,
  lane: Asked | undefined,
): Promise<void> {
  const result = await edits.write(inserts, undefined, label)
  if (!result) return
  const added = landed(result)
  selection.set(added)
  if (!lane) return
  const asked = added.map((source) => ({ source, asked: lane }))
  view.setTracks({ placed: placeNew(view.tracks().placed, asked) })
}

/** The frames a second that a scene has with these files: one without footage follows the first that it gets. */
function rateWith(picture: Picture, scene: SceneNode, files: readonly File[]): number {
  const own = footageFps(files.find(({ probed }) => probed?.fps)?.probed?.fps)
  return own && picture.sceneRateOf(scene).from === "default" ? exactRate(own).value : picture.fps()
}

type File = Pick<Asset, "path" | "kind" | "probed" | "offline">

/**
 * Where a file goes depends on its size and length, and of one that was just imported they may still be unknown. Some films
 * have a name that says nothing.
 */
async function withFacts({ id, main }: EditorProject, file: File): Promise<File> {
  const isNameless = file.kind === "other"
  if (file.offline || (file.probed && !isNameless)) return file
  const result = await main.invoke("media:probe", id, file.path).catch(() => undefined)
  if (!result) return file
  const kind = isNameless && result.tracks.length > 0 ? result.type : file.kind
  return { ...file, kind, probed: assetProbe(kind, result) }
}

const lengthOf = ({ probed }: File) => probed?.duration || STILL_SECONDS

/** Where a picture goes among the others of its scene. */
function spotOf({ picture, timeline }: EditorProject, scene: SceneNode, lane: Asked | undefined, span: Range): Spot {
  if (scene !== picture.scene()) return {}
  return lane?.video === undefined ? topSpot(timeline, span) : laneSpot(timeline, lane.video, span)
}

/** A picture lies over what it meets, but a sound goes below it, where it drives no other from its lane. */
function withRoom({ timeline, view }: EditorProject, lane: Asked, span: Range): Asked {
  const lanes = timeline.view()?.tracks().audio
  if (lane.audio === undefined || !lanes) return lane
  const isFree = ({ id }: { id: string }) => !isSwitchedOn(view.tracks(), id, "locked")
  return { ...lane, audio: freeLane(lanes, lane.audio, span, isFree) }
}

/** The edit that puts a file into a scene. */
function insertFile(
  { path, kind, probed }: File,
  scene: SceneNode & { source: string },
  start: number,
  spot: Spot,
  at?: AssetPlace["at"],
): InsertEdit {
  const tag = assetTag(kind)
  const time = { start: round(start), ...(kind === "image" && { end: round(start + STILL_SECONDS) }) }
  return {
    kind: "insert",
    parent: scene.source,
    tag,
    props: {
      src: path,
      ...time,
      ...(isPicture(tag) && boxProps(placeMedia(frameSize(scene), kind, probed, at))),
    },
    source: pendingAddress(),
    ...(isPicture(tag) && spot),
  }
}

const isPicture = (tag: string) => tag === "video" || tag === "image" || tag === "lottie"
