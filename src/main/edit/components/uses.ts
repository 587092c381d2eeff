// An element that a component draws stands in the film for the element that uses the component. What people do with it is
// written where it is written, or at its use: here that is decided, for every edit.

import { types as t } from "@babel/core"
import { addressOf, drawnAddress, keyedAddress, numberedId } from "../../../shared/source/address"
import type { Address } from "../../../shared/source/edits"
import { type Batch, InLoop, type Located, refuse } from "../batch"
import type { SourceFile } from "../source/file"
import { withoutTypes } from "../source/names"
import {
  attribute,
  type ElementPlace,
  enclosing,
  isComposition,
  literalId,
  loopOf,
  type Place,
  tagOf,
} from "../source/tree"
import { definitionOf, givenProp, importedFile, isComponent } from "./definitions"
import { useNames } from "./use-names"

/** How an element comes into the film that stands in the markup of a component. */
export interface Drawing {
  component: Place<t.Function>
  /** All elements that use the component, in any file. */
  uses: readonly Located[]
  /** The one that draws the element that is meant; nothing where its address doesn't tell. */
  use?: Located
}

/** Nothing for an element that stands in no component, or in one that nobody uses, as that of the whole film. */
export async function drawingOf(batch: Batch, found: Located): Promise<Drawing | undefined> {
  const component = componentOf(found.element)
  const uses = component ? await usesOf(batch, found.file, component.node) : []
  if (!component || uses.length === 0) return undefined
  const around = found.uses ?? []
  const names = uses.map(nameOf)
  const at = around.findLastIndex((name) => names.includes(name))
  const named = uses[names.indexOf(around[at]!)]
  const keyed = uses.filter((use) => found.key !== undefined && keyOf(component.node, found.element, use) === found.key)
  const use = named ?? (uses.length === 1 ? uses[0] : keyed.length === 1 ? keyed[0] : undefined)
  return { component, uses, use: use && { ...use, uses: at > 0 ? around.slice(0, at) : undefined } }
}

/** Whether an address means one of several drawings of an element, which a change in the component would all reach. */
export async function isOneOfSeveral(batch: Batch, found: Located): Promise<boolean> {
  if (!found.uses && found.key === undefined) return false
  for (let at: Located | undefined = found; at; ) {
    const drawing = await drawingOf(batch, at)
    if (!drawing) return false
    if (drawing.uses.length > 1 || drawing.uses.some(({ element }) => loopOf(element))) return true
    at = drawing.use
  }
  return false
}

/** Refuses what can't be done with one of several drawings of an element. Of a loop there is more to say. */
export async function refuseForOne(batch: Batch, found: Located, reason: string): Promise<never> {
  for (let at = (await drawingOf(batch, found))?.use; at; at = (await drawingOf(batch, at))?.use) {
    if (loopOf(at.element)) throw new InLoop("loop", at)
  }
  return refuse(reason)
}

/** What stands in an element that is drawn in several places. */
export const SAME_IN_ALL =
  "its component draws it in several places, and what stands in it is the same in all of them. Group it, and change the group"

/** A written element that stands for one or several that are drawn. */
export interface Standing extends Located {
  /** The others that it draws, where it is the use of a component. */
  others?: readonly Address[]
}

/**
 * The written element that an address stands for when all of these leave, move or are copied: the use of a component if they
 * are all that it draws there.
 */
