import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, test } from "vitest"
import type { LoopItem } from "../../../shared/source/edits"
import { applyEdits } from "../apply-edits"

async function unroll(loop: string, items: LoopItem[], source = "index.tsx:~0") {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-unroll-"))
  await writeFile(join(dir, "index.tsx"), `<scene id="main">\n  ${loop}\n</scene>\n`)
  const { skipped, ids } = await applyEdits(dir, [{ kind: "unroll", source, items }])
  const text = await readFile(join(dir, "index.tsx"), "utf8")
  await rm(dir, { recursive: true })
  const [, , reason] = /^(\S+) \((.*)\)$/s.exec(skipped[0] ?? "") ?? []
  return {
    reason,
    ids,
    text: text
      .split("\n")
      .slice(1, -2)
      .join("\n")
      .replace(/"[0-9a-z]{6}"/g, '"new"'),
  }
}

test.each([
  ["{xs.map((x) => ys.map((y) => <rect />))}", "the loop does not return one composition element"],
  ["{xs.map((x) => <Card />)}", "the loop does not return one composition element"],
  ["{xs.map((x) => { const y = x; return <rect /> })}", "the loop body does more than return an element"],
  ["{on && xs.map((x) => <rect />)}", "the .map is not a child of an element or fragment"],
  ["{xs.map((x) => <group>Hi</group>)}", "text inside a non-text element"],
  ["{xs.map((x) => <group>{x}</group>)}", "an expression child inside a non-text element"],
  ["{xs.map((x) => <group><Card /></group>)}", "the loop body has non-composition children"],
  ["{xs.map(({ at }) => <group><rect x={at} /></group>)}", "a child of the loop body depends on the loop"],
  ["{xs.map((x) => <text>No. {x}</text>)}", "the text depends on the loop and no text was reported"],
  ["{xs.map((x) => <rect fill={color(x)} />)}", '"fill" depends on the loop and no value was reported for it'],
])("%s stays: %s", async (loop, reason) => {
  expect(await unroll(loop, [{}])).toMatchObject({ reason, text: `  ${loop}` })
})

test("of nested loops the outer one, and none that rendered nothing", async () => {
  const nested = "{xs.map((x) => <group>{ys.map((y) => <rect />)}</group>)}"
  expect((await unroll(nested, [{}], "index.tsx:~1")).reason).toBe("nested loops cannot be unrolled")
  expect((await unroll("{xs.map((x) => <rect />)}", [])).reason).toBe("no iterations reported")
})

test("a list that may be missing is looped over like any other", async () => {
  const { text } = await unroll("{xs?.map((x) => <rect x={x} />)}", [{ props: { x: 1 } }])
  expect(text).toBe(`  <rect id="new" x={1} />`)
})

test("what each iteration rendered is written out, and what no iteration changes is copied", async () => {
  const loop = `<Index each={rows}>
    {(row, x) => (
      // one for each
      <group id="row" key={x} {...row().place} y={x * 10} x={size.x} name="row">
        {/* in */}
        <animation id="in" type="fade" />
      </group>
    )}
  </Index>`
  const items = [{ props: { y: 0, opacity: 0.5, __loop: 1 }, source: "pending:a" }, { props: { y: 10, name: null } }]
  const { text, ids } = await unroll(loop, items, "index.tsx:row")
  expect(text).toBe(`  {/* one for each */}
  <group id="row" y={0} x={size.x} name="row" opacity={0.5}>
    {/* in */}
    <animation id="in" type="fade" />
  </group>
  <group id="new" y={10} x={size.x}>
    <animation id="new" type="fade" />
  </group>`)
  expect(ids).toEqual({ "pending:a": "index.tsx:row" })
})

test("an edit that a loop refuses says whether the loop can be unrolled", async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-unroll-"))
  const loops = ["{xs.map((x) => <rect id={x} />)}", "{xs.map((x) => { const y = x; return <rect y={y} /> })}"]
  await writeFile(join(dir, "index.tsx"), `<scene id="main">${loops.join("")}</scene>`)
  const remove = (source: string) => applyEdits(dir, [{ kind: "remove", source }])
  const results = [await remove("index.tsx:@0"), await remove("index.tsx:@1")]
  await rm(dir, { recursive: true })
  expect(results.map(({ inLoops, hasFixedLoop }) => [inLoops?.length, hasFixedLoop])).toEqual([
    [1, undefined],
    [1, true],
  ])
})
