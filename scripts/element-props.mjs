// The props of each composition element and the values that they take, read from the declarations that projects get.
import { readFileSync } from "node:fs"
import { parseSync, types as t } from "@babel/core"

const DECLARATIONS = new URL("../resources/jsx-types/index.d.ts", import.meta.url)

/** Types that the app reads in its own way. */
const READ = { Time: { time: true }, Color: { color: true } }

/** For `src/renderer/worker/check/known-props.ts`, which has them under this name. A prop that takes anything has `null`. */
export const ELEMENT_PROPS = readDeclarations()

/**
 * Gives, for each member of CompositionElements, its props with the values they take. It parses
 * the declarations as syntax only, so a type is resolved by looking its name up among those of the
 * same file.
 */
function readDeclarations() {
  const parserOpts = { plugins: [["typescript", { dts: true }]] }
  const { program } = parseSync(readFileSync(DECLARATIONS, "utf8"), { configFile: false, babelrc: false, parserOpts })
  // An exported type is wrapped in an export statement, so it is unwrapped first; statements that
  // declare no name drop out.
  const declared = program.body.map((each) => each.declaration ?? each).filter((each) => each.id)
  const byName = new Map(declared.map((each) => [each.id.name, each]))

  // Parents are resolved recursively and merged first, so an interface's own prop replaces an
  // inherited one of the same name. The name has to be that of an interface in the file.
  const propsOf = (name) => {
    const { body, extends: parents } = byName.get(name)
    const own = body.body.map(({ key, typeAnnotation }) => [key.name, valuesOf(typeAnnotation.typeAnnotation)])
    const inherited = (parents ?? []).map(({ expression }) => propsOf(expression.name))
    return Object.assign({}, ...inherited, Object.fromEntries(own))
  }

  const valuesOf = (type) => {
    if (t.isTSUnionType(type)) return type.types.map(valuesOf).reduce(either)
    if (t.isTSNumberKeyword(type)) return { number: true }
    if (t.isTSLiteralType(type)) {
      const { literal } = type
      return t.isTemplateLiteral(literal) ? { patterns: [patternOf(literal)] } : { words: [literal.value] }
    }
    // The allowed words are the prop names of the interface, inherited ones included.
    if (t.isTSTypeOperator(type) && type.operator === "keyof") {
      return { words: Object.keys(propsOf(type.typeAnnotation.typeName.name)) }
    }
    if (!t.isTSTypeReference(type)) return null
    const { name } = type.typeName
    if (READ[name]) return READ[name]
    // Works on literal words only: Lowercase<"Ab" | "C"> gives the patterns "ab" and "c".
    if (name === "Lowercase") {
      return { patterns: valuesOf(type.typeParameters.params[0]).words.map((word) => word.toLowerCase()) }
    }
    const named = byName.get(name)
    if (t.isTSTypeAliasDeclaration(named)) return valuesOf(named.typeAnnotation)
    return t.isTSInterfaceDeclaration(named) ? { props: propsOf(name) } : null
  }

  const elements = byName.get("CompositionElements").body.body
  return Object.fromEntries(
    elements.map(({ key, typeAnnotation }) => [key.name, propsOf(typeAnnotation.typeAnnotation.typeName.name)]),
  )
}

/**
 * Joins two members of a union: number | "auto" gives { number: true, words: ["auto"] }. If one
 * side takes anything (null), so does the union.
 */
function either(a, b) {
  if (!a || !b) return null
  const both = { ...a, ...b }
  // The spread alone would keep just b's list where both sides have one.
  for (const list of ["words", "patterns"]) if (both[list]) both[list] = [...(a[list] ?? []), ...(b[list] ?? [])]
  return both
}

/** A regular expression for the whole text. */
function patternOf({ quasis, expressions }) {
  // For `${number}px` the result is "-?[\d.]+px". There is one more quasi than holes, so the last
  // gets none.
  const holes = expressions.map((hole) => (t.isTSNumberKeyword(hole) ? "-?[\\d.]+" : ".*"))
  return quasis.map(({ value }, i) => value.cooked.replace(/\W/g, "\\$&") + (holes[i] ?? "")).join("")
}