export async function standsFor(batch: Batch, address: Address, together: readonly Address[] = []): Promise<Standing> {
  const found = await batch.locateSingle(address)
  const drawing = await drawingOf(batch, found)
  if (!drawing) return found
  if (isInside(found.element, drawing.component.node)) return partOf(batch, found, drawing)
  const roots = rootsOf(found.file, drawing.component.node)
  const missing = new Set(roots.filter((root) => root !== found.element))
  const others: Address[] = []
  for (const other of missing.size > 0 ? together : []) {
    const beside = await batch.locate(other).catch(() => undefined)
    if (!beside || !missing.has(beside.element)) continue
    if ((await drawingOf(batch, beside))?.use?.element !== drawing.use?.element) continue
    missing.delete(beside.element)
    others.push(other)
  }
  if (missing.size > 0) return partOf(batch, found, drawing)
  const { use } = drawing
  if (!use) return drawing.uses.length > 1 && found.key === undefined ? found : refuse(ELSEWHERE)
  if (loopOf(use.element)) throw new InLoop("loop", use)
  batch.reached.add(use.file.path)
  return { ...(await upwards(batch, use)), others }
}

/** A component can draw nothing but another one. */
async function upwards(batch: Batch, use: Located): Promise<Located> {
  const drawing = await drawingOf(batch, use)
  if (!drawing) return use
  const [root, ...others] = rootsOf(use.file, drawing.component.node)
  if (!drawing.use || root !== use.element || others.length > 0) return partOf(batch, use, drawing)
  if (loopOf(drawing.use.element)) throw new InLoop("loop", drawing.use)
  batch.reached.add(drawing.use.file.path)
  return upwards(batch, drawing.use)
}

const ELSEWHERE = "its component is used in more ways than can be told from here. Change it in the Code panel"

async function partOf(batch: Batch, found: Located, { component }: Drawing): Promise<Located> {
  if (!(await isOneOfSeveral(batch, found))) return found
  const name = componentName(component)
  return refuseForOne(
    batch,
    found,
    `it is one part of what ${name ? `<${name}>` : "its component"} draws in several places. Select all that it draws there, or change it in the Code panel`,
  )
}

/** The outermost elements that a component draws. */
export function rootsOf({ tree }: SourceFile, component: t.Function): ElementPlace[] {
  return tree.elements.filter(
    (element) => isDrawn(element) && !isInside(element, component) && componentOf(element)?.node === component,
  )
}

const isDrawn = (element: ElementPlace) => isComposition(element) || isComponent(tagOf(element))

/** Whether another element of the component holds one. */
function isInside(element: ElementPlace, component: t.Function): boolean {
  const around = enclosing(element, isDrawn)
  return around !== undefined && around.node.start! >= component.start!
}

/** The component in whose function a place stands. */
export function componentOf(place: Place): Place<t.Function> | undefined {
  for (let at = place.up; at; at = at.up) {
    if (t.isFunction(at.node) && componentName(at as Place<t.Function>) !== undefined) return at as Place<t.Function>
  }
  return undefined
}

/** What a component is called: nothing for a function that is none, and no name for one that a file gives as its own. */
function componentName({ node, up }: Place<t.Function>): string | undefined {
  let holder = up
  while (holder && withoutTypes(holder.node) !== holder.node) holder = holder.up
  const named = node.type === "FunctionDeclaration" ? node : holder?.node
  const id = named && "id" in named && t.isIdentifier(named.id) ? named.id.name : undefined
  if (isComponent(id)) return id
  return holder?.node.type === "ExportDefaultDeclaration" ? "" : undefined
}

/** The address of a use, by the name that it had when its file was read. */
const nameOf = ({ file, element }: Located) =>
  addressOf(file.path, file.nameAt(element.node.start!) ?? useNames(file.tree).get(element.node)!)

/** A batch asks for each of its elements, and finds them once for as long as no text changes. */
async function usesOf(batch: Batch, near: SourceFile, component: t.Function): Promise<readonly Located[]> {
  const known = batch.knownUses.get(component)
  if (known?.state === batch.writer.state()) return known.uses
  const uses = await findUses(batch, near, component)
  batch.knownUses.set(component, { state: batch.writer.state(), uses })
  return uses
}

