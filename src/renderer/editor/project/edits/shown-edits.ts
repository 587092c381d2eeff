import { CutPart, type Props, type SceneNode, setProps } from "../../../../runtime/scene/node"
import { type Edit, LOCAL_STATE_ATTRS, type MoveEdit, type VariableEdit } from "../../../../shared/source/edits"
import { writtenAs } from "../../elements/looped"
import type { PreviewMount } from "../picture/picture"

/** A prop as it was, and as an edit shows it. */
interface Shown {
  before: unknown
  now: unknown
}

/**
 * Edits that show on the mounted elements before the source has them. Everything can be put back as it was, without a
 * build. What an edit adds or takes away shows with the next build.
 */
export class ShownEdits {
  #props = new Map<SceneNode, Map<string, Shown>>()
  #held = new Map<SceneNode, unknown>()
  #variables = new Set<VariableEdit>()
  /** The children of parents in which siblings pass each other, as the source has them and as they are shown. */
  #orders = new Map<SceneNode, { written: SceneNode[]; now: SceneNode[] }>()

  constructor(private readonly mount: () => PreviewMount | null) {}

  /** Shows these edits in place of those that it showed before, and what else moves by them; gives those moves. */
  show(edits: readonly Edit[], order: (edits: readonly Edit[]) => MoveEdit[] = () => []): MoveEdit[] {
    const wanted = new Map<SceneNode, Props>()
    const held = new Map<SceneNode, unknown>()
    for (const edit of edits) {
      if (edit.kind === "variable") this.#showVariable(edit)
      if (edit.kind === "keep") this.#want(wanted, edit.source, { keep: edit.keep })
      if (edit.kind === "set" && edit.props) this.#want(wanted, edit.source, edit.props)
      // A key between others moves the picture only where it stands, and that is where the playhead is.
      if (edit.kind === "insert" && edit.tag === "keyframe") {
        for (const track of this.#nodes(edit.parent)) held.set(track, edit.props?.value)
      }
    }
    for (const [node, shown] of this.#props) {
      const left = [...shown].filter(([name]) => !(name in (wanted.get(node) ?? {})))
      if (left.length > 0) this.#restore(node, shown, left)
    }
    for (const [node, props] of wanted) this.#set(node, props)
    this.#hold(held)
    const along = order(edits)
    this.#order([...edits.filter((edit) => edit.kind === "move"), ...along])
    return along
  }

  /** Puts everything back, except what has been changed since by somebody else. */
  takeBack(): void {
    for (const [node, shown] of this.#props) this.#restore(node, shown, [...shown])
    this.#hold(new Map())
    this.#order([])
    const host = this.mount()?.host
    for (const { file, name } of this.#variables) {
      const key = `${file}:${name}`
      host?.inspect.get(key)?.[1](host.inspectDefaults.get(key))
    }
    this.#variables.clear()
  }

  /** Another build is on show, which knows nothing of what stood on the elements of the last one. */
  startOver(...shown: Parameters<ShownEdits["show"]>): MoveEdit[] {
    this.#props.clear()
    this.#held.clear()
    this.#orders.clear()
    return this.show(...shown)
  }

  /** The children as they stood before these edits moved any; nothing where none has moved. */
  writtenOrder(parent: SceneNode): readonly SceneNode[] | undefined {
    return this.#orders.get(parent)?.written
  }

  /** Puts what the source says in the place of what is shown; gives the operation that brings that back. */
  uncover(): () => void {
    const covered: [SceneNode, string, unknown][] = []
    for (const [node, shown] of this.#props) {
      for (const [name, { before }] of shown) {
        covered.push([node, name, node.props[name]])
        assign(node, name, before)
      }
    }
    return () => {
      for (const [node, name, value] of covered) assign(node, name, value)
    }
  }

  #nodes(source: string): readonly SceneNode[] {
    return this.mount()?.world.allBySource(source) ?? []
  }

  #want(wanted: Map<SceneNode, Props>, source: string, props: Props): void {
    const own = Object.entries(props).filter(([name]) => !LOCAL_STATE_ATTRS.includes(name))
    if (own.length === 0) return
    for (const node of this.#nodes(source)) wanted.set(node, { ...wanted.get(node), ...Object.fromEntries(own) })
  }

  #set(node: SceneNode, props: Props): void {
    const shown = this.#props.get(node) ?? new Map<string, Shown>()
    this.#props.set(node, shown)
    // What it shows already may lie below a later change, which stays.
    const changed = Object.entries(props).filter(
      ([name, value]) => value !== (shown.has(name) ? shown.get(name)!.now : node.props[name]),
    )
    for (const [name, now] of changed) {
      shown.set(name, { before: shown.has(name) ? shown.get(name)!.before : node.props[name], now })
    }
    if (changed.length > 0) setProps(node, Object.fromEntries(changed))
  }

