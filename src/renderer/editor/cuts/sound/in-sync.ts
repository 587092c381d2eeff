// `syncTo` places a clip by its sound. Whatever an edit makes of the clip that it is lined up with, it keeps all that it
// plays: it goes along whole, and once there is nothing left to go by it stays where it lies.

import { frameRateOf, type Props, playbackRate, type SceneNode, sceneOf } from "../../../../runtime/scene/node"
import { clockInside, SCENE_CLOCK, type SceneClock, sceneTime } from "../../../../runtime/timing/scene-clock"
import type { Span } from "../../../../runtime/timing/spans"
import { syncTarget } from "../../../../runtime/timing/sync"
import { round } from "../../../../shared/numbers"
import type { Address, Edit, InsertEdit, SetEdit } from "../../../../shared/source/edits"
import { writtenTime } from "../../../../shared/time"
import { near } from "../clips/timed"

type NodeLookup = (address: Address) => SceneNode | undefined
/** When a node plays, on the clock of its parent. */
export type SpanLookup = (node: SceneNode) => Span | undefined

/** What else has to be written for clips that are lined up with others that the batch changes. */
export function inSync(edits: readonly Edit[], nodeAt: NodeLookup, spanOf: SpanLookup): SetEdit[] {
  const touched = edits.flatMap((edit) => ("source" in edit && edit.source && nodeAt(edit.source)) || [])
  const synced = [...new Set(touched.map(sceneOf))]
    .flatMap((scene) => [...(scene?.walk() ?? [])])
    .filter(({ source, props }) => source !== undefined && props.syncTo != null)
  if (synced.length === 0) return []
  const [before, after] = [new Batch([], nodeAt), new Batch(edits, nodeAt)]
  return synced.flatMap((clip): SetEdit[] => {
    const props = after.isGone(clip) ? undefined : changeOf(clip, before, after, spanOf)
    return props ? [{ kind: "set", source: clip.source!, props, keyed: clip.keyed, timing: true }] : []
  })
}

function changeOf(clip: SceneNode, before: Batch, after: Batch, spanOf: SpanLookup): Props | undefined {
  const { syncTo, end } = after.props(clip)
  const target = syncTarget(clip)
  // Whoever takes the sync off says where the clip goes.
  if (syncTo == null || typeof target === "string") return undefined
  const isLed = isPair(clip, target, after) || !isPair(clip, target, before)
  const { offset, scale } = after.clockAround(clip)
  const later = () => (laterBy(target, syncTo, before, after) + before.clockAround(clip).offset - offset) / scale
  const by = isLed ? later() : 0
  const { start = 0, sourceIn = 0, rate = 1 } = spanOf(clip) ?? {}
  const asked = after.newHead(clip)
  const askedBy = asked === undefined ? by : asked - (start - sourceIn / rate)
  const staysInSync = isLed && Math.abs(askedBy - by) < 1.5 / frameRateOf(clip)
  const moves = staysInSync ? by : askedBy
  const props: Props = {}
  if (!staysInSync) props.syncTo = undefined
  if (!staysInSync && asked === undefined) props.start = round(start)
  if (staysInSync && asked !== undefined) props.start = clip.props.start
  const seconds = writtenTime(end)
  if (seconds !== undefined && !near(moves, 0)) props.end = round(seconds + moves)
  return Object.keys(props).length > 0 ? props : undefined
}

/** Whether one clip can go by the sound of the other. */
function isPair(clip: SceneNode, target: SceneNode, batch: Batch): boolean {
  const isThere = !batch.isGone(target) || batch.copyOf(target, batch.props(clip).syncTo) !== undefined
  const isWhole = [clip, target].every((each) => batch.props(each).keep == null)
  return isThere && isWhole && near(batch.speed(clip), batch.speed(target))
}

/** How many seconds later the file of a clip plays, or that of its copy with this name. */
function laterBy(clip: SceneNode, name: unknown, before: Batch, after: Batch, seen: readonly SceneNode[] = []): number {
  if (seen.includes(clip) || after.isHeld(clip)) return 0
  const { syncTo } = after.props(clip, name)
  if (clip.props.syncTo == null) return after.fileStart(clip, name) - before.fileStart(clip)
  const target = syncTo == null ? "" : syncTarget(clip)
  return typeof target === "string" ? 0 : laterBy(target, syncTo, before, after, [...seen, clip])
}

/** Elements as a batch leaves them. */
class Batch {
  readonly #props = new Map<Address, Props>()
  readonly #removed = new Set<Address>()
  readonly #parents = new Map<Address, Address>()
  /** They get another holder, and stay where they play. */
  readonly #held = new Set<Address>()
  readonly #copies: InsertEdit[] = []

  constructor(
    edits: readonly Edit[],
    private readonly nodeAt: NodeLookup,
  ) {
    for (const edit of edits) {
      if (edit.kind === "set") this.#props.set(edit.source, { ...this.#props.get(edit.source), ...edit.props })
      if (edit.kind === "keep") this.#props.set(edit.source, { ...this.#props.get(edit.source), keep: edit.keep })
      if (edit.kind === "remove") this.#removed.add(edit.source)
      if (edit.kind === "move") this.#parents.set(edit.source, edit.parent)
      if (edit.kind === "wrap") for (const source of edit.sources) this.#held.add(source)
      if (edit.kind === "unwrap") this.#held.add(edit.source)
      if (edit.kind === "insert" && edit.copied) this.#copies.push(edit)
    }
  }

  isGone = (node: SceneNode) => isIn(node, this.#removed)
  isHeld = (node: SceneNode) => isIn(node, this.#held)

  copyOf = ({ id = "" }: SceneNode, name: unknown) => this.#copies.find(({ copied }) => copied![id] === name)

  /** Of the element, or of its copy with that name. */
  props(node: SceneNode, name?: unknown): Props {
    const copy = name === undefined ? undefined : this.copyOf(node, name)
    return { ...node.props, ...copy?.props, ...this.#props.get((copy ? copy.source : node.source) ?? "") }
  }

  speed = (clip: SceneNode) => playbackRate({ props: this.props(clip) }) / this.clockAround(clip).scale

  /** When the file of a clip starts that the batch gives another head, on the clock of its parent. */
  newHead({ source, props }: SceneNode): number | undefined {
    const { start, sourceIn } = this.#props.get(source!) ?? {}
    if (typeof start !== "number" || typeof sourceIn !== "number") return undefined
    return start - sourceIn / playbackRate({ props })
  }

  /** When the first second of a clip's file plays, in seconds of the scene. */
  fileStart(clip: SceneNode, name?: unknown): number {
    const props = this.props(clip, name)
    const lead = (writtenTime(props.sourceIn) ?? 0) / playbackRate({ props })
    return sceneTime(this.clockAround(clip), (writtenTime(props.start) ?? 0) - lead)
  }

  /** The clock that an element's times are on. */
  clockAround(node: SceneNode): SceneClock {
    const moved = this.#parents.get(node.source ?? "")
    const holder = (moved === undefined ? undefined : this.nodeAt(moved)) ?? node.parent
    if (!holder || holder.tag === "scene" || holder.tag === "stage") return SCENE_CLOCK
    const props = this.props(holder)
    return clockInside(this.clockAround(holder), {
      origin: writtenTime(props.start) ?? 0,
      rate: playbackRate({ props }),
    })
  }
}

function isIn(node: SceneNode, addresses: ReadonlySet<Address>): boolean {
  for (let at: SceneNode | undefined = node; at; at = at.parent) if (addresses.has(at.source ?? "")) return true
  return false
}
