// One element or run of text of a mounted composition, the same on both sides of the realm.

import { drawnAddress, fileOf, idOf, keyedAddress, partName, placeOfUses } from "../../shared/source/address"
import { MEDIA_TAGS, NOTE_TAGS, PAINT_TAGS, STYLE_TAGS, USE_PROP } from "../../shared/source/tags"
import { FPS, snapToFrame, snapToPart, timeProp, writtenTime } from "../../shared/time"
import { type ClipSnapshot, isUnchanged, snapshotOf } from "./clip-snapshot"
import { cutLayout, isCutList, type Part } from "./keep"

/**
 * An element's props by name. A plain object, since every reader looks props up on every frame, but without a
 * prototype, since project code names them: "constructor" is a prop only where somebody set it. Made by `emptyProps`.
 */
export type Props = Record<string, unknown>

export type SurfaceCanvas = HTMLCanvasElement | OffscreenCanvas

/** The world that nodes stand in, as they and their readers know it. */
export interface NodeWorld {
  readonly root: SceneNode
  /** Counts changes to the tree's shape or to an address: rare, while props change on every frame. */
  readonly shape: number
  /** Counts changes that can move a clip or a key in time. Spans and sorted keys outlive all others. */
  readonly timing: number
  /**
   * For whoever gathers them, the nodes that changed: in a realm all since it last reported them, on a host those that
   * can have moved something in time since it last resolved when everything plays.
   */
  touched: Set<SceneNode> | undefined
  /** For whoever shows elements outside of the picture: those that changed since it last looked. */
  news: Set<SceneNode> | undefined
  /** Where a host's mirror sends the size of a surface: the realm owns the real canvas. */
  surfaceBox: ((node: SceneNode, width: number, height: number) => void) | undefined
  byTag(tag: string): readonly SceneNode[]
  isDrawnAgain(address: string): boolean
  reshape(): void
  invalidate(retimed?: boolean): void
}

let made = 0

export class SceneNode {
  /** Counts every node of this page or realm; patches name nodes by it. */
  readonly uid = ++made
  /** A composition tag, any other element name, "#text" or "#root". */
  readonly tag: string
  props: Props = emptyProps()
  children: SceneNode[] = []
  parent: SceneNode | undefined
  /** The text of a text node. */
  text = ""
  /** What the project draws into, for a `surface` and a `surfacePaint`. */
  readonly element: SurfaceCanvas | undefined
  world: NodeWorld | undefined
  /** Of a keyframe track: what it says in place of its keys, while a person drags what it drives. */
  held: { value: unknown } | undefined
  /** Of a scene: the frames per second that the times in it lie on, as it was resolved last. */
  fps = FPS

  constructor(tag: string, world?: NodeWorld) {
    this.tag = tag
    this.world = world
    this.element = tag === "surface" || tag === "surfacePaint" ? newCanvas() : undefined
  }

  get id(): string | undefined {
    const { id, __source } = this.props
    const hasId = id !== undefined && id !== null
    if (hasId && this.keyed) return asText(id)
    if (typeof __source === "string") return idOf(__source)
    return hasId ? asText(id) : undefined
  }

  /** The source file that the element is written in. */
  get file(): string | undefined {
    const { __source } = this.props
    return typeof __source === "string" ? fileOf(__source) : undefined
  }

  /**
   * The address that edits, tools and panels name the element by. What several uses of a component draw is told apart by
   * its key, or by the use.
   */
  get source(): string | undefined {
    const { id, __source } = this.props
    if (typeof __source !== "string") return undefined
    if (this.keyed && id !== undefined && id !== null) return keyedAddress(__source, asText(id).toWellFormed())
    const { uses } = this
    return uses !== undefined && this.world?.isDrawnAgain(__source) ? drawnAddress(__source, uses) : __source
  }

  /** The elements by which components are used that draw this one, outermost first and one a line. */
  get uses(): string | undefined {
    for (let at: SceneNode | undefined = this; at; at = at.parent) {
      const uses = at.props[USE_PROP]
      if (typeof uses === "string") return uses
    }
    return undefined
  }

  /** Whether the element's id is an expression, as in a loop. */
  get keyed(): boolean {
    return Boolean(this.props.__keyed)
  }

  get isText(): boolean {
    return this.tag === "#text"
  }

  /** Tells the world that something about this node changed, but no address: `what` is a prop's name or "#text". */
  touch(what?: string): void {
    this.world?.touched?.add(this)
    this.world?.news?.add(this)
    this.world?.invalidate(what === undefined || retimes(this, what))
  }

  /** Tells the world that an address of this node or the shape of the tree below it changed. */
  reshape(): void {
    this.world?.touched?.add(this)
    this.world?.news?.add(this)
    this.world?.reshape()
  }