async function findUses(batch: Batch, near: SourceFile, component: t.Function): Promise<Located[]> {
  const uses: Located[] = []
  const mayDeclare = (text: string, path: string) => path === near.path || IMPORTS_FILE.test(text)
  for (const file of await filesAround(batch, near)) {
    for (const element of file.tree.elements) {
      const tag = tagOf(element)
      if (!isComponent(tag)) continue
      // One that draws itself again is still drawn by whoever uses it first.
      const isUse = (await definitionOf(batch, file, element, tag, mayDeclare))?.place.node === component
      if (isUse && componentOf(element)?.node !== component) uses.push({ file, element })
    }
  }
  return uses
}

const ENTRIES = ["index.tsx", "index.jsx"]

/** The files of a film, as far as they can use what one of them declares. */
async function filesAround(batch: Batch, near: SourceFile): Promise<ReadonlySet<SourceFile>> {
  const files = new Set([near])
  for (const entry of ENTRIES) {
    const file = await batch.writer.file(entry)
    if (file) files.add(file)
  }
  for (const file of files) {
    for (const statement of file.tree.ast.program.body) {
      if (statement.type !== "ImportDeclaration" && statement.type !== "ExportNamedDeclaration") continue
      const theirs = statement.source && (await importedFile(batch, file, statement.source.value, mayUse))
      if (theirs) files.add(theirs)
    }
  }
  return files
}

const IMPORTS_FILE = /["']\.\.?\//

/** Whether a file can have components in it, or lead to others that do. */
const mayUse = (text: string) => /<\s*[A-Z]/.test(text) || IMPORTS_FILE.test(text)

/** The id that a component gives an element for one of its uses, if the source tells. */
function keyOf(component: t.Function, element: ElementPlace, use: Located): string | undefined {
  const read = (node: t.Node | null | undefined): string | undefined => {
    const written = withoutTypes(node)
    const prop = givenProp(component, written)
    if (prop !== undefined) return read(attribute(use.element, prop)?.value)
    switch (written?.type) {
      case "JSXExpressionContainer":
        return read(written.expression)
      case "StringLiteral":
      case "NumericLiteral":
        return String(written.value)
      case "BinaryExpression":
        return written.operator === "+" ? joined([read(written.left), read(written.right)]) : undefined
      case "TemplateLiteral":
        return joined(
          written.quasis.flatMap(({ value }, i) => [
            value.cooked ?? undefined,
            i < written.expressions.length ? read(written.expressions[i]) : "",
          ]),
        )
    }
  }
  return read(attribute(element, "id")?.value)
}

/** The outermost elements that a component draws, by its name in a place. */
export async function rootsOfUse(batch: Batch, near: Located, name: string): Promise<Located[]> {
  const component = await definitionOf(batch, near.file, near.element, name)
  const node = component?.place.node
  if (!component || !t.isFunction(node)) return []
  return rootsOf(component.file, node).map((element) => ({ file: component.file, element }))
}

/** The address by which people find what a use draws: that of its first element. */
export async function drawnBy(batch: Batch, use: Located): Promise<Address | undefined> {
  const [root] = await rootsOfUse(batch, use, tagOf(use.element)!)
  const component = root && componentOf(root.element)
  if (!component) return undefined
  if (isComponent(tagOf(root.element))) return drawnBy(batch, root)
  const { tree, path } = root.file
  const id = literalId(root.element)
  if (id === undefined) {
    const key = keyOf(component.node, root.element, use)
    return key && keyedAddress(addressOf(path, numberedId("@", tree.positional().indexOf(root.element))), key)
  }
  const isAgain = (await usesOf(batch, root.file, component.node)).length > 1
  return isAgain ? drawnAddress(addressOf(path, id), (await usesAround(batch, use)).join("\n")) : addressOf(path, id)
}

/** The uses by which one is drawn itself, outermost first, and its own. */
async function usesAround(batch: Batch, use: Located): Promise<string[]> {
  const outer = (await drawingOf(batch, use))?.use
  return [...(outer ? await usesAround(batch, outer) : []), nameOf(use)]
}

const joined = (parts: readonly (string | undefined)[]) => (parts.includes(undefined) ? undefined : parts.join(""))
