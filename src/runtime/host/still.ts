import type { Still } from "../../shared/source/tags"
import { SceneNode } from "../scene/node"
import { createTextNode, sizeSurfaces } from "./renderer"

/** Makes elements that never change, and texts. Of a long film the browser reads JSON many times faster than code. */
export function makeStills(json: string): (SceneNode | string)[] {
  return (JSON.parse(json) as (Still | string)[]).map((still) => (typeof still === "string" ? still : make(still)))
}

/** Nobody has seen the element yet, so nobody is told of what it gets. */
function make([tag, props, inside = []]: Still): SceneNode {
  const node = new SceneNode(tag)
  for (let i = 0; i < props.length; i += 2) node.props[props[i] as string] = props[i + 1]
  for (const each of inside) {
    const child = typeof each === "string" ? createTextNode(each) : make(each)
    child.parent = node
    node.children.push(child)
  }
  sizeSurfaces(node)
  return node
}
