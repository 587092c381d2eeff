/*
 * Holds the type declarations of the composition elements against the tables of sections, tag by
 * tag and in both directions. Before the tests the declarations are parsed once into interfaces
 * and animatable, which the helpers read. For a tag, typeOf finds its interface, propsOf gathers
 * the props of it and rowsOf the rows that Properties has. The test then looks for props without a
 * field, fields without a prop, and props set twice.
 */
import { readFile } from "node:fs/promises"
import { parseSync, types as t } from "@babel/core"
import { beforeAll, expect, test } from "vitest"
import { COMPOSITION_TAGS } from "../../../../shared/source/tags"
import { MORE_SECTION, SECTIONS } from "./sections"

// What a project's types offer is what Properties sets.

/** Not for Properties: what names an element, what the project's own code fills, and how the editor shows things. */
const OF_THE_CODE = ["id", "children", "ref", "selected", "camera", "expanded", "clipHeight", "timeline", "playhead"]

/** Other names of a prop that is there. */
const ALIASES: Record<string, string[]> = {
  color: ["fill"],
  fill: ["color"],
  frameRate: ["fps"],
  mask: ["clipPath"],
}

/** Set where they can be seen: by name in the panel's head, by cutting on the timeline, in panels of their own. */
const ELSEWHERE: Record<string, string[]> = {
  stage: ["background", "hidden"],
  video: ["keep"],
  audio: ["keep"],
  keyframe: ["time", "value", "easing", "hidden"],
  keyframeTrack: ["hidden"],
}

let interfaces: Map<string, t.TSInterfaceDeclaration>
let animatable: string[]

beforeAll(async () => {
  const text = await readFile("resources/jsx-types/index.d.ts", "utf8")
  const file = parseSync(text, { configFile: false, parserOpts: { plugins: [["typescript", { dts: true }]] } })!
  const declared = file.program.body.map((each) => (t.isExportNamedDeclaration(each) ? each.declaration : each))
  // Has to be filled before the union is read below, as propsOf looks names up in it.
  interfaces = new Map(declared.flatMap((each) => (t.isTSInterfaceDeclaration(each) ? [[each.id.name, each]] : [])))
  const union = declared.find((each) => t.isTSTypeAliasDeclaration(each) && each.id.name === "AnimatableProperty")
  const { types } = (union as t.TSTypeAliasDeclaration).typeAnnotation as t.TSUnionType
  // A member of the union is a string literal, taken as it is, or an operator such as keyof on an
  // interface, which stands for all the props of that interface.
  animatable = types.flatMap((each) => {
    if (t.isTSLiteralType(each) && t.isStringLiteral(each.literal)) return [each.literal.value]
    return t.isTSTypeOperator(each) ? propsOf(typeName(each.typeAnnotation)) : []
  })
})

const typeName = (type: t.Node | null | undefined) =>
  t.isTSTypeReference(type) && t.isIdentifier(type.typeName) ? type.typeName.name : ""

/**
 * Goes up through the extends clauses, so inherited props count too, and the set drops those that
 * a child declares again. The name has to be that of an interface at the top level of the file,
 * else this throws.
 */
function propsOf(name: string): string[] {
  const { body, extends: parents } = interfaces.get(name)!
  const own = body.body.flatMap((member) =>
    t.isTSPropertySignature(member) && t.isIdentifier(member.key) ? [member.key.name] : [],
  )
  const inherited = (parents ?? []).flatMap(({ expression }) => propsOf((expression as t.Identifier).name))
  return [...new Set([...own, ...inherited])]
}

function typeOf(tag: string): string {
  const element = interfaces.get("CompositionElements")!.body.body.find((member) => {
    return t.isTSPropertySignature(member) && t.isIdentifier(member.key, { name: tag })
  })
  return typeName((element as t.TSPropertySignature).typeAnnotation!.typeAnnotation as t.Node)
}

const rowsOf = (tag: string) =>
  [...SECTIONS, MORE_SECTION].filter(({ tags }) => tags.has(tag)).flatMap(({ rows }) => rows(tag))

test.each(COMPOSITION_TAGS)(
  "every prop of a %s has its field, and a keyframe toggle where keys can change it",
  (tag) => {
    const rows = rowsOf(tag)
    // A view names the props it stands for in sets, which may be empty. A plain row stands for the
    // one it is named after.
    const set = rows.flatMap((row) => ("view" in row ? row.sets : row.name))
    // Views never count here, so a prop with keys needs a plain row marked as animated.
    const hasKeys = rows.flatMap((row) => ("view" in row || !row.isAnimated ? [] : row.name))
    const isThere = (names: readonly string[], prop: string) =>
      [prop, ...(ALIASES[prop] ?? [])].some((name) => names.includes(name))
    const props = propsOf(typeOf(tag)).filter((prop) => !OF_THE_CODE.includes(prop) && prop !== "name")
    const expected = props.filter((prop) => !ELSEWHERE[tag]?.includes(prop))
    // Lists are compared with an empty one, not counted, so that a failure names the props.
    expect(expected.filter((prop) => !isThere(set, prop))).toEqual([])
    // Taken from props and not from expected: a prop listed in ELSEWHERE may have a field here as
    // well. Aliases don't help in this direction, a row must have a declared name.
    expect(set.filter((name) => !props.includes(name))).toEqual([])
    // Runs over all sections of the tag with More among them, so a prop can't have a second field
    // there.
    expect(set.filter((name, i) => set.indexOf(name) !== i)).toEqual([])
    if (tag !== "scene" && tag !== "marker") {
      expect(expected.filter((prop) => animatable.includes(prop) && !isThere(hasKeys, prop))).toEqual([])
    }
  },
)
