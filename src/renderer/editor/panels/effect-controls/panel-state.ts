// What people have opened and picked in Effect Controls. It is no part of the document, and lasts as long as the page.

import { createSignal } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"

/** The row that commands act on, by its key. */
export const [activeRow, setActiveRow] = createSignal<string>()

/** Sections that are folded away, each of one clip. */
export const [isCollapsed, toggleCollapsed] = switches()
/** Rows with their graphs open, each of one clip. */
export const [isGraphOpen, toggleGraph] = switches()

type Switches = [isOn: (clip: SceneNode, key: string) => boolean, toggle: (clip: SceneNode, key: string) => void]

function switches(): Switches {
  const [on, setOn] = createSignal<readonly string[]>([])
  const keyOf = ({ source }: SceneNode, key: string) => `${source}/${key}`
  return [
    (clip, key) => on().includes(keyOf(clip, key)),
    (clip, key) => {
      const others = on().filter((open) => open !== keyOf(clip, key))
      setOn(others.length < on().length ? others : [...others, keyOf(clip, key)])
    },
  ]
}
