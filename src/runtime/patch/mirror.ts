import { isRecord } from "../../shared/is-record"
import { type Inert, USE_PROP } from "../../shared/source/tags"
import { detach, settle } from "../scene/attach"
import { makeInert } from "../scene/inerts"
import { reshapes, retimes, SceneNode } from "../scene/node"
import type { World } from "../scene/world"
import { parsed, unpack } from "./pack"

/**
 * What a patch changed: the tree's shape or an address, other props or texts, or only what stands on surfaces. The
 * first of these that fits.
 */
export type Applied = (typeof KINDS)[number]

const KINDS = ["shape", "graph", "pixels"] as const

const MAX_TAG = 64

/** The host's copy of the realm's scene graph. Patches come from project code, so what doesn't fit is passed over. */
export class Mirror {
  /** Whether the last patch can have moved something in time. */
  hasRetimed = false
  readonly #nodes = new Map<number, SceneNode>()
  readonly #uids = new Map<SceneNode, number>()

  constructor(private readonly world: World) {}

  /** The realm's uid of a node, by which the realm finds it. */
  uidOf(node: SceneNode): number | undefined {
    return this.#uids.get(node)
  }

  apply(patch: unknown): Applied | undefined {
    this.hasRetimed = false
    if (!isRecord(patch)) return undefined
    const { root, created, inerts, text, props, children, dropped, surfaces } = unpack(patch)
    const changes = new Set<Applied | undefined>()
    if (isUid(root) && !this.#nodes.has(root)) this.#know(root, this.world.root)
    for (const [uid, tag] of entries(created)) changes.add(this.#create(uid, tag))
    for (const [uid, json, uses] of entries(inerts)) changes.add(this.#make(uid, json, uses))
    for (const [uid, words] of entries(text)) changes.add(this.#write(uid, words))
    for (const [uid, set, unset] of entries(props)) changes.add(this.#set(uid, set, unset))
    for (const [uid, kids] of entries(children)) changes.add(this.#place(uid, kids))
    for (const uid of list(dropped)) changes.add(this.#drop(uid))
    for (const [uid, bitmap] of entries(surfaces)) changes.add(this.#show(uid, bitmap))
    return KINDS.find((kind) => changes.has(kind))
  }

  #know(uid: number, node: SceneNode): void {
    this.#nodes.set(uid, node)
    this.#uids.set(node, uid)
  }

  #create(uid: unknown, tag: unknown): Applied | undefined {
    if (!isUid(uid) || this.#nodes.has(uid)) return undefined
    if (!isTag(tag)) return undefined
    const node = new SceneNode(tag)
    this.#know(uid, node)
    return node.isText ? undefined : "shape"
  }

  #make(uid: unknown, json: unknown, uses: unknown): Applied | undefined {
    const all = isUid(uid) && typeof json === "string" ? list(parsed(json)) : []
    const inerts = all.filter((each) => typeof each !== "string")
    if (!inerts.every(isInert)) return undefined
    let next = uid as number
    for (const inert of inerts) {
      const made = makeInert(inert, (node) => {
        if (!this.#nodes.has(next)) this.#know(next, node)
        next++
      })
      if (typeof uses === "string") made.props[USE_PROP] = uses
    }
    return "shape"
  }

  #write(uid: unknown, text: unknown): Applied | undefined {
    const node = this.#nodes.get(uid as number)
    if (!node || typeof text !== "string") return undefined
    node.text = text
    if (node.parent) this.world.news?.add(node.parent)
    return "graph"
  }

  #set(uid: unknown, set: unknown, unset: unknown): Applied | undefined {
    const node = this.#nodes.get(uid as number)
    if (!node) return undefined
    const given = isRecord(set) ? set : {}
    const changed = Object.keys(given).filter((name) => name !== "__proto__")
    for (const name of changed) node.props[name] = given[name]
    for (const name of list(unset)) {
      if (typeof name !== "string") continue
      delete node.props[name]
      changed.push(name)
    }
    this.world.news?.add(node)
    if (changed.some((name) => retimes(node, name))) {
      this.hasRetimed = true
      node.world?.touched?.add(node)
    }
    return changed.some((name) => reshapes(node, name)) ? "shape" : "graph"
  }

  /** Gives a node its children, never one that stands above it. */
  #place(uid: unknown, kids: unknown): Applied | undefined {
    const parent = this.#nodes.get(uid as number)
    if (!parent || !Array.isArray(kids)) return undefined
    const above = new Set([this.world.root])
    for (let at: SceneNode | undefined = parent; at; at = at.parent) above.add(at)
    const next = new Set<SceneNode>()
    for (const kid of kids) {
      const child = this.#nodes.get(kid)
      if (child && !above.has(child)) next.add(child)
    }
    const before = parent.children
    for (const child of before) {
      if (child.parent !== parent || next.has(child)) continue
      child.parent = undefined
      settle(child, undefined)
    }
    for (const child of next) {
      if (child.parent !== parent) {
        detach(child)
        // Whatever it holds may have no time in its new place.
        settle(child, undefined)
      }
      child.parent = parent
      settle(child, parent.world)
    }
    parent.children = [...next]
    this.world.news?.add(parent)
    if (sameElements(before, parent.children)) return "graph"
    parent.world?.touched?.add(parent)
    return "shape"
  }

  #drop(uid: unknown): Applied | undefined {
    const node = this.#nodes.get(uid as number)
    if (!node || node === this.world.root) return undefined
    this.#nodes.delete(uid as number)
    this.#uids.delete(node)
    // A parent that went before keeps its list: to take thousands out one by one would take seconds.
    if (node.parent && this.#uids.has(node.parent)) detach(node)
    node.parent = undefined
    settle(node, undefined)
    return node.isText ? "graph" : "shape"
  }

  #show(uid: unknown, bitmap: unknown): Applied | undefined {
    if (!(bitmap instanceof ImageBitmap)) return undefined
    const canvas = this.#nodes.get(uid as number)?.element
    if (!canvas) {
      bitmap.close()
      return undefined
    }
    showBitmap(canvas, bitmap)
    return "pixels"
  }
}

/** Hands the realm's pixels to a canvas without a copy; drawing scales the canvas into the node's box. */
function showBitmap(canvas: HTMLCanvasElement | OffscreenCanvas, bitmap: ImageBitmap): void {
  if (canvas.width !== bitmap.width) canvas.width = bitmap.width
  if (canvas.height !== bitmap.height) canvas.height = bitmap.height
  const context = canvas.getContext("bitmaprenderer") as ImageBitmapRenderingContext | null
  if (context) context.transferFromImageBitmap(bitmap)
  else bitmap.close()
}

/** A text has no address, so a caption that swaps its words leaves the shape as it was. */
function sameElements(before: readonly SceneNode[], after: readonly SceneNode[]): boolean {
  const elements = after.filter((child) => !child.isText)
  let at = 0
  for (const child of before) if (!child.isText && child !== elements[at++]) return false
  return at === elements.length
}

function isTag(tag: unknown): tag is string {
  return typeof tag === "string" && tag !== "" && tag.length <= MAX_TAG
}

function isInert(value: unknown): value is Inert {
  if (!Array.isArray(value) || !isTag(value[0]) || !Array.isArray(value[1])) return false
  const [, props, inside = []] = value
  for (let i = 0; i < props.length; i += 2) if (typeof props[i] !== "string" || props[i] === "__proto__") return false
  return Array.isArray(inside) && inside.every((each) => typeof each === "string" || isInert(each))
}

function isUid(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) > 0
}

function list(value: unknown): unknown[] {
  return Array.isArray(value) ? value : []
}

function entries(value: unknown): unknown[][] {
  return list(value).filter(Array.isArray)
}
