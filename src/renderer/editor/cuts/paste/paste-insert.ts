// Pastes that open time for themselves at the playhead.

import { round } from "../../../../shared/numbers"
import { pendingAddress } from "../../../../shared/source/address"
import type { Address, InsertEdit } from "../../../../shared/source/edits"
import { snapToFrame } from "../../../../shared/time"
import type { ClipboardItem } from "../../elements/clipboard"
import type { Spot } from "../../lanes/landing/paint-order"
import { insertLanes } from "../../lanes/landing/paste-lanes"
import { type Ctx, NEAR, type Timed } from "../clips/timed"
import { type CutPlan, refuse } from "../plan/plan"
import { isOn } from "../plan/ripple"
import { planInsertTime } from "../time/lift"
import { copyTimes } from "./copy-times"
import { newLayer, withDissolves } from "./layers"
import { copyProps, type Landed, noLaneHint, type PasteTimeline, withFreshIds } from "./paste"

/**
 * A paste that finds no lane has a refusal as its plan and two empty lists.
 */
export interface InsertedPaste {
  /** Opens the time, which its delta tells. */
  plan: CutPlan
  /**
   * Order matters: a layer comes before the items that name its pending address as their parent,
   * and an element before the one placed after it.
   */
  inserts: InsertEdit[]
  landed: Landed[]
}

/** None of the items is a scene. `hasClip` tells whether a clip with that id stands in the one that they go to. */
export function planPasteInsert(
  ctx: Ctx,
  items: readonly ClipboardItem[],
  scene: Address,
  playhead: number,
  { tracks, view, fps }: PasteTimeline,
  hasClip: (id: string) => boolean,
): InsertedPaste {
  const time = snapToFrame(playhead, fps)
  // Items keep their distances: spans 4–6 and 7–9 give a `first` of 4 and a length of 5, so at a
  // playhead of 10 they land at 10–12 and 13–15. An item without a span counts as one frame from
  // 0.
  const first = Math.min(...items.map(({ span }) => span?.[0] ?? 0))
  const length = Math.max(...items.map(({ span }) => span?.[1] ?? 1 / fps)) - first
  const tags = items.map(({ tag }) => tag)
  const lanes = insertLanes(tracks, view, tags, { start: time, end: time + length })
  if (typeof lanes === "string") return { plan: refuse(noLaneHint(lanes)), inserts: [], landed: [] }

  // The lanes were asked for by the order of `items` and are read below by the index in `copies`,
  // so both must have the same order.
  const { copies, copied, isCopied } = withFreshIds(items)
  const isThere = (id: string) => isCopied(id) || hasClip(id)
  const insertOf = (item: ClipboardItem, parent: Address): InsertEdit & { source: Address } => {
    const { jsx, span } = item
    const times = span ? copyTimes(item, time + span[0] - first) : { start: round(time - first) }
    return { kind: "insert", parent, jsx, props: copyProps(item, times, isThere), source: pendingAddress(), copied }
  }
  let spot: Spot = layerSpot(ctx, time, lanes.lanes)
  const inserts: InsertEdit[] = []
  const landed: Landed[] = []
  for (const together of withDissolves(copies)) {
    const [item] = together as [ClipboardItem]
    // Items that dissolve into each other share a new layer, and only that layer gets a place in
    // the scene.
    const own = together.length > 1 ? newLayer({ parent: scene }) : insertOf(item, scene)
    // Captions go on top of all pictures.
    inserts.push(item.tag === "captions" ? own : { ...own, ...spot })
    // The next element goes right over this one, so the copies keep their own paint order.
    // Captions don't move the spot.
    if (item.tag !== "captions") spot = { after: own.source }
    if (together.length > 1) inserts.push(...together.map((each) => insertOf(each, own.source)))
    // `indexOf` compares by identity, so the groups must hold the very objects of `copies`.
    const asked = together.map((each) => lanes.asked[copies.indexOf(each)])
    landed.push({ source: own.source, asked: Object.assign({}, ...asked) })
  }
  // Opens the same stretch on the same lanes that the inserts were timed for.
  return { plan: planInsertTime(ctx, time, length, lanes.lanes), inserts, landed }
}

/** The place in the picture that keeps what is inserted in the layer of the clips beside it. */
function layerSpot({ clips }: Ctx, time: number, lanes: ReadonlySet<string>): Spot {
  // Lanes starting with "V" decide where there are some; otherwise all the given lanes count.
  const pictured = new Set([...lanes].filter((lane) => lane.startsWith("V")))
  const on = clips.filter((clip) => clip.source !== undefined && isOn(clip, pictured.size > 0 ? pictured : lanes))
  // A clip whose parent has a source is anchored by that parent, so the paste lands beside the
  // parent and not inside it.
  const element = (clip: Timed) => clip.parent?.source ?? clip.source
  let before: Timed | undefined
  let after: Timed | undefined
  for (const clip of on) {
    // At a time of 5, clips starting at 0, 3, 5 and 8 give 3 as `before` and 5 as `after`: one
    // that starts at the playhead comes after it. Among equal starts, the later in the list wins
    // for `before` and the earlier for `after`.
    if (clip.start < time - NEAR) {
      if (!before || clip.start >= before.start) before = clip
    } else if (!after || clip.start < after.start) after = clip
  }
  // `after` counts only when nothing starts earlier. Without either, the spot is empty and names
  // no neighbour.
  if (before) return { after: element(before) }
  return after ? { before: element(after) } : {}
}
