import { createSignal } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { Picture } from "../picture/picture"

export interface SelectOptions {
  /** Adds the element, or makes it the primary one. */
  extend?: boolean
  /** Adds the element, or takes it out. */
  toggle?: boolean
}

export type Selection = ReturnType<typeof createSelection>

/** The elements at work, by address and in the order in which they were picked. The last one is the primary. */
export function createSelection({ mount }: Pick<Picture, "mount">) {
  const [sel, setSel] = createSignal<readonly string[]>([])

  /** A loop can render several nodes at one address. The stage is never worked on. */
  function selectedNodes(): SceneNode[] {
    const world = mount()?.world
    return world ? sel().flatMap((source) => world.allBySource(source).filter(({ tag }) => tag !== "stage")) : []
  }

  return {
    sel,
    primary: () => sel().at(-1) ?? null,
    isSelected: (source: string | undefined) => source !== undefined && sel().includes(source),
    /** Without options the element is selected alone; without an element nothing is. */
    select: (source?: string | null, options?: SelectOptions) => setSel(picked(sel(), source, options)),
    setSelection: (sources: readonly (string | null | undefined)[]) =>
      setSel([...new Set(sources.filter((source) => source != null))]),
    selectedNodes,
    /** The selected nodes that lie in no other selected one. */
    selectedRoots(): SceneNode[] {
      const nodes = new Set(selectedNodes())
      return [...nodes].filter((node) => !isInside(node, nodes))
    },
    /** Drops what no longer stands; the list stays the same object when everything does. */
    keepSelected(stands: (source: string) => boolean): void {
      if (!sel().every(stands)) setSel(sel().filter(stands))
    },
  }
}

function picked(
  sel: readonly string[],
  source: string | null | undefined,
  { extend = false, toggle = false }: SelectOptions = {},
): readonly string[] {
  if (source == null) return extend || toggle ? sel : []
  if (!extend && !toggle) return [source]
  const others = sel.filter((other) => other !== source)
  return toggle && others.length < sel.length ? others : [...others, source]
}

function isInside({ parent }: SceneNode, nodes: ReadonlySet<SceneNode>): boolean {
  for (let at = parent; at; at = at.parent) if (nodes.has(at)) return true
  return false
}