  /** What a text element says: its runs of text, without its paints and styles. */
  textContent(): string {
    let content = ""
    const ahead: SceneNode[] = []
    pushReversed(ahead, this.children)
    for (let node = ahead.pop(); node; node = ahead.pop()) {
      if (node.isText) content += node.text
      else if (node.tag !== "rect" && !decorates(node)) pushReversed(ahead, node.children)
    }
    return content
  }

  childrenOf(tag: string): SceneNode[] {
    return this.children.filter((child) => child.tag === tag)
  }

  /** This node and all below it in tree order, a cut clip's parts behind its children. Never recursive: trees run deep. */
  *walk(): Generator<SceneNode, void, undefined> {
    const ahead: SceneNode[] = [this]
    for (let node = ahead.pop(); node; node = ahead.pop()) {
      yield node
      if (node instanceof CutPart) continue
      if (isCut(node)) pushReversed(ahead, cutParts(node))
      pushReversed(ahead, node.children)
    }
  }

  /** The children that take rows on the timeline. A cut clip stands as its parts. */
  nodeChildren(): SceneNode[] {
    const rows: SceneNode[] = []
    for (const child of this.children) {
      if (isCut(child)) rows.push(...cutParts(child))
      else if (!child.isText && !decorates(child) && !NOTE_TAGS.has(child.tag) && !isClipPath(child)) rows.push(child)
    }
    return rows
  }
}

/** One kept range of a cut clip, standing in the clip's place. */
export class CutPart extends SceneNode {
  /** The range's position in the clip's `keep`. */
  index = 0

  constructor(readonly cut: SceneNode) {
    super(cut.tag, cut.world)
  }

  override get id(): string | undefined {
    const { id } = this.cut
    return id === undefined ? undefined : partName(id, this.index)
  }

  /** The seconds of its file that the range is written with. They may lie between frames. */
  get kept(): readonly [from: number, to: number] {
    return (this.cut.props.keep as [number, number][])[this.index]!
  }

  override get file(): string | undefined {
    return this.cut.file
  }

  override get source(): string | undefined {
    const { source } = this.cut
    return source === undefined ? undefined : partName(source, this.index)
  }

  override get keyed(): boolean {
    return this.cut.keyed
  }
}

/** By which place overrides tell the node from others with its key, or that are drawn by the same code. */
export function placeOf({ keyed, props, uses }: SceneNode): string | undefined {
  return keyed ? String(props.__keyed) : uses && placeOfUses(uses.split("\n"))
}

/** The nearest scene at or above the node. */
export function sceneOf(node: SceneNode): SceneNode | undefined {
  let at: SceneNode | undefined = node
  while (at && at.tag !== "scene") at = at.parent
  return at
}

/** The frames per second that the node's times lie on. */
export function frameRateOf(node: SceneNode): number {
  return sceneOf(node)?.fps ?? FPS
}

/** A time that is written in the node's props, on a frame of its scene. */
export function timeOf(node: SceneNode, prop: string): number | undefined {
  return timeProp(node.props[prop], frameRateOf(node))
}

/** A time of its file that is written in the props of a clip. */
export function sourceTimeOf(clip: SceneNode, prop: "sourceIn" | "sourceOut"): number | undefined {
  const seconds = writtenTime(clip.props[prop])
  if (seconds === undefined) return undefined
  return playbackRate(clip) === 1 ? snapToFrame(seconds, frameRateOf(clip)) : snapToPart(seconds, frameRateOf(clip))
}

/** Whether the node is a clip that plays a list of ranges, be they valid or not. */
export function isCut(node: SceneNode): boolean {
  return MEDIA_TAGS.has(node.tag) && isCutList(node.props.keep)
}

/** A `rect` that clips its parent instead of standing in it. */
export function isClipPath(node: SceneNode): boolean {
  return node.tag === "rect" && Boolean(node.props.clipPath ?? node.props.mask)
}

/** Props whose change changes a node's address. */
const ADDRESS_PROPS: ReadonlySet<string> = new Set(["id", "__source", "__keyed", USE_PROP])

/** What else the parts of a cut clip are made from. */
const CUT_PROPS: ReadonlySet<string> = new Set(["start", "playbackRate"])

/** Whether setting the prop can change an address of the tree. A clip moves without one, unless it is cut. */
export function reshapes(node: SceneNode, prop: string): boolean {
  if (ADDRESS_PROPS.has(prop)) return true
  return MEDIA_TAGS.has(node.tag) && (prop === "keep" || (CUT_PROPS.has(prop) && isCut(node)))
}

const TIMING_PROPS: ReadonlySet<string> = new Set([
  "start",
  "end",
  "sourceIn",
  "sourceOut",
  "playbackRate",
  "keep",
  "loop",
  "frameRate",
  "fps",
  "src",
  "syncTo",
  "follow",
  "clipPath",
  "mask",
  "hidden",
])

