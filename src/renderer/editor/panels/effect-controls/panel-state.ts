// What people have opened and picked in Effect Controls. It is no part of the document, and lasts as long as the page.

import { createSignal } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { wholeClip } from "../../cuts/sound/unlink"
import { clipOf, type Section } from "../../elements/params/sections"
import type { Selection } from "../../project/selection/selection"

/** The row that commands act on, by its key. */
export const [activeRow, setActiveRow] = createSignal<string>()

/** Makes a row the current one. One of an effect selects that, so that Delete takes it away and not its clip. */
export function pickRow(selection: Selection, clip: SceneNode, section: Section, key: string): void {
  setActiveRow(key)
  const isOnEffect = selection.nodes().some((node) => clipOf(node) !== node && node.tag !== "keyframe")
  if (!section.isFixed) selection.select(section.owner.source)
  else if (isOnEffect) selection.select(clip.source)
}

/** Sections that are folded away, each of one clip. */
export const [isCollapsed, toggleCollapsed] = switches()
/** Rows with their graphs open, each of one clip. */
export const [isGraphOpen, toggleGraph] = switches()

type Switches = [isOn: (clip: SceneNode, key: string) => boolean, toggle: (clip: SceneNode, key: string) => void]

function switches(): Switches {
  const [on, setOn] = createSignal<readonly string[]>([])
  // The parts of a cut clip take turns.
  const keyOf = (clip: SceneNode, key: string) => `${wholeClip(clip).source}/${key}`
  return [
    (clip, key) => on().includes(keyOf(clip, key)),
    (clip, key) => {
      const others = on().filter((open) => open !== keyOf(clip, key))
      setOn(others.length < on().length ? others : [...others, keyOf(clip, key)])
    },
  ]
}
