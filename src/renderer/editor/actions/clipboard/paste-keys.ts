// Keyframes that were copied come to the playhead, and keep their distance.

import { cutParts, isCut, type SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import { pendingAddress } from "../../../../shared/source/address"
import type { Address, Edit } from "../../../../shared/source/edits"
import { wholeClip } from "../../cuts/sound/unlink"
import type { ClipboardItem } from "../../elements/clipboard"
import { countedClips } from "../../elements/counted-clips"
import { reIds } from "../../elements/element-ids"
import { clipOf } from "../../elements/params/sections"
import { trackFor } from "../../lanes/keyframes/key-edits"
import { type At, keyAt, paramOf } from "../../lanes/keyframes/param-edits"
import type { EditorProject } from "../../project/editor-project"
import { notify } from "../../ui/toast"
import { clipAtWork, partAt } from "../selection/clip-at-work"

export async function pasteKeys(project: EditorProject, items: readonly ClipboardItem[], time: number): Promise<void> {
  const keys = items.filter(({ key }) => key)
  const from = project.picture.node(keys[0]!.key!.owner)
  const clip = clipAtWork(project, () => true) ?? clipOf(from)
  if (!clip) {
    notify("Select a clip to paste keyframes to.")
    return
  }
  const whole = wholeClip(clip)
  // Those of an effect go back to it, as other clips may not have one like it.
  const ownerOf = (address: Address) => {
    const owner = project.picture.node(address)
    return owner && clipOf(owner) !== owner ? owner : whole
  }
  // The keyframes of a cut clip are on the clocks of its parts.
  const played = (isCut(whole) && partAt(project, cutParts(whole), () => time)) || clip
  const edits = planPasteKeys(keys, ownerOf, project.picture.playheadOn(played, time))
  const result = await project.edits.writeTo(clip, edits, `Paste ${countedClips(keys)}`)
  if (result) project.selection.set(edits.flatMap((edit) => (isKey(edit) ? (result.ids[edit.source!] ?? []) : [])))
}

const isKey = (edit: Edit): edit is Extract<Edit, { kind: "insert" }> =>
  edit.kind === "insert" && edit.jsx !== undefined

/** A key that stands where one comes makes way for it. */
function planPasteKeys(
  items: readonly ClipboardItem[],
  ownerOf: (address: Address) => SceneNode,
  { local, tolerance }: At,
): Edit[] {
  const first = Math.min(...items.map(({ key }) => key!.time))
  const { snippets } = reIds(items.map(({ jsx }) => jsx))
  const added = new Map<string, Address>()
  return items.flatMap(({ key }, i): Edit[] => {
    const { owner, property, time } = key!
    const param = paramOf(ownerOf(owner), { prop: property })
    const at = round(local + time - first)
    const place = `${param.owner.source} ${property}`
    const track = param.track?.source ?? added.get(place)
    const { parent, edits } = trackFor({ owner: param.owner.source!, track }, property)
    added.set(place, parent)
    const there = keyAt(param, { local: at, tolerance })?.source
    return [
      ...edits,
      ...(there ? [{ kind: "remove" as const, source: there }] : []),
      { kind: "insert", parent, jsx: snippets[i]!, props: { time: at }, source: pendingAddress() },
    ]
  })
}
