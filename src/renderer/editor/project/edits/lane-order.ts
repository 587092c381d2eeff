/*
 * Works out which elements must change places in the source when edits give clips new times, so
 * that higher lanes still cover lower ones. It compares the lanes and times from before the edits
 * with the spans that show now, then adjusts for clips that are removed, put in, taken out of a
 * layer or wrapped in a group. What results is a list of elements from the bottom up, which the
 * order planner turns into moves.
 */
import { CutPart, cutParts, isCut, retimes, type SceneNode } from "../../../../runtime/scene/node"
import { clockAround, clockInside, sceneTime } from "../../../../runtime/timing/scene-clock"
import { groupBy } from "../../../../shared/group-by"
import { isPending } from "../../../../shared/source/address"
import type { Address, Edit, InsertEdit, MoveEdit, WrapEdit } from "../../../../shared/source/edits"
import { snapToFrame } from "../../../../shared/time"
import { keepOrder, type Painted, type PaintedClip } from "../../cuts/keep-order"
import { isLooped, writtenAs } from "../../elements/looped"
import { keyOf, type Stacked, type Tracks, type TracksView } from "../../lanes/tracks"
import type { Picture, PreviewMount } from "../picture/picture"
import type { TimelineLink } from "../view/timeline-link"
import { arePlacesNamed } from "./shared-elements"
import type { ShownEdits } from "./shown-edits"

/** What the source has once: an element, a loop, or the use of a component. */
interface Written {
  address: Address
  /**
   * False for what can't change places as one element, which the planner then has to leave where
   * it is.
   */
  canMove: boolean
  /** All that it draws in the scene. */
  nodes: SceneNode[]
}

interface Standing extends Painted {
  address: Address
}

/** Captions that no picture covers lie above all pictures, which have 99 lanes at most. */
const CAPTIONS = 100

/**
 * The moves that keep clips over those of lower lanes that they meet at new times. It is asked while the edits show, and
 * knows the lanes from before them.
 */
export function laneOrder(
  picture: Picture,
  timeline: Pick<TimelineLink, "tracks">,
  shown: Iterable<ShownEdits>,
): (edits: readonly Edit[]) => MoveEdit[] {
  const tracks = timeline.tracks()
  const parent = picture.scene()?.source
  if (!tracks || parent === undefined) return () => []
  // Kept for as long as the mount stays the same, so the steps of one drag don't read the scene
  // again. A new build brings a new mount and a new reading.
  let known: { mount: PreviewMount; written: Written[]; before: ReadonlyMap<string, Stacked> } | undefined

  function read(mount: PreviewMount, scene: SceneNode) {
    if (known?.mount === mount) return known
    // Caption lane 2 becomes 102, above any picture lane. Pictures come last in the map below, so
    // a key that is in both stacks gets its picture lane.
    const captions = tracks!.stacks.caption.map((each) => ({ ...each, lane: CAPTIONS + each.lane }))
    const before = new Map([...captions, ...tracks!.stacks.video].map((each) => [each.key, each]))
    known = { mount, written: writtenIn(scene, mount, shown), before }
    return known
  }

  return (edits) => {
    const [mount, scene] = [picture.mount(), picture.scene()]
    // Nothing is planned when no edit touches times, or when the edits place clips on other lanes.
    if (!mount || !scene || !edits.some((edit) => isTimed(edit, picture)) || changesLanes(edits, tracks)) return []
    const { written, before } = read(mount, scene)
    const gone = new Set(edits.flatMap((edit) => (edit.kind === "remove" ? edit.source : [])))

    const coming = edits.filter((edit) => edit.kind === "insert")
    const left = leftLayers(edits, picture, scene)
    const leaving = [...left.values()].flat()

    function clipOf(owner: SceneNode): PaintedClip | undefined {
      // A clip without a lane from before, or without a sure span now, takes no part in the
      // comparison.
      const was = before.get(tracks!.keys.get(owner) ?? keyOf(owner))
      const span = was && spanOf(owner, picture, scene!.fps, leaving)
      if (!was || !span) return undefined
      return { lane: was.lane, ...span, isRetimed: span.start !== was.start || span.end !== was.end }
    }

    const standing = written.flatMap(({ address, canMove, nodes }): Standing[] => {
      if (gone.has(address)) return []
      const owners = nodes.length === 1 && !isCut(nodes[0]!) ? nodes : nodes.flatMap(ownersIn)
      const clips = owners.flatMap((owner) => clipOf(owner) ?? [])
      // A clip that leaves its layer for the scene, or for a new layer, stands right above the
      // layer it left and on the same lane. It counts as retimed, since it had no place of its own
      // before.
      const beside = [...left].flatMap(([address, clips]): Standing[] => {
        const lane = before.get(tracks.keys.get(nodes[0]!) ?? keyOf(nodes[0]!))?.lane
        const span = clips[0]!.parent === nodes[0] ? spanAround(clips, picture, scene.fps) : undefined
        if (!span || lane === undefined) return []
        return [{ address, canMove: true, clips: [{ lane, ...span, isRetimed: true }] }]
      })
      return [
        { address, canMove, clips: coming.length > 0 ? withComing(clips, nodes[0]!, picture, coming) : clips },
        ...beside,
      ]
    })
    // Groups are made one after the other, so a later one can take in an earlier one.
    const inGroups = edits.reduce((all, edit) => (edit.kind === "wrap" ? wrapped(all, edit) : all), standing)
    return keepOrder(inGroups).map(({ element, before, after }): MoveEdit => {
      const beside = before ? { before: before.address } : { after: after!.address }
      return { kind: "move", source: element.address, parent, ...beside, mayStay: true }
    })
  }
}