  #restore(node: SceneNode, shown: Map<string, Shown>, entries: readonly [string, Shown][]): void {
    const ours = entries.filter(([name, { now }]) => (node.props[name] ?? null) === (now ?? null))
    setProps(node, Object.fromEntries(ours.map(([name, { before }]) => [name, before])))
    for (const [name] of entries) shown.delete(name)
    if (shown.size === 0) this.#props.delete(node)
  }

  #hold(next: Map<SceneNode, unknown>): void {
    for (const track of this.#held.keys()) {
      if (next.has(track)) continue
      track.held = undefined
      track.touch()
    }
    for (const [track, value] of next) {
      if (this.#held.has(track) && this.#held.get(track) === value) continue
      track.held = { value }
      track.touch()
    }
    this.#held = next
  }

  /** Has elements pass their siblings. One that goes into another parent comes with the build. */
  #order(moves: readonly MoveEdit[]): void {
    const orders = new Map<SceneNode, SceneNode[]>()
    for (const move of moves) {
      const [node] = this.#nodes(move.source)
      const parent = node?.parent
      if (!parent || parent.source !== move.parent) continue
      const children = orders.get(parent) ?? this.#orders.get(parent)?.written ?? parent.children
      orders.set(parent, moved(parent, children, node, this.#nodes(move.before ?? move.after ?? ""), move))
    }
    for (const parent of new Set([...this.#orders.keys(), ...orders.keys()])) {
      const { written, now } = this.#orders.get(parent) ?? { written: parent.children, now: parent.children }
      const next = orders.get(parent) ?? written
      const isOurs = parent.children === now
      if (orders.has(parent)) this.#orders.set(parent, { written, now: next })
      else this.#orders.delete(parent)
      if (!isOurs || next.every((child, i) => child === now[i])) continue
      parent.children = next
      parent.reshape()
    }
  }

  #showVariable(edit: VariableEdit): void {
    this.mount()?.host.inspect.get(`${edit.file}:${edit.name}`)?.[1](edit.value)
    this.#variables.add(edit)
  }
}

/** Loops, and uses of components, go with all that they draw. */
function moved(
  parent: SceneNode,
  children: readonly SceneNode[],
  node: SceneNode,
  beside: readonly SceneNode[],
  { before }: MoveEdit,
): SceneNode[] {
  const isOf = (nodes: readonly SceneNode[]) => {
    const written = new Set(nodes.map((each) => writtenAs(each instanceof CutPart ? each.cut : each, parent)))
    return (child: SceneNode) => written.has(writtenAs(child, parent))
  }
  const [isMoved, isBeside] = [isOf([node]), isOf(beside)]
  const others = children.filter((child) => !isMoved(child))
  const at = before ? others.findIndex(isBeside) : others.findLastIndex(isBeside) + 1
  const isThere = beside.length > 0 && others.some(isBeside)
  return others.toSpliced(isThere ? at : others.length, 0, ...children.filter(isMoved))
}

/** Without a word: nobody looks in between. */
function assign({ props }: SceneNode, name: string, value: unknown): void {
  if (value == null) delete props[name]
  else props[name] = value
}
