import type { SceneNode } from "../../../runtime/scene/node"
import { pendingAddress } from "../../../shared/source/address"
import type { Address } from "../../../shared/source/edits"
import type { EditorProject } from "../project/editor-project"
import type { Picture } from "../project/picture/picture"
import { notify } from "../ui/toast"
import { planGroup } from "./selection/group"
import { selectedWholes, unlocked } from "./selection/selected"

/** The open scene, for something new to go into. Where there is none, people hear what to do. */
export function sceneToFill(picture: Picture): { scene: SceneNode; parent: Address } | undefined {
  const open = picture.scene()
  if (open?.source) return { scene: open, parent: open.source }
  notify("Nothing to add a layer to. Open a scene first.", "error")
  return undefined
}

const LAYER = { tag: "sequence", props: { name: "Layer" } }

/** Adds a layer. Several clips that are selected come into it, and stay where and when they were. */
export async function addLayer({ picture, edits, selection, timeline }: EditorProject): Promise<void> {
  const parent = sceneToFill(picture)?.parent
  if (!parent) return
  const clips = selectedWholes(selection).filter((clip) => clip.parent === picture.scene())
  const together = clips.length > 1 ? planGroup(unlocked(timeline, clips), pendingAddress()) : []
  const wrapped =
    "error" in together ? [] : together.map((edit) => (edit.kind === "wrap" ? { ...edit, ...LAYER } : edit))
  await edits.write(wrapped.length > 0 ? wrapped : [{ kind: "insert", parent, ...LAYER }], undefined, "Add layer")
}
