/*
 * Changes the initial value of a marked top-level variable to a new literal. The syntax tree
 * serves only to find the value; the change itself is a range of the source text. An initial value
 * that isn't a literal is refused, as is a name that isn't found.
 */
import type { types as t } from "@babel/core"
import type { VariableEdit } from "../../shared/source/edits"
import { type Batch, refuse } from "./batch"
import { literalText } from "./literal"
import { isLiteral } from "./plain-value"
import { nextLine } from "./source/layout"
import type { SourceTree } from "./source/tree"

/** Writes the value of a top-level variable that a comment before it marks `@inspect`. */
export async function variable(batch: Batch, edit: VariableEdit): Promise<void> {
  const file = await batch.open(edit.file)
  const value = inspected(file.tree, edit.name)
  if (!value || !isLiteral(value)) refuse("not an @inspect literal")
  file.change([{ start: value.start!, end: value.end!, text: literalText(edit.value) }])
}

function inspected(tree: SourceTree, name: string): t.Expression | null | undefined {
  const { body } = tree.ast.program
  // The index gives access to the statement before, whose end limits which comments count.
  for (const [index, statement] of body.entries()) {
    const declaration = statement.type === "ExportNamedDeclaration" ? statement.declaration : statement
    if (declaration?.type !== "VariableDeclaration" || !isInspected(tree, body[index - 1], statement)) continue
    // One mark covers the whole declaration: above `const a = 1, b = 2` it opens both names.
    const found = declaration.declarations.find(({ id }) => id.type === "Identifier" && id.name === name)
    if (found) return found.init
  }
}

/** A comment on the line where the statement before ends belongs to that one. */
function isInspected({ text, ast }: SourceTree, previous: t.Statement | undefined, statement: t.Statement): boolean {
  // The first statement has nothing before it, so comments count from offset 0.
  const after = previous ? nextLine(text, previous.end!) : 0
  return (ast.comments ?? []).some(
    ({ start, end, value }) => start! >= after && end! <= statement.start! && value.includes("@inspect"),
  )
}
