// One mounted composition: its tree, the lookups into it and the news that it changed.

import { Failure } from "../../shared/failure"
import { CutPart, cutParts, type NodeWorld, SceneNode } from "./node"

export class World implements NodeWorld {
  readonly root = new SceneNode("#root", this)
  /** Counts every change that readers of the tree must see. */
  version = 0
  shape = 0
  timing = 0
  touched: Set<SceneNode> | undefined
  news: Set<SceneNode> | undefined
  surfaceBox: NodeWorld["surfaceBox"]
  readonly #listeners = new Set<() => void>()
  #scheduled = false
  #index: Index | undefined

  /** Every node with that address: a loop that gives its elements no keys renders several. */
  allBySource(address: string): readonly SceneNode[] {
    const isStanding = under(this.root)
    const stands = (node: SceneNode) => node.source === address && isStanding(node)
    const found = this.#indexed().bySource.get(address) ?? NONE
    if (found.every(stands)) return found
    // Something moved without a word; the tree itself knows.
    this.#index = undefined
    return (this.#indexed().bySource.get(address) ?? NONE).filter(stands)
  }

  bySource(address: string): SceneNode | undefined {
    return this.allBySource(address)[0]
  }

  /** All that the same code draws at the same use of its component, the node included. */
  drawnAlike({ props, uses }: SceneNode): readonly SceneNode[] {
    const drawn = typeof props.__source === "string" ? this.#indexed().byElement.get(props.__source) : undefined
    return only(drawn ?? NONE, under(this.root)).filter((node) => node.uses === uses)
  }

  /** All that is drawn by what is written at an address. */
  drawnBy(address: string): readonly SceneNode[] {
    return this.#indexed().byElement.get(address) ?? NONE
  }

  /** Whether several uses of a component draw what is written at an address. */
  isDrawnAgain(address: string): boolean {
    return this.#indexed().again.has(address)
  }

  byTag(tag: string): readonly SceneNode[] {
    return only(this.#indexed().byTag.get(tag) ?? NONE, under(this.root))
  }

  reshape(): void {
    this.shape++
    this.invalidate()
  }

  /** Says that something changed. Only who knows that it moves nothing in time says so. */
  invalidate(retimed = true): void {
    this.version++
    if (retimed) this.timing++
    this.notify()
  }

  /** Asks the listeners to look again, once for any number of changes within one turn. */
  notify(): void {
    if (this.#scheduled) return
    this.#scheduled = true
    queueMicrotask(() => {
      this.#scheduled = false
      for (const listener of [...this.#listeners]) listener()
    })
  }

  onChange(listener: () => void): () => void {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  get stage(): SceneNode | undefined {
    return this.root.children.find((child) => child.tag === "stage")
  }

  scenes(): SceneNode[] {
    return this.stage?.childrenOf("scene") ?? []
  }

  activeScene(): SceneNode | undefined {
    return this.scenes().findLast((scene) => scene.props.active)
  }

  /** The node with that id or address. Fails where there is not one such node. */
  find(idOrAddress: string): SceneNode {
    const hits: SceneNode[] = []
    for (const node of this.root.walk()) {
      const names = node.isText ? [] : [node.id, node.source, node.props.__source]
      if (names.includes(idOrAddress)) hits.push(node)
    }
    if (!hits[0]) {
      const advice = "Call context for the scenes' ids; other elements have theirs in the source."
      throw new Failure("not-found", `No element has id "${idOrAddress}"`, { advice })
    }
    const files = new Set(hits.map((node) => node.file).filter((file) => file !== undefined))
    if (files.size < 2) return hits[0]
    const choices = [...files].map((file) => `${file}:${idOrAddress}`)
    throw new Failure("not-found", `"${idOrAddress}" is ambiguous: pass file:id (${choices.join(", ")})`)
  }

  #indexed(): Index {
    if (this.#index?.shape === this.shape) return this.#index
    const [bySource, byElement, byTag] = [new Map(), new Map(), new Map()]
    const nodes = [...this.root.walk()].filter(({ isText }) => !isText)
    for (const node of nodes) {
      if (typeof node.props.__source === "string") list(byElement, node.props.__source, node)
      list(byTag, node.tag, node)
    }
    const index = { shape: this.shape, bySource, byElement, byTag, again: drawnAgain(byElement) }
    // Addresses depend on what is drawn again.
    this.#index = index
    for (const node of nodes) {
      const { source } = node
      if (source !== undefined) list(bySource, source, node)
    }
    return index
  }
}

/** Every node with that tag under `scope`, itself included, without walking a mounted tree. */
export function tagged(scope: SceneNode, tag: string): readonly SceneNode[] {
  const { world } = scope
  if (world && under(world.root)(scope)) return only(world.byTag(tag), under(scope))
  return [...scope.walk()].filter((node) => node.tag === tag)
}

/** The nodes and all that they stand in. */
export function withAncestors(nodes: Iterable<SceneNode>): Set<SceneNode> {
  const all = new Set<SceneNode>()
  for (const node of nodes) {
    for (let at: SceneNode | undefined = node; at && !all.has(at); at = at.parent) all.add(at)
  }
  return all
}

/** Every list in tree order, as the tree stood at `shape`. */
type Index = { shape: number; again: ReadonlySet<string> } & Record<
  "bySource" | "byElement" | "byTag",
  Map<string, SceneNode[]>
>

function drawnAgain(byElement: ReadonlyMap<string, readonly SceneNode[]>): ReadonlySet<string> {
  const again = new Set<string>()
  for (const [address, [first, ...others]] of byElement) {
    if (others.length > 0 && others.some(({ uses }) => uses !== first!.uses)) again.add(address)
  }
  return again
}

const NONE: readonly SceneNode[] = []

function list(lists: Map<string, SceneNode[]>, key: string, node: SceneNode): void {
  const nodes = lists.get(key)
  if (nodes) nodes.push(node)
  else lists.set(key, [node])
}

/** The nodes that pass: the list itself when all do, which is nearly always. */
function only(nodes: readonly SceneNode[], passes: (node: SceneNode) => boolean): readonly SceneNode[] {
  return nodes.every(passes) ? nodes : nodes.filter(passes)
}

/** A test whether nodes are attached at or below `top`. Siblings in a row cost one look upwards. */
function under(top: SceneNode): (node: SceneNode) => boolean {
  let parent: SceneNode | undefined
  let isUnder = false
  let cut: SceneNode | undefined
  return (node) => {
    if (node === top) return true
    if (node instanceof CutPart && node.cut !== cut) {
      cut = node.cut
      // Parts learn where they stand, or that they don't any more, when their clip is asked for them.
      cutParts(cut)
    }
    if (node.parent !== parent) {
      parent = node.parent
      isUnder = parent !== undefined && reaches(parent, top)
    }
    return isUnder
  }
}

function reaches(node: SceneNode, top: SceneNode): boolean {
  for (let at: SceneNode | undefined = node; at; at = at.parent) if (at === top) return true
  return false
}