function isTimed(edit: Edit, { node }: Picture): boolean {
  if (edit.kind === "keep" || edit.kind === "wrap") return true
  // What is put in elsewhere than into a sequence doesn't change the span of a layer.
  if (edit.kind === "insert") return node(edit.parent)?.tag === "sequence"
  const clip = edit.kind === "set" && edit.props ? node(edit.source) : undefined
  return clip !== undefined && Object.keys((edit as { props: object }).props).some((name) => retimes(clip, name))
}

/** A drag to other lanes has planned their order itself. */
function changesLanes(edits: readonly Edit[], { lanes }: Tracks): boolean {
  // A key that had no lane before differs from its new one too, and so counts as a change.
  return edits.some((edit) => {
    const placed = edit.kind === "set" ? (edit.props?.tracks as TracksView | undefined)?.placed?.video : undefined
    return Object.entries(placed ?? {}).some(([key, lane]) => lane !== lanes.video[key])
  })
}

/** What the scene's source holds, from the bottom of the picture up. */
function writtenIn(scene: SceneNode, mount: PreviewMount, shown: Iterable<ShownEdits>): Written[] {
  const { world } = mount
  const found = new Map<unknown, SceneNode[]>()
  // Each row is taken out of this set when it is met, so a node counts once and what is no row of
  // the scene is passed over.
  const rows = new Set(scene.nodeChildren().map((owner) => (owner instanceof CutPart ? owner.cut : owner)))
  // What is on show can have passed others already.
  const order = [...shown].flatMap((each) => each.writtenOrder(scene) ?? [])
  /** What doesn't stand together can't pass others as one. */
  const torn = new Set<SceneNode[]>()
  let last: SceneNode[] | undefined
  for (const node of order.length > 0 ? order : scene.children) {
    if (!rows.delete(node)) continue
    const element = writtenAs(node, scene)
    const own = found.get(element) ?? []
    // With nodes of A, B and A again, the second A doesn't follow the first directly, so A can't
    // move as one.
    if (own.length > 0 && own !== last) torn.add(own)
    own.push(node)
    found.set(element, own)
    last = own
  }
  let canCodeMove: boolean | undefined
  function canMove(nodes: SceneNode[]): boolean {
    const node = nodes[0]!
    if (node.source === undefined) return false
    // A plain element moves only if it draws a single node here and the world draws it no more
    // than once; otherwise a move would reach its other appearances too.
    if (!isLooped(node) && node.props.__loop === undefined)
      return nodes.length === 1 && world.drawnAlike(node).length < 2
    // Asked at most once per reading, and only when a loop or a repeated component turns up.
    canCodeMove ??= !arePlacesNamed(mount)
    return canCodeMove && !torn.has(nodes)
  }
  return Array.from(found.values(), (nodes) => ({
    address: nodes[0]!.source ?? "",
    canMove: canMove(nodes),
    nodes,
  }))
}

const ownersIn = (node: SceneNode): readonly SceneNode[] => (isCut(node) ? cutParts(node) : [node])

