import { types as t } from "@babel/core"
import { addressOf, numberIn, splitAddress } from "../../../shared/source/address"
import type { LoopItem, UnrollEdit } from "../../../shared/source/edits"
import { isRemoval } from "../attributes"
import { type Batch, elementAt, type Located, refuse, Skip } from "../batch"
import { attributeText, elementContent } from "../literal"
import { freshId, onLines, outdented, withFreshIds } from "../markup"
import type { SourceFile } from "../source/file"
import { indentationAt, isBlank } from "../source/layout"
import { referredTo } from "../source/names"
import {
  type ElementPlace,
  isComment,
  isComposition,
  type LoopPlace,
  literalId,
  loopOf,
  nameOf,
  nodesIn,
  type SourceTree,
  tagOf,
} from "../source/tree"

/** What a loop writes once: the element it returns, what holds the loop, and what takes its value from the item. */
interface Loop {
  tree: SourceTree
  root: ElementPlace
  site: t.Node
  usesItem: (node: t.Node) => boolean
}

/** Replaces a loop with one written element for each of its iterations, as they were rendered. */
export async function unroll(batch: Batch, edit: UnrollEdit): Promise<void> {
  const { path, id } = splitAddress(batch.ids.get(edit.source) ?? edit.source) ?? refuse("not an element address")
  const file = await batch.open(path)
  const loop = readLoop(file.tree, loopAt(file, id))
  if (edit.items.length === 0) refuse("no iterations reported")

  const used = file.tree.ids()
  const tag = tagOf(loop.root)
  const indentation = indentationAt(file.tree.text, loop.site.start!)
  const copies = edit.items.map((item, index) => {
    const id = (index === 0 && literalId(loop.root)) || freshId(used)
    const head = [`<${tag}`, `id="${id}"`, ...attributesOf(loop, item)].join(" ")
    const text = tag === "text" ? textOf(loop, item) : ""
    const children = childrenOf(loop, index === 0 ? undefined : used)
    const lines = onLines([...(text ? [text] : []), ...children], file.lineBreak, indentation + file.indentUnit)
    const content = children.length > 0 ? lines + file.lineBreak + indentation : text
    return { id, source: item.source, markup: content ? `${head}>${content}</${tag}>` : `${head} />` }
  })
  const markups = copies.map(({ markup }) => markup)
  const text = [...commentsLeft(loop, markups[0]!), ...markups].join(file.lineBreak + indentation)
  file.change([{ start: loop.site.start!, end: loop.site.end!, text }])
  for (const { id, source } of copies) if (source) batch.ids.set(source, addressOf(file.path, id))
}

/** Whether the loop that an element is in has one element for each item, and nothing else that depends on it. */
export function canUnroll({ file, element }: Located): boolean {
  try {
    readLoop(file.tree, loopOf(element)!)
    return true
  } catch (error) {
    if (error instanceof Skip) return false
    throw error
  }
}

function loopAt(file: SourceFile, id: string): LoopPlace {
  const number = numberIn(id)
  const loop = number?.startsWith("~") ? (file.numbered(number) as LoopPlace | undefined) : loopOf(elementAt(file, id))
  return loop ?? refuse("not in a loop")
}

/** Reads a loop that can be unrolled and refuses any other. */
function readLoop(tree: SourceTree, place: LoopPlace): Loop {
  if (loopOf(place)) refuse("nested loops cannot be unrolled")
  const result = resultOf(place.node) ?? refuse("the loop body does more than return an element")
  const root = tree.elements.find(({ node }) => node === result)
  if (!root || !isComposition(root)) return refuse("the loop does not return one composition element")
  const names = new Set(place.node.params.flatMap((param) => Object.keys(t.getBindingIdentifiers(param))))
  const usesItem = (node: t.Node) => [...nodesIn(node)].some((inside) => names.has(referredTo(inside) ?? ""))
  const loop = { tree, root, site: siteOf(place), usesItem }
  for (const child of root.node.children) checkChild(loop, child)
  return loop
}

