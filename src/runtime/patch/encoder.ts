import { USE_PROP } from "../../shared/source/tags"
import { makeTogether, takeTogether } from "../scene/inerts"
import { emptyProps, type Props, type SceneNode } from "../scene/node"
import { withAncestors } from "../scene/world"
import type { Patch } from "./messages"

/** What the host holds of one node. */
interface Sent {
  props: Props
  children: number[]
  text: string
}

const NO_PROPS: Props = emptyProps()
const NO_CHILDREN: number[] = []

/** Tells the host what changed in the realm's scene graph. Costs what changed, not what the graph holds. */
export class SceneEncoder {
  /** Every node that the host has been told of, by uid, in the order first sent. */
  readonly nodes = new Map<number, SceneNode>()
  /** Those of them that have a canvas. */
  readonly surfaces = new Set<SceneNode>()
  readonly #sent = new Map<number, Sent>()
  readonly #touched = new Set<SceneNode>()
  /** Texts that went in place of the nodes made from them, by the first one's uid, up to that behind the last. */
  readonly #whole = new Map<number, { json: string; end: number; uses: unknown }>()

  constructor(private readonly root: SceneNode) {
    root.world!.touched = this.#touched
  }

  encode(): Patch {
    const patch: Patch = {}
    if (!this.nodes.has(this.root.uid)) patch.root = this.root.uid
    else if (this.#touched.size === 0) return patch
    const touched = [...this.#touched]
    this.#touched.clear()
    const changed = withAncestors(touched)
    // From the top down, so that the host can take the entries in the order they come.
    const ahead = [this.root]
    const whole = new Set<SceneNode>()
    for (let node = ahead.pop(); node; node = ahead.pop()) {
      if (whole.has(node) || this.#sendWhole(node, whole, patch)) continue
      const hasOtherChildren = this.#compare(node, patch)
      for (let i = node.children.length - 1; i >= 0; i--) {
        const child = node.children[i]!
        if (changed.has(child) || child.isText || (hasOtherChildren && !this.nodes.has(child.uid))) ahead.push(child)
      }
    }
    const dropped = touched.filter((node) => node.world !== this.root.world && this.#forget(node))
    if (dropped.length > 0) patch.dropped = dropped.map((node) => node.uid)
    return patch
  }

  /** Adds an element that the host lacks as the text that it was made from, with all that came from that. */
  #sendWhole(node: SceneNode, whole: Set<SceneNode>, patch: Patch): boolean {
    const together = this.nodes.has(node.uid) ? undefined : takeTogether(node)
    if (!together || together.all.some(({ uid }) => this.nodes.has(uid))) return false
    const { nodes, all, json, uses } = together
    for (const each of nodes) whole.add(each)
    for (const each of all) {
      this.nodes.set(each.uid, each)
      if (each.element) this.surfaces.add(each)
    }
    const first = all[0]!.uid
    this.#whole.set(first, { json, end: first + all.length, uses })
    patch.inerts ??= []
    patch.inerts.push(uses === undefined ? [first, json] : [first, json, uses])
    return true
  }

  /** What the host holds of a node. Of one that went as a text, that is only looked up once it changes. */
  #sentOf(uid: number): Sent | undefined {
    const sent = this.#sent.get(uid)
    if (sent || !this.nodes.has(uid)) return sent
    for (const [first, { json, end, uses }] of this.#whole) {
      if (uid < first || uid >= end) continue
      const made: SceneNode[] = []
      for (const node of makeTogether(json, (node) => made.push(node))) {
        if (uses !== undefined && typeof node !== "string") node.props[USE_PROP] = uses
      }
      const by = first - made[0]!.uid
      for (const { uid, props, text, children } of made) {
        const known = { props, text, children: children.map((child) => child.uid + by) }
        if (this.nodes.has(uid + by)) this.#sent.set(uid + by, known)
      }
      this.#whole.delete(first)
    }
    return this.#sent.get(uid)
  }

  /** Adds what the host lacks of one node; tells whether its list of children is another one. */
  #compare(node: SceneNode, patch: Patch): boolean {
    const { uid, tag, text } = node
    let sent = this.#sentOf(uid)
    if (!sent) {
      sent = { props: NO_PROPS, children: NO_CHILDREN, text: "" }
      this.#sent.set(uid, sent)
      this.nodes.set(uid, node)
      if (node.element) this.surfaces.add(node)
      patch.created ??= []
      patch.created.push([uid, tag])
    }
    if (text !== sent.text) {
      sent.text = text
      patch.text ??= []
      patch.text.push([uid, text])
    }
    const set = newProps(node.props, sent.props)
    const unset = goneProps(node.props, sent.props)
    if (set || unset) {
      sent.props = sent.props === NO_PROPS ? set! : (newProps(node.props, NO_PROPS) ?? NO_PROPS)
      patch.props ??= []
      patch.props.push([uid, set, unset])
    }
    if (isListed(node.children, sent.children)) return false
    sent.children = node.children.map((child) => child.uid)
    patch.children ??= []
    patch.children.push([uid, sent.children])
    return true
  }

  /** Tells whether the host knew of the node. */
  #forget(node: SceneNode): boolean {
    this.#sentOf(node.uid)
    this.surfaces.delete(node)
    this.#sent.delete(node.uid)
    return this.nodes.delete(node.uid)
  }
}

export function emptyPatch(patch: Patch): boolean {
  return Object.keys(patch).length === 0
}

/** The props that the host lacks or knows with another value. A list that was changed in place is the same value. */
function newProps(props: Props, sent: Props): Props | null {
  let changed: Props | null = null
  for (const name in props) {
    if ((name in sent && Object.is(props[name], sent[name])) || !isSendable(props, name)) continue
    changed ??= emptyProps()
    changed[name] = props[name]
  }
  return changed
}

/** The props that the host knows and the node has no more. */
function goneProps(props: Props, sent: Props): string[] | null {
  let gone: string[] | null = null
  for (const name in sent) {
    if (isSendable(props, name)) continue
    gone ??= []
    gone.push(name)
  }
  return gone
}

/** Functions stay with the realm's node: an event handler is project code. */
function isSendable(props: Props, name: string): boolean {
  return name in props && typeof props[name] !== "function" && typeof props[name] !== "symbol"
}

function isListed(nodes: readonly SceneNode[], uids: readonly number[]): boolean {
  return nodes.length === uids.length && nodes.every((node, i) => node.uid === uids[i])
}
