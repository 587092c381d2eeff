import { CutPart } from "../../../../runtime/scene/node"
import type { SetEdit } from "../../../../shared/source/edits"
import type { EditorProject } from "../../project/editor-project"

/** The elements that play a file, each once, by what their `src` says. */
export function usesOf({ mount }: Pick<EditorProject, "mount">, src: string): Pick<SetEdit, "source" | "keyed">[] {
  const uses = new Map<string, Pick<SetEdit, "source" | "keyed">>()
  for (const node of mount()?.world.stage?.walk() ?? []) {
    const { source, keyed, props } = node
    if (source && props.src === src && !(node instanceof CutPart)) uses.set(source, { source, keyed })
  }
  return [...uses.values()]
}