function resultOf({ body }: LoopPlace["node"]): t.Node | null | undefined {
  if (body.type !== "BlockStatement") return body
  const [only, ...others] = body.body
  return others.length === 0 && only?.type === "ReturnStatement" ? only.argument : undefined
}

/** What the copies take the place of: the braces around a `.map`, or the element that loops. */
function siteOf({ up: holder }: LoopPlace): t.Node {
  const isMap = holder?.node.type !== "JSXExpressionContainer"
  const site = holder?.up
  const isChild = site?.up?.node.type === "JSXElement" || site?.up?.node.type === "JSXFragment"
  if (isMap && (!isChild || site.node.type !== "JSXExpressionContainer")) {
    refuse("the .map is not a child of an element or fragment")
  }
  return isChild ? site.node : refuse("the loop is not a child of an element or fragment")
}

function checkChild({ tree, root, usesItem }: Loop, child: t.JSXElement["children"][number]): void {
  const isText = tagOf(root) === "text"
  switch (child.type) {
    case "JSXText":
      if (!isText && !isBlank(tree.source(child))) refuse("text inside a non-text element")
      break
    case "JSXExpressionContainer":
      if (!isText && !isComment(child)) refuse("an expression child inside a non-text element")
      break
    case "JSXElement":
      if (tree.compositionIn(child)[0]?.node !== child) refuse("the loop body has non-composition children")
      if (usesItem(child)) refuse("a child of the loop body depends on the loop")
      break
    default:
      refuse("unsupported child")
  }
}

/** The root's attributes with the values that the iteration rendered, and behind them what else it rendered. */
function attributesOf({ tree, root, usesItem }: Loop, { props = {} }: LoopItem): string[] {
  const rendered = new Map(Object.entries(props).filter(([name]) => !/^(__.*|children|key|id)$/.test(name)))
  const texts: string[] = []
  const write = (name: string) => {
    const value = rendered.get(name)
    if (!isRemoval(value)) texts.push(attributeText(name, value))
    rendered.delete(name)
  }
  for (const attribute of root.node.openingElement.attributes) {
    if (attribute.type === "JSXSpreadAttribute") continue
    const name = nameOf(attribute)
    if (name === "key" || name === "id") continue
    if (rendered.has(name)) write(name)
    else if (usesItem(attribute)) refuse(`"${name}" depends on the loop and no value was reported for it`)
    else texts.push(tree.source(attribute))
  }
  for (const name of [...rendered.keys()]) write(name)
  return texts
}

function textOf({ tree, root, usesItem }: Loop, { text }: LoopItem): string {
  if (typeof text === "string") return elementContent(text)
  const own = root.node.children.filter((child) => child.type !== "JSXElement" && !isComment(child))
  if (own.some(usesItem)) refuse("the text depends on the loop and no text was reported")
  return own
    .map((child) => tree.source(child))
    .join("")
    .trim()
}

/** The elements in the root. With ids in use given, for another copy: under ids of their own and without comments. */
function childrenOf({ tree, root }: Loop, used?: Set<string>): string[] {
  return root.node.children
    .filter((child) => child.type === "JSXElement" || (isComment(child) && !used))
    .map((child) => outdented(tree, child))
    .map((markup) => (used ? withFreshIds(markup, used).markup : markup))
}

/** What people noted in the loop and its first copy does not hold. */
function commentsLeft({ tree, site }: Loop, firstCopy: string): string[] {
  const squeezed = (text: string) => text.replace(/\s+/g, " ")
  const copy = squeezed(firstCopy)
  return (tree.ast.comments ?? [])
    .filter(({ start, end }) => start! >= site.start! && end! <= site.end!)
    .filter(({ start, end }) => !copy.includes(squeezed(tree.text.slice(start!, end!))))
    .map(({ type, value }) => (type === "CommentLine" ? ` ${value.trim().replaceAll("*/", "* /")} ` : value))
    .map((value) => `{/*${value}*/}`)
}
