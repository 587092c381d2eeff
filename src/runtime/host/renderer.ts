// The framework's renderer over the scene graph: every element that a project renders becomes a node here.

import { createRenderer } from "solid-js/universal"
import { USE_PROP, WRITTEN_PROPS } from "../../shared/source/tags"
import { detach, settle } from "../scene/attach"
import { reshapes, SceneNode, type SurfaceCanvas } from "../scene/node"
import { recordSurfaceBox } from "../scene/surface"
import { unescapeText } from "../scene/unescape-text"
import { drawnNow, withoutRepeatedUse } from "./uses"

export { createComponent } from "./uses"

export const {
  render,
  effect,
  memo,
  createElement,
  createTextNode,
  insertNode,
  insert,
  spread,
  setProp,
  mergeProps,
  use,
} = createRenderer<SceneNode>({
  createElement: (tag) => drawnNow(new SceneNode(tag)),

  createTextNode(value) {
    const node = new SceneNode("#text")
    node.text = unescapeText(String(value))
    return node
  },

  isTextNode: (node) => node.isText,

  replaceText(node, value) {
    node.text = unescapeText(String(value))
    node.parent?.touch("#text")
  },

  setProperty(node, name, value) {
    if (name !== WRITTEN_PROPS) return setOne(node, name, value)
    const props = value as readonly unknown[]
    for (let i = 0; i < props.length; i += 2) setOne(node, props[i] as string, props[i + 1])
  },

  insertNode(parent, node, anchor) {
    if (!(node instanceof SceneNode)) throw new Error(notContent(parent, node))
    // A swap of neighbours puts one of them before itself.
    if (anchor === node && node.parent === parent) return
    detach(node)
    const at = anchor?.parent === parent ? parent.children.indexOf(anchor) : -1
    if (at < 0) parent.children.push(node)
    else parent.children.splice(at, 0, node)
    node.parent = parent
    withoutRepeatedUse(node)
    if (node.tag === "surfacePaint") sizeSurfaces(parent)
    settle(node, parent.world)
    changed(parent, node)
  },

  removeNode(parent, node) {
    // What has moved on to another parent stays there.
    if (node.parent !== parent) return
    detach(node)
    changed(parent, node)
    settle(node, undefined)
  },

  getParentNode: (node) => node.parent,
  getFirstChild: (node) => node.children[0],
  getNextSibling(node) {
    const siblings = node.parent?.children
    return siblings?.[siblings.indexOf(node) + 1]
  },
})

/** Braces can give anything, such as a record, or the promise of a component that is async. */
function notContent({ tag, source }: SceneNode, given: unknown): string {
  const holder = tag === "#root" ? "The project" : `<${tag}>${source ? ` (${source})` : ""}`
  if (given instanceof Promise) return `${holder} was given a promise to show. A component cannot be async.`
  return `${holder} was given a value of type ${typeof given} to show. Give it an element, a text or a number.`
}

/** Text has no address: a caption that swaps its words leaves the tree's index standing. */
function changed(parent: SceneNode, child: SceneNode): void {
  if (child.isText) parent.touch("#text")
  else parent.reshape()
}

/** The canvas of a surface, and of surface paints right below a node, follow the size that the project wrote. */
export function sizeSurfaces({ tag, element, props, children }: SceneNode): void {
  if (tag === "surface") size(element, props)
  for (const child of children) if (child.tag === "surfacePaint") size(child.element, props)
}

function size(canvas: SurfaceCanvas | undefined, props: SceneNode["props"]): void {
  if (!canvas) return
  for (const side of ["width", "height"] as const) {
    const length = props[side]
    if (typeof length !== "number" || !Number.isFinite(length) || length <= 0) continue
    if (canvas[side] !== Math.round(length)) canvas[side] = Math.round(length)
  }
  recordSurfaceBox(canvas)
}

function setOne(node: SceneNode, name: string, value: unknown): void {
  if (name === "ref" || name === USE_PROP) return
  if (value === undefined) delete node.props[name]
  else node.props[name] = value
  if (name === "width" || name === "height") sizeSurfaces(node)
  if (reshapes(node, name)) node.reshape()
  else node.touch(name)
}
