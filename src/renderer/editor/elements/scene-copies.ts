// What a copied scene doesn't share with the first one.

import type { SceneNode } from "../../../runtime/scene/node"
import type { Props } from "../../../shared/source/edits"

/** A name of its own, beside those of the scenes that there are. */
export function copyName(name: unknown, scenes: readonly Pick<SceneNode, "props">[]): Props {
  if (typeof name !== "string" || name === "") return {}
  const taken = new Set(scenes.map(({ props }) => props.name))
  let free = `${name} copy`
  for (let count = 2; taken.has(free); count++) free = `${name} copy ${count}`
  return { name: free }
}

/** Edits keep it beside the project when it stands among their props, so it has to go from the text. */
const ACTIVE = /^(<scene\b[^>]*?)\s+active(?:=\{true\})?(?=[\s/>])/

/** The text of a scene that the project doesn't open with. */
export const unopened = (jsx: string) => jsx.replace(ACTIVE, "$1")
