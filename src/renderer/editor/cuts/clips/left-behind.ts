// What goes by another clip, when that one goes.

import type { SceneNode } from "../../../../runtime/scene/node"
import { sceneOf } from "../../../../runtime/scene/node"
import type { Span } from "../../../../runtime/timing/spans"
import { syncTarget } from "../../../../runtime/timing/sync"
import { round } from "../../../../shared/numbers"
import type { Address, Edit, RemoveEdit, SetEdit } from "../../../../shared/source/edits"
import { captionsOf } from "./captions-of"

/** When a node plays, on the clock of its parent. */
export type SpanLookup = (node: SceneNode) => Span | undefined

/**
 * Captions that are left with nothing to follow would keep the scene from rendering: they go with their clip. What was
 * lined up with it by its sound stays where it lies.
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
  return [
    ...edits,
    ...captions.map(({ source }): RemoveEdit => ({ kind: "remove", source: source! })),
    ...synced.map((node): SetEdit => {
      const start = round(spanOf(node)?.start ?? 0)
      return { kind: "set", source: node.source!, props: { syncTo: undefined, start }, keyed: node.keyed }
    }),
  ]
}

function isIn(node: SceneNode | string, holders: ReadonlySet<SceneNode>): boolean {
  for (let at = typeof node === "string" ? undefined : node; at; at = at.parent) if (holders.has(at)) return true
  return false
}
