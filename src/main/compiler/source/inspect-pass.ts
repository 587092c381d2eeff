/*
 * Lets marked constants be changed from outside the code. On entering a program it first gathers
 * and checks all marked declarations, then adds them to the shared `state.controls`, replaces
 * their reads with calls and imports the function called. A source without a marked constant stays
 * as it is. Errors point at the declaration or the export at fault.
 */
import { type NodePath, type PluginObj, types as t } from "@babel/core"
import type { ControlType, InspectControl } from "../../../shared/source/inspect-control"
import { type Annotation, parseAnnotation, prettify } from "./annotation"
import { literalOf } from "./literal-of"
import type { PassState } from "./pass-state"

const KINDS: Partial<Record<ControlType, "number" | "boolean">> = { number: "number", boolean: "boolean" }
const EXPORTED = "@inspect variables cannot be exported; declare the variable in the file that uses it"

/** Turns each constant marked `@inspect` into a control, and each read of it into a read of the control's value. */
export function inspectPlugin(state: PassState): PluginObj {
  return {
    name: "pelmor-inspect",
    visitor: {
      Program(program) {
        if (!state.tree.text.includes("@inspect")) return
        const found: InspectControl[] = []
        program.traverse({
          // Declarations inside functions are visited too, so that a mark there is an error
          // instead of having no effect.
          VariableDeclaration(declaration) {
            const comment = annotationOf(declaration, state.tree.text)
            if (comment !== undefined) found.push(controlOf(declaration, comment, state.file))
          },
        })
        if (found.length === 0) return
        state.controls.push(...found)
        const read = program.scope.generateUidIdentifier("inspect")
        for (const control of found) readLive(program, control, read)
        program.unshiftContainer(
          "body",
          t.importDeclaration([t.importSpecifier(read, t.identifier("__inspect"))], t.stringLiteral("@pelmor/jsx")),
        )
      },
    },
  }
}

/** The text of the comment that marks a declaration: the last one that leads it. */
function annotationOf({ node, parent }: NodePath<t.VariableDeclaration>, text: string): string | undefined {
  // Babel attaches a comment before `export const` to the export, not to the declaration in it. It
  // is looked up there so that controlOf can reject the export.
  const exported = t.isExportNamedDeclaration(parent) ? (parent.leadingComments ?? []) : []
  const last = [...(node.leadingComments ?? []), ...exported].filter((comment) => !endsALine(comment, text)).at(-1)
  return last && /^[\s*]*@inspect\b/.test(last.value) ? last.value : undefined
}

/** Whether a comment stands behind code at the end of a line: it is about that code, not about what follows. */
function endsALine({ start, end }: t.Comment, text: string): boolean {
  const before = text.slice(text.lastIndexOf("\n", start! - 1) + 1, start!)
  return /\S/.test(before) && /^[^\S\n]*(\n|$)/.test(text.slice(end!))
}

function controlOf(declaration: NodePath<t.VariableDeclaration>, comment: string, file: string): InspectControl {
  const { node, parentPath } = declaration
  const fail = (message: string): never => {
    throw declaration.buildCodeFrameError(message, SyntaxError)
  }
  // Comes before the next check, which an exported constant would fail as well, but with a message
  // about the top level.
  if (parentPath.isExportNamedDeclaration()) fail(EXPORTED)
  if (!parentPath.isProgram() || node.kind !== "const") fail("@inspect only works on a top-level const")
  const [{ id, init }, ...others] = node.declarations as [t.VariableDeclarator, ...t.VariableDeclarator[]]
  if (others.length > 0) fail("@inspect annotates a single const declaration")
  // The `return` is for the type checker: behind it `id` is known to be an identifier.
  if (id.type !== "Identifier") return fail("@inspect needs a plain name, not a destructuring")

  const annotation = readAnnotation(comment, fail)
  const value = literalOf(init)
  const kind = KINDS[annotation.type] ?? "string"
  if (typeof value !== kind) fail(`@inspect ${annotation.type} needs a ${kind} literal initializer`)
  const options = annotation.options
  if (options && !options.includes(value as string)) {
    fail(`@inspect select is initialized with "${value}", which is not one of its options (${options.join(", ")})`)
  }
  const { name } = id
  // What the annotation gives replaces the label made from the name, but can't replace the fields
  // behind it.
  return {
    label: prettify(name),
    ...annotation,
    file,
    name,
    key: `${file}:${name}`,
    value: value as InspectControl["value"],
  }
}

function readAnnotation(comment: string, fail: (message: string) => never): Annotation {
  try {
    return parseAnnotation(comment)
  } catch (error) {
    return fail((error as Error).message)
  }
}

function readLive(program: NodePath<t.Program>, { name, key, value }: InspectControl, read: t.Identifier): void {
  // The binding lists only reads of this very constant, so an inner variable of the same name is
  // left alone.
  for (const reference of program.scope.getBinding(name)!.referencePaths) {
    if (reference.parentPath?.isExportSpecifier()) throw reference.buildCodeFrameError(EXPORTED, SyntaxError)
    // `typeof size` in a type names the constant, it reads nothing.
    if (reference.findParent((around) => around.isTSType())) continue
    // A read of `size`, set to 12 in `a.tsx`, becomes a call with `"a.tsx:size"` and 12. Each call
    // gets its own copy of the identifier, as a Babel node should stand in one place of the tree
    // only.
    reference.replaceWith(t.callExpression(t.cloneNode(read), [t.stringLiteral(key), t.valueToNode(value)]))
  }
}
