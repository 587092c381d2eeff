// Copies in layers: clips dissolve into each other only there.

import type { SceneClock } from "../../../../runtime/timing/scene-clock"
import { round } from "../../../../shared/numbers"
import { pendingAddress } from "../../../../shared/source/address"
import type { Address, InsertEdit, Placement, Props } from "../../../../shared/source/edits"
import { snapToFrame } from "../../../../shared/time"
import type { ClipboardItem } from "../../elements/clipboard"
import { near } from "../clips/timed"
import { copyTimes } from "./copy-times"

/** The clock of what stands in a layer. */
export interface LayerClock extends SceneClock {
  fps: number
}

/** The items one by one, but those together that dissolve into each other: they come in a layer of their own. */
export function withDissolves(items: readonly ClipboardItem[]): ClipboardItem[][] {
  const ofLayers: ClipboardItem[][] = []
  for (const item of items) {
    const last = ofLayers.at(-1)
    if (last && item.layer !== undefined && last[0]!.layer === item.layer) last.push(item)
    else ofLayers.push([item])
  }
  return ofLayers.flatMap((layer) =>
    layer.slice(0, -1).some(({ dissolves }) => dissolves) ? [layer] : layer.map((item) => [item]),
  )
}

export function newLayer(place: Placement): InsertEdit & { source: Address } {
  return { kind: "insert", tag: "sequence", props: { name: "Layer" }, source: pendingAddress(), ...place }
}

type Timed = Pick<ClipboardItem, "span" | "ends" | "lead">

/**
 * When copies play that stay in a layer: from the playhead on. Where they would lie exactly on what they were copied from,
 * and hide it, they come right behind that.
 */
export function timesInLayer(copies: readonly Timed[], { offset, scale, fps }: LayerClock, playhead: number) {
  const spans = copies.flatMap(({ span }) => (span ? [span] : []))
  const [first, last] = [Math.min(...spans.map(([start]) => start)), Math.max(...spans.map(([, end]) => end))]
  const shift = (near(playhead, first) ? last : playhead) - first
  const onClock = (time: number) => round((time - offset) / scale)
  return {
    timesOf: (copy: Timed): Props => copyTimes(copy, snapToFrame((copy.span?.[0] ?? 0) + shift, fps), onClock),
    end: spans.length > 0 ? last + shift : undefined,
  }
}
