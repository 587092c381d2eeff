import type { SceneNode } from "../../../runtime/scene/node"
import type { Address } from "../../../shared/source/edits"
import type { EditorProject } from "../project/editor-project"
import type { Picture } from "../project/picture/picture"
import { notify } from "../ui/toast"

/** The open scene, for something new to go into. Where there is none, people hear what to do. */
export function sceneToFill(picture: Picture): { scene: SceneNode; parent: Address } | undefined {
  const open = picture.scene()
  if (open?.source) return { scene: open, parent: open.source }
  notify("Nothing to add a layer to. Open a scene first.", "error")
  return undefined
}

/** Adds a layer for other clips to lie in. */
export async function addLayer({ picture, edits }: EditorProject): Promise<void> {
  const parent = sceneToFill(picture)?.parent
  if (!parent) return
  await edits.write([{ kind: "insert", parent, tag: "sequence", props: { name: "Layer" } }], undefined, "Add layer")
}
