import { type Accessor, batch, createSignal, getListener, onCleanup } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import type { World } from "../../../../runtime/scene/world"

/**
 * What changed in the composition on show. Each reader wakes for what it shows, and none for the clock. The values say
 * nothing, only that they moved; while the project plays they move seldom.
 */
export interface Changes {
  /** An element came, went, moved in the tree or got another address. */
  shape: Accessor<string>
  /** Something may play at another time: an element was retimed, or a file's length became known. */
  timing: Accessor<string>
  /** Any element, prop or text changed. */
  content: Accessor<string>
  /** Wakes the reader when this one element changed: its props, its text or its list of children. */
  follow(node: SceneNode): void
}

interface Watcher {
  see(): void
  wake(): void
  readers: number
}

export function createChanges() {
  const [shape, setShape] = createSignal("")
  const [timing, setTiming] = createSignal("")
  const [content, setContent] = createSignal("")
  const watchers = new Map<SceneNode, Watcher>()

  return {
    shape,
    timing,
    content,
    follow(node: SceneNode): void {
      if (!getListener()) return
      const watcher = watchers.get(node) ?? createWatcher()
      watchers.set(node, watcher)
      watcher.readers++
      onCleanup(() => {
        if (--watcher.readers === 0) watchers.delete(node)
      })
      watcher.see()
    },

    /** Wakes whoever reads what changed since it was last told. */
    tell({ world, media }: { world: World; media: { readonly version: number } }): void {
      const mount = world.root.uid
      batch(() => {
        setShape(`${mount} ${world.shape}`)
        setTiming(`${mount} ${world.timing} ${media.version}`)
        setContent(`${mount} ${world.version} ${media.version}`)
        for (const node of world.news ?? []) watchers.get(node)?.wake()
      })
      world.news = new Set()
    },
  }
}

function createWatcher(): Watcher {
  const [see, set] = createSignal(undefined, { equals: false })
  return { see, wake: () => set(undefined), readers: 0 }
}
