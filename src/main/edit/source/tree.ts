// A source text with its syntax tree, and the elements and loops in it by their addresses.

import { types as t } from "@babel/core"
import { COMPOSITION_TAGS, CONTROL_FLOW, isInPage, SVG_CONTAINERS } from "../../../shared/source/tags"
import { nextLine } from "./layout"
import { parseFile } from "./parse"
import { applySplices } from "./splice"

/** A node and the way up to the file. */
export interface Place<Node extends t.Node = t.Node> {
  node: Node
  up?: Place
}

export type ElementPlace = Place<t.JSXElement>
export type LoopPlace = Place<t.ArrowFunctionExpression | t.FunctionExpression>

const compositionTags: ReadonlySet<string> = new Set(COMPOSITION_TAGS)
/** Tags that name SVG content inside an SVG container. */
const SVG_TAGS: ReadonlySet<string> = new Set(["rect", "text", "image", "mask", "marker"])

/** A part of a text, from its first letter to the one behind it. */
export interface Stretch {
  start: number
  end: number
}

export class SourceTree {
  readonly ast: t.File
  /** Every element, by where it starts. */
  readonly elements: readonly ElementPlace[]
  /** The functions that render once for each item of a list, by where they start. */
  readonly loops: readonly LoopPlace[]

  private readonly byId = new Map<string, ElementPlace[]>()

  /**
   * Throws what the parser says of a text that is no composition source. What is passed over has to stand among the
   * children of an element.
   */
  constructor(
    readonly text: string,
    file: string,
    passedOver: readonly Stretch[] = [],
  ) {
    this.ast = parseFile(blanked(text, passedOver), file)
    const elements: ElementPlace[] = []
    const loops: LoopPlace[] = []
    for (const place of nodesIn(this.ast.program, isPlain)) {
      if (isElement(place)) elements.push(place)
      else if (isLoop(place)) loops.push(place)
    }
    this.elements = elements
    this.loops = loops
    for (const element of elements) {
      const id = literalId(element)
      if (id !== undefined) this.byId.set(id, [...(this.byId.get(id) ?? []), element])
    }
  }

  /** A page that the composition shows can use the same id for a part of its own. */
  withId(id: string): readonly ElementPlace[] {
    const found = this.byId.get(id) ?? []
    const own = found.length > 1 ? found.filter((element) => !isPageContent(element)) : found
    return own.length > 0 ? own : found
  }

  ids(): Set<string> {
    return new Set(this.byId.keys())
  }

  /** The written ids, with how many elements have each. */
  idCounts(): Map<string, number> {
    return new Map(Array.from(this.byId, ([id, elements]) => [id, elements.length]))
  }

  /** The composition elements without a written id, which are known by their position among each other. */
  positional(): ElementPlace[] {
    return this.elements.filter((element) => literalId(element) === undefined && isComposition(element))
  }

  /** The composition elements in a node, itself included. */
  compositionIn({ start, end }: t.Node): ElementPlace[] {
    return this.elements.filter(
      (element) => element.node.start! >= start! && element.node.end! <= end! && isComposition(element),
    )
  }

  source(node: t.Node): string {
    return this.text.slice(node.start!, node.end!)
  }

  /** What stands for the end of a self-closing tag, with the white space before it. */
  selfClosing({ openingElement }: t.JSXElement): { start: number; end: number } {
    const end = openingElement.end!
    return { start: this.gapBefore(this.text.lastIndexOf("/", end - 1)), end }
  }

  /**
   * Where the white space before a position starts, for taking out what stands from there up to `end`. A line comment
   * keeps its line break, or it would swallow what follows.
   */
  gapBefore(position: number, end = position): number {
    const start = this.text.slice(0, position).trimEnd().length
    const isAfterComment = this.ast.comments?.some((comment) => comment.type === "CommentLine" && comment.end === start)
    return isAfterComment && !/^[ \t]*(\r?\n|$)/.test(this.text.slice(end, nextLine(this.text, end))) ? position : start
  }
}

/** Keeps everything else in its place. */
function blanked(text: string, stretches: readonly Stretch[]): string {
  return applySplices(
    text,
    stretches.map(({ start, end }) => {
      const room = end - start - COMMENT.join("").length
      // The parser skips a comment at once, and a text letter by letter.
      return { start, end, text: room < 0 ? " ".repeat(end - start) : COMMENT.join(" ".repeat(room)) }
    }),
  )
}

const COMMENT = ["{/*", "*/}"]

export function isElement(place: Place | undefined): place is ElementPlace {
  return place?.node.type === "JSXElement"
}

/** The element's name; none for `<a.b>` and `<a:b>`. */
export function tagOf({ node }: ElementPlace): string | undefined {
  const { name } = node.openingElement
  return name.type === "JSXIdentifier" ? name.name : undefined
}

export function attribute({ node }: ElementPlace, name: string): t.JSXAttribute | undefined {
  return node.openingElement.attributes.find(
    (attribute): attribute is t.JSXAttribute => attribute.type === "JSXAttribute" && nameOf(attribute) === name,
  )
}

