// Builds scene graphs by hand, and writes them down, for tests.

import { type Props, SceneNode } from "./node"
import { World } from "./world"

/** A node with props and children; a text becomes a text node. */
export function node(tag: string, props: Props = {}, ...children: (SceneNode | string)[]): SceneNode {
  const made = new SceneNode(tag)
  Object.assign(made.props, props)
  for (const child of children) append(made, typeof child === "string" ? textNode(child) : child)
  return made
}

/** Mounts a stage in a world of its own. */
export function mount(stage: SceneNode): World {
  const world = new World()
  append(world.root, stage)
  for (const below of stage.walk()) below.world = world
  world.reshape()
  return world
}

/** A tree in one line, each node by its id, else its tag; a text as it reads. */
export function written({ tag, text, id, children }: SceneNode): string {
  if (tag === "#text") return text
  const name = id ?? tag
  return children.length === 0 ? name : `${name}(${children.map(written).join(" ")})`
}

export function append(parent: SceneNode, child: SceneNode): void {
  child.parent = parent
  parent.children.push(child)
}

function textNode(text: string): SceneNode {
  const made = new SceneNode("#text")
  made.text = text
  return made
}
