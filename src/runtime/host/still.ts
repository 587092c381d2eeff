import { type Still, WRITTEN_PROPS } from "../../shared/source/tags"
import type { SceneNode } from "../scene/node"
import { createElement, createTextNode, insertNode, setProp } from "./renderer"

/** Makes elements that never change, and texts. Of a long film the browser reads JSON many times faster than code. */
export function makeStills(json: string): (SceneNode | string)[] {
  return (JSON.parse(json) as (Still | string)[]).map((still) => (typeof still === "string" ? still : make(still)))
}

function make([tag, props, inside = []]: Still): SceneNode {
  const node = createElement(tag)
  setProp(node, WRITTEN_PROPS, props)
  for (const child of inside) insertNode(node, typeof child === "string" ? createTextNode(child) : make(child))
  return node
}