export function nameOf({ name }: t.JSXAttribute): string {
  return name.type === "JSXIdentifier" ? name.name : `${name.namespace.name}:${name.name.name}`
}

/** Braces that hold nothing but a comment. */
export function isComment(node: t.Node): boolean {
  return node.type === "JSXExpressionContainer" && node.expression.type === "JSXEmptyExpression"
}

export function literalId(element: ElementPlace): string | undefined {
  return plainString(element, "id")
}

/** The value of an attribute that is written as a plain string in quotes. */
export function plainString(element: ElementPlace, name: string): string | undefined {
  const value = attribute(element, name)?.value
  return value?.type === "StringLiteral" ? value.value : undefined
}

export function isComposition(element: ElementPlace): boolean {
  const tag = tagOf(element)
  if (!tag || !compositionTags.has(tag) || isPageContent(element)) return false
  return !SVG_TAGS.has(tag) || !drawingOf(element)
}

/** Whether an element is a part of a page, which `html` shows, rather than of the composition. */
export function isPageContent(element: ElementPlace): boolean {
  const known = pageContent.get(element.node)
  if (known !== undefined) return known
  const holder = enclosing(element, (around) => !CONTROL_FLOW.has(tagOf(around) ?? ""))
  const isPart = holder !== undefined && isInPage(tagOf(element) ?? "", tagOf(holder) ?? "", isPageContent(holder))
  pageContent.set(element.node, isPart)
  return isPart
}

/** Every element is asked for many times, and goes by all that it stands in. */
const pageContent = new WeakMap<t.Node, boolean>()

/** The nearest element around a place that passes the test. */
export function enclosing(place: Place, test: (element: ElementPlace) => boolean = () => true) {
  for (let around = place.up; around; around = around.up) {
    if (isElement(around) && test(around)) return around
  }
}

/** The nearest loop around a place. */
export const loopOf = nearest(isLoop)

/** The nearest SVG container around a place. */
export const drawingOf = nearest(isDrawing)

export function isDrawing(place: Place): place is ElementPlace {
  return isElement(place) && SVG_CONTAINERS.has(tagOf(place) ?? "")
}

/** Every element is asked for these: what is known of one around it holds for it, too, however deep it stands. */
function nearest<Found extends Place>(test: (place: Place) => place is Found): (place: Place) => Found | undefined {
  const known = new WeakMap<Place, { found?: Found }>()
  return ({ up }) => {
    const passed: Place[] = []
    let around = up
    for (; around && !known.has(around); around = around.up) {
      passed.push(around)
      if (test(around)) {
        known.set(around, { found: around })
        break
      }
    }
    const answer = (around && known.get(around)) ?? {}
    for (const place of passed) known.set(place, answer)
    return answer.found
  }
}

function isLoop(place: Place): place is LoopPlace {
  const { node, up } = place
  if (node.type !== "ArrowFunctionExpression" && node.type !== "FunctionExpression") return false
  const holder = up?.node
  // `list?.map()` loops as well.
  if (holder?.type === "CallExpression" || holder?.type === "OptionalCallExpression") {
    const { callee } = holder
    if (callee === node || (callee.type !== "MemberExpression" && callee.type !== "OptionalMemberExpression"))
      return false
    const { object, property, computed } = callee
    if (property.type !== "Identifier" || computed) return false
    const isArray = object.type === "Identifier" && object.name === "Array"
    return /^(flatMap|map)$/.test(property.name) || (isArray && property.name === "from")
  }
  if (holder?.type !== "JSXExpressionContainer" || !isElement(up?.up)) return false
  return /^(For|Index)$/.test(tagOf(up.up) ?? "")
}

/** Every node from this one down, each before those inside it. What is skipped is passed over with all it holds. */
export function* nodesIn(root: t.Node, isSkipped: (node: t.Node) => boolean = () => false): Generator<Place> {
  const open: Place[] = [{ node: root }]
  for (let place = open.pop(); place; place = open.pop()) {
    yield place
    const { node } = place
    const keys = t.VISITOR_KEYS[node.type]!
    for (let i = keys.length - 1; i >= 0; i--) {
      const inside = node[keys[i] as keyof t.Node] as unknown as t.Node | (t.Node | null)[] | null | undefined
      if (Array.isArray(inside)) {
        for (let j = inside.length - 1; j >= 0; j--) {
          const child = inside[j]
          if (child && !isSkipped(child)) open.push({ node: child, up: place })
        }
      } else if (inside && !isSkipped(inside)) open.push({ node: inside, up: place })
    }
  }
}

/** Names, texts and plain attributes are most of a source; no element or loop is in them. */
function isPlain(node: t.Node): boolean {
  switch (node.type) {
    case "JSXOpeningElement":
      return node.attributes.every(isPlain)
    case "JSXAttribute":
      return !node.value || isPlain(node.value)
    case "JSXExpressionContainer":
      return isPlain(node.expression)
    case "JSXIdentifier":
    case "JSXText":
    case "JSXClosingElement":
    case "Identifier":
    case "StringLiteral":
    case "NumericLiteral":
      return true
    default:
      return false
  }
}
