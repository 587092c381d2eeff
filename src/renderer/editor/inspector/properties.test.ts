/*
 * Runs the edits that Properties plans against real source text and a small scene tree. The first
 * test goes through the props of each tag: setEdits plans, applyEdits writes to a temporary file,
 * and the file's text is compared. The others look at the planned edits alone, for a first colour
 * keyframe and for the times of a clipping rectangle.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test } from "vitest"
import { applyEdits } from "../../../main/edit/apply-edits"
import { node } from "../../../runtime/scene/test-tree"
import type { SetEdit } from "../../../shared/source/edits"
import { COMPOSITION_TAGS } from "../../../shared/source/tags"
import { planPenKey } from "../lanes/keyframes/key-edits"
import { scene, testDisplay, testProject } from "../project/test-project"
import { MORE_SECTION, SECTIONS } from "./element/sections"
import { createProperties, setEdits } from "./properties"
import { EFFECT_AMOUNT, FILL } from "./props/element-props"
import { type Prop, stepOf } from "./props/prop"

let dir: string
beforeAll(async () => {
  testDisplay()
  dir = await mkdtemp(join(tmpdir(), "pelmor-properties-"))
})
afterAll(() => rm(dir, { recursive: true }))

/** Something that the prop doesn't have anyway. */
function valueFor({ control, options, usual, max = 100 }: Prop): unknown {
  if (control === "choice") return options!.at(-1)!.value
  // A flag that is usually off, or says nothing, is tried as true.
  if (control === "flag") return !usual
  if (control === "data") return [[0, 1]]
  if (control === "color") return "#123456"
  // A quarter of the maximum stays in range: 0.25 for a share that ends at 1, and 25 where no
  // maximum is given.
  return ["text", "lines", "src"].includes(control) ? "a word" : 0.25 * max
}

/**
 * Pairs each tag with its props for test.each. Rows without a control aren't props and drop out,
 * as do tags left with none.
 */
const fields = COMPOSITION_TAGS.flatMap((tag) => {
  const sections = [...SECTIONS, MORE_SECTION].filter(({ tags }) => tags.has(tag))
  const props = sections.flatMap(({ rows }) => rows(tag)).filter((row) => "control" in row)
  return props.length > 0 ? [[tag, props] as const] : []
})

test.each(fields)(
  "each prop of a %s is written, animated and taken back, and leaves the source as it was",
  async (tag, props) => {
    const file = join(dir, "index.tsx")
    const before = `export default () => <stage id="s"><scene id="main"><${tag} id="a" /></scene></stage>\n`
    await writeFile(file, before)
    // The tree isn't built from the file. Only this source ties the node to the element with id
    // "a" in it.
    const element = node(tag, { __source: "index.tsx:a" })
    const { project } = testProject(() => scene({}, element))
    await project.build.remount()
    const apply = async (edits: Parameters<typeof applyEdits>[1]) => {
      const { skipped } = await applyEdits(dir, edits)
      // Skipped edits are put before the file's text, so a comparison with the whole text fails if
      // one was skipped.
      return [...skipped, await readFile(file, "utf8")].join("\n")
    }
    for (const prop of props) {
      const value = valueFor(prop)
      const written = await apply(setEdits(project, element, prop, value) as never)
      // The character after the name allows both name=value and a bare flag, and keeps scale from
      // matching scaleX.
      expect(written).toMatch(new RegExp(`<${tag} id="a" ${prop.name}[= ]`))
      // The file was edited but the node wasn't, so it gets the value by hand. Taking the prop
      // back is then planned from a node that has it.
      element.props[prop.name] = value
      expect(await apply(setEdits(project, element, prop, undefined) as never)).toBe(before)
      delete element.props[prop.name]
      // The file needs no reset here, as the check above found it equal to its first text.
      if (!prop.isAnimated) continue
      expect(await apply(planPenKey({ owner: "index.tsx:a" }, prop.name, { time: 1, value }))).toContain("<keyframe ")
      // The keyframe is still in the file and would get in the way of the next prop.
      await writeFile(file, before)
    }
    project.dispose()
  },
)

test("a colour that isn't there is animated from nothing, and goes on being a colour", async () => {
  const rect = node("rect", { __source: "index.tsx:a" })
  const { project, asked } = testProject(() => scene({}, rect))
  await project.build.remount()
  // Neither the rectangle nor the prop offers a colour, so toggleKey falls back to "transparent"
  // and not to the 0 that numbers get.
  createProperties(project).toggleKey(rect, FILL)
  expect(asked["project:apply-edits"]!.mock.lastCall![1]).toMatchObject([
    { tag: "keyframeTrack", props: { property: "fill" } },
    { tag: "keyframe", props: { value: "transparent" } },
  ])
  const step = (type: string) => stepOf(EFFECT_AMOUNT, node("effect", { type }), project.picture)
  expect([step("blur"), step("contrast")]).toEqual([1, 0.05])
  project.dispose()
})

test.each([
  ["in a group that is seen from its first element on", "group", { start: 5, end: 7 }, { start: 1, end: 3 }],
  ["that would be that first element itself", "group", { start: 2, end: 7 }, { start: undefined, end: 3 }],
  ["in another rectangle", "rect", { start: 5, end: 7 }, {}],
  ["that does already no longer", "group", { clipPath: true, start: 1, end: 3 }, { start: 5, end: 7 }],
])("a rectangle %s clips its parent, for as long as it was there", async (_name, tag, times, changed) => {
  const shape = node("rect", { __source: "index.tsx:shape", ...times })
  // The other rectangle starts at 4, and that is the shift between both ways of counting: 5 to 7
  // becomes 1 to 3 when the shape starts to clip, and 1 to 3 becomes 5 to 7 when it stops. The
  // group's own start of 9 plays no part.
  const { project } = testProject(() => scene({}, node(tag, { start: 9 }, node("rect", { start: 4, end: 9 }), shape)))
  await project.build.remount()
  const clips = MORE_SECTION.rows("rect").find((row) => "name" in row && row.name === "clipPath") as Prop
  // Flips the flag: on in the first three cases, off in the last, where the shape clips already.
  const [edit] = setEdits(project, shape, clips, !shape.props.clipPath)
  expect(edit).toMatchObject({ kind: "set", source: "index.tsx:shape" })
  expect((edit as SetEdit).props).toEqual({ clipPath: !shape.props.clipPath, ...changed })
  project.dispose()
})
