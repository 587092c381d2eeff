import type { SceneNode } from "../../../../runtime/scene/node"
import { pendingAddress } from "../../../../shared/source/address"
import type { Edit } from "../../../../shared/source/edits"
import { PAINT_TAGS } from "../../../../shared/source/tags"
import { wholeClip } from "../../cuts/sound/unlink"
import type { ClipboardItem } from "../../elements/clipboard"
import { countedClips } from "../../elements/counted-clips"
import { reIds } from "../../elements/element-ids"
import type { EditorProject } from "../../project/editor-project"
import { unlocked } from "../selection/selected"
import { asCalledHere } from "./footage"

const LOOK_TAGS: ReadonlySet<string> = new Set([...PAINT_TAGS, "stroke", "shadow", "effect", "animation"])

/** Whether it makes up the look of the element that it stands in. */
export const isLook = ({ tag }: { tag: string }) => LOOK_TAGS.has(tag)

/** Gives what was copied of one clip's look to others. Beside them it would change the whole scene. */
export async function pasteLook(
  { timeline, edits, libraries }: EditorProject,
  items: readonly ClipboardItem[],
  clips: readonly SceneNode[],
): Promise<void> {
  const free = [...new Set(unlocked(timeline, clips).map(wholeClip))]
  if (free.length === 0) return
  await edits.write(
    free.flatMap((clip) => planLook(items, clip)).map(asCalledHere(libraries, items)),
    undefined,
    `Paste look to ${countedClips(free)}`,
  )
}

function planLook(items: readonly ClipboardItem[], clip: SceneNode): Edit[] {
  const { snippets } = reIds(items.map(({ jsx }) => jsx))
  // A clip has one grade.
  const replaced = items.some(({ tag }) => tag === "colorGrade") ? clip.childrenOf("colorGrade") : []
  return [
    ...replaced.flatMap(({ source }): Edit[] => (source ? [{ kind: "remove", source }] : [])),
    ...snippets.map((jsx): Edit => ({ kind: "insert", parent: clip.source!, jsx, source: pendingAddress() })),
  ]
}