/** The clips that the edits take out of their layers, by what then stands in the scene: themselves, or a new layer. */
function leftLayers(edits: readonly Edit[], { node }: Picture, scene: SceneNode): ReadonlyMap<Address, SceneNode[]> {
  // Only moves out of a sequence count, and only to the scene itself or to a parent that is still
  // to be made. Clips that go to the same new parent share its address and so become one entry.
  const moved = edits.flatMap((edit) => {
    if (edit.kind !== "move") return []
    const isAlone = edit.parent === scene.source
    const clip = isAlone || isPending(edit.parent) ? node(edit.source) : undefined
    return clip?.parent?.tag === "sequence" ? { clip, address: isAlone ? edit.source : edit.parent } : []
  })
  return new Map(
    Array.from(
      groupBy(moved, ({ address }) => address),
      ([address, all]) => [address, all.map(({ clip }) => clip)],
    ),
  )
}

/** A sequence lies where its pictures do. */
function spanOf(
  owner: SceneNode,
  picture: Picture,
  fps: number,
  leaving: readonly SceneNode[] = [],
): { start: number; end: number } | undefined {
  // Sounds and captions don't stretch a layer's span, nor do clips that are on their way out of
  // it.
  const inside = (node: SceneNode) => isPicture(node) && !leaving.includes(node)
  return spanAround(owner.tag === "sequence" ? owner.nodeChildren().filter(inside) : [owner], picture, fps)
}

function spanAround(
  pictures: readonly SceneNode[],
  { sureSpan }: Picture,
  fps: number,
): { start: number; end: number } | undefined {
  // Spans of 1 to 3 and 5 to 6 give 1 to 6, with the gap included. If no span is sure, start stays
  // above end and the answer is undefined.
  let [start, end] = [Infinity, -Infinity]
  for (const node of pictures) {
    const span = sureSpan(node)
    if (!span) continue
    start = Math.min(start, span[0])
    end = Math.max(end, span[1])
  }
  return start < end ? { start: snapToFrame(start, fps), end: snapToFrame(end, fps) } : undefined
}

/** A layer lasts longer with what comes into it. */
function withComing(
  clips: PaintedClip[],
  layer: SceneNode,
  picture: Picture,
  coming: readonly InsertEdit[],
): PaintedClip[] {
  const [spans, span] = [picture.spans(), picture.spans()?.get(layer)]
  // An insert without a start of its own says nothing about how far the layer reaches.
  const inside = coming.filter(({ parent, props }) => parent === layer.source && props?.start !== undefined)
  if (layer.tag !== "sequence" || !spans || !span || inside.length === 0) return clips
  const clock = clockInside(clockAround(spans, layer), span)
  return clips.map((clip) => {
    // The times of an insert count inside the layer, so they are turned into scene time first. If
    // they come out as 5 and 9, a layer from 2 to 6 now lasts from 2 to 9. Without an end, the
    // start stands in for it.
    const starts = inside.map(({ props }) => sceneTime(clock, Number(props!.start)))
    const ends = inside.map(({ props }) => sceneTime(clock, Number(props!.end ?? props!.start)))
    return {
      ...clip,
      start: Math.min(clip.start, ...starts),
      end: Math.max(clip.end, ...ends),
      isRetimed: true,
    }
  })
}

const isPicture = ({ tag }: SceneNode) => tag !== "audio" && tag !== "captions"

/** A group takes the place of its first element, and lies on the lane of its highest. */
function wrapped(standing: readonly Standing[], { sources, source }: WrapEdit): Standing[] {
  const inside = standing.filter(({ address }) => sources.includes(address))
  const clips = inside.flatMap((each) => each.clips)
  // Without an address or any clip to go by, the elements stay as they stand.
  if (source === undefined || clips.length === 0) return [...standing]
  // Clips on lanes 1 and 3, from 0 to 2 and from 4 to 5, make a group on lane 3 from 0 to 5.
  const group: PaintedClip = {
    lane: Math.max(...clips.map(({ lane }) => lane)),
    start: Math.min(...clips.map(({ start }) => start)),
    end: Math.max(...clips.map(({ end }) => end)),
    isRetimed: true,
  }
  return standing.flatMap((each) => {
    // The other members drop out, as they now move with the group.
    if (each === inside[0]) return { address: source, canMove: true, clips: [group] }
    return inside.includes(each) ? [] : each
  })
}
