import { type Accessor, createMemo, createSelector, createSignal } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { Picture } from "../picture/picture"

interface SelectOptions {
  /** Adds the element, or makes it the primary one. */
  extend?: boolean
  /** Adds the element, or takes it out. */
  toggle?: boolean
}

/** The elements at work, by address and in the order in which they were picked. */
export interface Selection {
  sources: Accessor<readonly string[]>
  /** Wakes only those whose answer changed. */
  isSelected(source: string | undefined): boolean
  /** Without options the element is selected alone; without an element nothing is. */
  select(source?: string | null, options?: SelectOptions): void
  set(sources: readonly (string | null | undefined)[]): void
  /** The selected elements that stand. A loop can render several at one address. The stage is never worked on. */
  nodes: Accessor<readonly SceneNode[]>
  /** The selected nodes that lie in no other selected one. */
  roots(): SceneNode[]
}

export function createSelection({ mount, shape }: Pick<Picture, "mount" | "shape">) {
  const [sources, setSources] = createSignal<readonly string[]>([])
  const selected = createMemo(() => new Set(sources()))
  const isSelected = createSelector<ReadonlySet<string>, string | undefined>(
    selected,
    (source, all) => source !== undefined && all.has(source),
  )
  const nodes = createMemo(
    () => {
      shape()
      const world = mount()?.world
      return world ? sources().flatMap((source) => world.allBySource(source).filter(({ tag }) => tag !== "stage")) : []
    },
    undefined,
    { equals: (a, b) => a.length === b.length && a.every((node, i) => node === b[i]) },
  )

  return {
    sources,
    isSelected,
    select: (source?: string | null, options?: SelectOptions) => void setSources(picked(sources(), source, options)),
    set: (next: readonly (string | null | undefined)[]) =>
      void setSources([...new Set(next.filter((source) => source != null))]),
    nodes,
    roots(): SceneNode[] {
      const all = new Set(nodes())
      return [...all].filter((node) => !isInside(node, all))
    },
    /** Follows the selected elements to where they are now, if anywhere; the list stays the same object when all stay. */
    follow(now: (source: string) => string | undefined): void {
      const next = sources().map(now)
      if (next.some((source, i) => source !== sources()[i])) setSources(next.filter((source) => source !== undefined))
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
