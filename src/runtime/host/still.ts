import { WRITTEN_PROPS } from "../../shared/source/tags"
import type { SceneNode } from "../scene/node"
import { createElement, createTextNode, insertNode, setProp } from "./renderer"

/**
 * An element that never changes, with all that is in it. The compiler writes such elements as data: `props` has names
 * and values in turn.
 */
export function still(tag: string, props: readonly unknown[], children: readonly (SceneNode | string)[] = []) {
  const node = createElement(tag)
  setProp(node, WRITTEN_PROPS, props)
  for (const child of children) insertNode(node, typeof child === "string" ? createTextNode(child) : child)
  return node
}
