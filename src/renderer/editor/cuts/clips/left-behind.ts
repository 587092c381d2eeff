// What goes by another clip, when that one goes.

import { CutPart, type SceneNode, sceneOf } from "../../../../runtime/scene/node"
import type { Span } from "../../../../runtime/timing/spans"
import { syncTarget } from "../../../../runtime/timing/sync"
import { round } from "../../../../shared/numbers"
import type { Address, Edit, RemoveEdit, SetEdit } from "../../../../shared/source/edits"
import { captionsOf } from "./captions-of"

/** When a node plays, on the clock of its parent. */
export type SpanLookup = (node: SceneNode) => Span | undefined

/**
 * Captions that are left with nothing to follow would keep the scene from rendering: they go with their clip, and so do
 * layers that are left empty. What was lined up with it by its sound stays where it lies.
 */
export function withLeftBehind(
  edits: readonly Edit[],
  nodeAt: (address: Address) => SceneNode | undefined,
  spanOf: SpanLookup = () => undefined,
): Edit[] {
  const removed = new Set(edits.flatMap((edit) => (edit.kind === "remove" ? edit.source : [])))
  if (removed.size === 0) return [...edits]
  const isLeftTo = (prop: string) => {
    const redirected = new Set(edits.flatMap((edit) => (edit.kind === "set" && edit.props?.[prop] ? edit.source : [])))
    return ({ source }: SceneNode) => source !== undefined && !removed.has(source) && !redirected.has(source)
  }
  const gone = new Set([...removed].flatMap((source) => nodeAt(source) ?? []))
  const captions = [...gone].flatMap(captionsOf).filter(isLeftTo("follow"))
  const synced = [...new Set([...gone].map(sceneOf))]
    .flatMap((scene) => [...(scene?.walk() ?? [])])
    .filter((node) => node.props.syncTo != null && !isIn(node, gone) && isIn(syncTarget(node), gone))
    .filter(isLeftTo("syncTo"))
  for (const caption of captions) gone.add(caption)
  return [
    ...edits,
    ...captions.map(({ source }): RemoveEdit => ({ kind: "remove", source: source! })),
    ...emptied(gone, edits).map(({ source }): RemoveEdit => ({ kind: "remove", source: source!, mayStay: true })),
    ...synced.map((node): SetEdit => {
      const start = round(spanOf(node)?.start ?? 0)
      return { kind: "set", source: node.source!, props: { syncTo: undefined, start }, keyed: node.keyed }
    }),
  ]
}

/** The layers that lose all their clips, those within others first. */
function emptied(gone: ReadonlySet<SceneNode>, edits: readonly Edit[]): SceneNode[] {
  const taking = new Set(edits.flatMap((edit) => ("parent" in edit ? edit.parent : [])))
  const all = new Set(gone)
  const layers: SceneNode[] = []
  for (const { parent: layer } of all) {
    if (layer?.tag !== "sequence" || layer.source === undefined || all.has(layer) || taking.has(layer.source)) continue
    const isLeft = layer.nodeChildren().some((clip) => !all.has(clip instanceof CutPart ? clip.cut : clip))
    if (isLeft) continue
    all.add(layer)
    layers.push(layer)
  }
  return layers
}

function isIn(node: SceneNode | string, holders: ReadonlySet<SceneNode>): boolean {
  for (let at = typeof node === "string" ? undefined : node; at; at = at.parent) if (holders.has(at)) return true
  return false
}
