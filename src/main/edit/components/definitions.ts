// Components, and constants that hold markup: what a child draws that only names them.

import { posix } from "node:path"
import { types as t } from "@babel/core"
import { CONTROL_FLOW } from "../../../shared/source/tags"
import type { Batch } from "../batch"
import type { SourceFile } from "../source/file"
import { declarationOf, scopeAround, withoutTypes } from "../source/names"
import { type ElementPlace, isComposition, nameOf, nodesIn, type Place, tagOf } from "../source/tree"

/** Whether a name in a tag is that of a project's own component. */
export const isComponent = (name: string | undefined): name is string =>
  name !== undefined && /^[A-Z]/.test(name) && !CONTROL_FLOW.has(name)

/**
 * The outermost composition elements that a child draws by naming a component or a constant. Nothing for any other child,
 * and where the source doesn't tell.
 */
export async function drawnElsewhere(
  batch: Batch,
  file: SourceFile,
  holder: ElementPlace,
  child: t.Node,
): Promise<ElementPlace[] | undefined> {
  const name = nameIn(child)
  const found = name === undefined ? undefined : await definitionOf(batch, file, holder, name)
  if (!found) return undefined
  const { start, end } = found.place.node
  const inside = found.file.tree.elements.filter(({ node }) => node.start! >= start! && node.end! <= end!)
  // What a component in it draws is anybody's guess.
  if (inside.some((element) => isComponent(tagOf(element)))) return undefined
  const drawn = inside.filter(isComposition)
  return drawn.filter(({ up }) => !isIn(up, drawn))
}

function nameIn(child: t.Node): string | undefined {
  if (child.type === "JSXExpressionContainer") {
    const written = withoutTypes(child.expression)
    return written?.type === "Identifier" ? written.name : undefined
  }
  const name = child.type === "JSXElement" ? tagOf({ node: child }) : undefined
  return isComponent(name) ? name : undefined
}

function isIn(place: Place | undefined, elements: readonly ElementPlace[]): boolean {
  for (let around = place; around; around = around.up) {
    if (elements.some((element) => element.node === around.node)) return true
  }
  return false
}

/** What a name stands for: a component, or what a variable holds. */
export interface Definition {
  file: SourceFile
  place: Place
}

/** Tells by its text whether a file can hold what is looked for: any other isn't read. */
type MayHold = (text: string, path: string) => boolean

/** Looks where a place's file, or the one that it imports the name from, says what the name is. */
export async function definitionOf(
  batch: Batch,
  file: SourceFile,
  place: Place,
  name: string,
  mayHold?: MayHold,
): Promise<Definition | undefined> {
  const declaration = declarationOf(place, name)
  if (declaration?.type !== "ImportDeclaration") {
    const node = declaration && declaredAs(declaration, name)
    return node ? { file, place: { node, up: scopeAround(place, name) } } : undefined
  }
  const specifier = declaration.specifiers.find(({ local }) => local.name === name)
  const theirs = specifier && (await importedFile(batch, file, declaration.source.value, mayHold))
  if (!theirs) return undefined
  const program: Place = { node: theirs.tree.ast.program }
  if (specifier.type === "ImportSpecifier") {
    return definitionOf(batch, theirs, program, importedName(specifier), mayHold)
  }
  const all = theirs.tree.ast.program.body
  const given = all.find((statement) => statement.type === "ExportDefaultDeclaration")?.declaration
  if (specifier.type !== "ImportDefaultSpecifier" || !given) return undefined
  if (given.type === "Identifier") return definitionOf(batch, theirs, program, given.name, mayHold)
  return { file: theirs, place: { node: withoutTypes(given)!, up: program } }
}

/** The function or the value that a statement gives a name to. */
function declaredAs(statement: t.Statement, name: string): t.Node | null | undefined {
  const declaration = statement.type === "ExportNamedDeclaration" ? statement.declaration : statement
  if (declaration?.type !== "VariableDeclaration") {
    return declaration?.type === "ExportDefaultDeclaration" ? declaration.declaration : declaration
  }
  return withoutTypes(declaration.declarations.find(({ id }) => id.type === "Identifier" && id.name === name)?.init)
}

const importedName = ({ imported }: t.ImportSpecifier) =>
  imported.type === "Identifier" ? imported.name : imported.value

export async function importedFile(
  batch: Batch,
  from: SourceFile,
  source: string,
  mayHold: MayHold = () => true,
): Promise<SourceFile | undefined> {
  if (!source.startsWith(".")) return undefined
  const path = posix.join(posix.dirname(from.path), source)
  for (const end of ["", ".tsx", ".jsx", "/index.tsx"]) {
    const text = await batch.writer.text(path + end)
    if (text != null) return mayHold(text, path + end) ? batch.writer.file(path + end) : undefined
  }
  return undefined
}

/**
 * Whether a component does nothing with the `id` that it is given but name elements by it. What else it may do, such as
 * showing it, would change with another id.
 */
export async function isNamedAlone(batch: Batch, file: SourceFile, use: ElementPlace): Promise<boolean> {
  const found = await definitionOf(batch, file, use, tagOf(use)!)
  const component = found?.place.node
  if (!t.isFunction(component)) return false
  const given = component.params[0]
  const isWhole = ({ node, up }: Place) =>
    node.type === "Identifier" &&
    given?.type === "Identifier" &&
    node.name === given.name &&
    up?.node.type !== "MemberExpression"
  const names = (place: Place | undefined): boolean => {
    if (!place || t.isFunction(place.node)) return false
    return place.node.type === "JSXAttribute" ? nameOf(place.node) === "id" : names(place.up)
  }
  const places = [...nodesIn(component.body)]
  return places.every((place) => !isWhole(place) && (givenProp(component, place.node) !== "id" || names(place)))
}

/** The component whose markup a place stands in. */
export function componentAround(place: Place): { name: string; node: t.Function } | undefined {
  let inner: t.Function | undefined
  for (let around = place.up; around; around = around.up) {
    const { node } = around
    if (t.isFunction(node)) inner = node
    if (node.type === "FunctionDeclaration" && node.id) return { name: node.id.name, node }
    if (inner && node.type === "VariableDeclarator" && node.id.type === "Identifier") {
      return { name: node.id.name, node: inner }
    }
  }
  return undefined
}

/** The prop of its component that an expression reads, if it does nothing else. */
export function givenProp({ params: [given] }: t.Function, read: t.Node | null | undefined): string | undefined {
  if (read?.type === "MemberExpression" && given?.type === "Identifier") {
    const { object, property, computed } = read
    const isGiven = object.type === "Identifier" && object.name === given.name && !computed
    return isGiven && property.type === "Identifier" ? property.name : undefined
  }
  if (read?.type !== "Identifier" || given?.type !== "ObjectPattern") return undefined
  for (const property of given.properties) {
    if (property.type !== "ObjectProperty" || property.key.type !== "Identifier") continue
    const bound = property.value.type === "AssignmentPattern" ? property.value.left : property.value
    if (bound.type === "Identifier" && bound.name === read.name) return property.key.name
  }
  return undefined
}
