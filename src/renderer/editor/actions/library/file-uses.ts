import { CutPart } from "../../../../runtime/scene/node"
import type { SetEdit } from "../../../../shared/source/edits"
import type { Picture } from "../../project/picture/picture"

export type FileUse = Pick<SetEdit, "source" | "keyed">

/** The elements that play files, each once, by what their `src` says. */
export function fileUses(picture: Picture): ReadonlyMap<string, FileUse[]> {
  const uses = new Map<string, FileUse[]>()
  const seen = new Set<string>()
  for (const node of picture.mount()?.world.stage?.walk() ?? []) {
    const { source, keyed } = node
    const { src } = node.props
    if (!source || seen.has(source) || typeof src !== "string" || node instanceof CutPart) continue
    seen.add(source)
    uses.set(src, [...(uses.get(src) ?? []), { source, keyed }])
  }
  return uses
}