/** Whether setting the prop can move a clip or a key in time. */
export function retimes(node: SceneNode, prop: string): boolean {
  return TIMING_PROPS.has(prop) || node.tag === "keyframe"
}

/** Sets props of a standing node and says what that touches. An absent or null value takes a prop off. */
export function setProps(node: SceneNode, props: Readonly<Props>): void {
  const names = Object.keys(props)
  for (const name of names) {
    if (props[name] == null) delete node.props[name]
    else node.props[name] = props[name]
  }
  if (names.some((name) => reshapes(node, name))) node.reshape()
  else if (names.length > 0) node.touch(names.find((name) => retimes(node, name)) ?? names[0])
}

export function emptyProps(): Props {
  return new BareProps()
}

export function copyProps(from: Readonly<Props>): Props {
  const props = emptyProps()
  for (const key in from) props[key] = from[key]
  return props
}

/** Where a cut clip's ranges play, on the clock of its parent. */
export function cutWindows(clip: SceneNode): Part[] {
  return cutLayout(clip.props.keep, timeOf(clip, "start"), playbackRate(clip), frameRateOf(clip))
}

/** How fast the node's clock runs against its parent's. Nothing plays backwards. */
export function playbackRate({ props: { playbackRate: rate } }: Pick<SceneNode, "props">): number {
  return typeof rate === "number" && rate > 0 && rate < Infinity ? rate : 1
}

/**
 * One node for each usable range of a cut clip. They stay the same objects while the clip holds, so that the preview
 * keeps their media elements; a changed prop of the clip shows in them.
 */
export function cutParts(clip: SceneNode): readonly CutPart[] {
  const last = cuts.get(clip)
  const fps = frameRateOf(clip)
  if (last?.fps === fps && isUnchanged(clip, last.snapshot) && isInPlace(last.parts, clip)) return last.parts
  const windows = cutWindows(clip)
  const made = [...(last?.made ?? [])]
  const parts = windows.map((window, i) => {
    const part = made[i] ?? new CutPart(clip)
    made[i] = part
    const isFirst = i === 0
    const isLast = i === windows.length - 1
    part.index = window.index
    part.world = clip.world
    part.parent = clip.parent
    part.props = partProps(clip.props, window, isLast)
    // The cut fades once, not at every join.
    part.children = clip.children.filter(
      (child) => child.tag !== "animation" || (child.props.phase === "out" ? isLast : isFirst),
    )
    return part
  })
  for (const left of made.slice(parts.length)) left.parent = undefined
  cuts.set(clip, { snapshot: snapshotOf(clip), fps, parts, made })
  return parts
}

function isInPlace(parts: readonly CutPart[], { parent, world }: SceneNode): boolean {
  for (const part of parts) if (part.parent !== parent || part.world !== world) return false
  return true
}

/**
 * The parts made last for each clip, and what they were made from. Those that the clip had before stay with it: a range
 * that a drag takes away often comes back.
 */
const cuts = new WeakMap<SceneNode, { snapshot: ClipSnapshot; fps: number; parts: CutPart[]; made: CutPart[] }>()

/** What a part does not take over from its clip. */
const CLIP_ONLY: ReadonlySet<string> = new Set([
  "keep",
  "start",
  "end",
  "sourceIn",
  "sourceOut",
  "id",
  "__source",
  "__keyed",
  "syncTo",
  "transition",
])

function partProps(clip: Props, { start, end, sourceIn, sourceOut }: Part, isLast: boolean): Props {
  const props = emptyProps()
  for (const key in clip) if (!CLIP_ONLY.has(key)) props[key] = clip[key]
  Object.assign(props, { start, end, sourceIn, sourceOut })
  if (isLast && "transition" in clip) props.transition = clip.transition
  return props
}

/** Paints and styles belong to their parent's look. */
const decorates = ({ tag }: SceneNode) => PAINT_TAGS.has(tag) || STYLE_TAGS.has(tag)

function pushReversed(onto: SceneNode[], nodes: readonly SceneNode[]): void {
  for (let i = nodes.length - 1; i >= 0; i--) onto.push(nodes[i]!)
}

/** An id can be anything that project code computes, also a record that refuses to become text. */
function asText(value: unknown): string {
  try {
    return String(value)
  } catch {
    return ""
  }
}

function newCanvas(): SurfaceCanvas | undefined {
  if (typeof document !== "undefined") return document.createElement("canvas")
  return typeof OffscreenCanvas === "undefined" ? undefined : new OffscreenCanvas(100, 100)
}

// `Object.create(null)` makes a hash table, which reads slower than an object made by a constructor.
const BareProps = function BareProps() {} as unknown as new () => Props
BareProps.prototype = Object.create(null)
