/*
 * Checks that updating a compiled module gives what compiling the new text from nothing gives,
 * where number props differ, with or without a few other siblings. Each updated module is the
 * input of the next step, so a place left wrong by one step shows in the following one. Other
 * changes must give undefined.
 */
import { expect, test } from "vitest"
import { SourceTree } from "../../edit/source/tree"
import { changeNumbers, changeNumbersAround } from "./change-numbers"
import { changeSiblings } from "./change-siblings"
import { transform } from "./transform"

const REEL = `import { useTicker } from "@pelmor/jsx"
export const Reel = () => {
  const { time } = useTicker()
  return (
    <>
      <video id="a" src="9.mp4" start={4.8} end={9.6} volume={-6} />
      <group id="b" start={9.6}>5 {7}<rect id="c" x={12} name="it's \\ 3" /></group>
      <text id="d" start={9.6} end={14.4} opacity={time() - 9.6}>Title 2</text>
      <Card at={3} />
      <audio id="e" src="f.wav" start={100} />
    </>
  )
}
`

const compiled = (text: string) => transform(new SourceTree(text, "reel.tsx"), "reel.tsx", "reel.tsx")

test("of a source in which clips only have other times, only their numbers are read, again and again", () => {
  // By -4.8, `start={4.8}` becomes `start={0}`; by 1000 it becomes `start={1004.8}`. Numbers get
  // shorter, then longer, so what stands behind them moves both ways.
  const later = (text: string, by: number) =>
    text.replace(/(start|end|x|volume)=\{(-?[\d.]+)\}/g, (_, name, value) => `${name}={${+value + by}}`)
  let module = compiled(REEL)
  for (const text of [later(REEL, -4.8), later(REEL, 1000)]) {
    module = changeNumbers(module, text)!
    const { map: _, ...expected } = compiled(text)
    expect(module).toMatchObject(expected)
  }
  // What is changed otherwise next is still found in its place.
  const text = module.source.replace("9.mp4", "another.mp4")
  module = changeNumbers(changeSiblings(module, text, "reel.tsx")!, text.replace("end={1014.4}", "end={1015}"))!
  expect(module.values).toEqual(compiled(module.source).values)
})

test.each([
  ["a number in code", "time() - 9.6", "time() - 4.8"],
  ["what a component is given", "at={3}", "at={4}"],
  ["a number written in another way", "start={4.8}", "start={0x10}"],
  ["a number that became code", "start={4.8}", "start={4.8 + time()}"],
  ["a text", "Title 2", "Title 3"],
  ["an element more", "<Card", `<rect id="f" /><Card`],
])("%s has the whole source read", (_what, from, to) => {
  // Of `0x10` the number pattern takes only `0`; the `x10` left over is not what the source has
  // there, so nothing comes back.
  expect(changeNumbers(compiled(REEL), REEL.replace(from, to))).toBeUndefined()
})

/**
 * A suffix gives a copy ids of its own, since an id that comes in while another element has it
 * makes changeSiblings give up.
 */
const clip = (i: number, id = "") =>
  `\n    <video id="c${i}${id}" src="a.mp4" start={${i}} end={${i + 1}}><blur id="b${i}${id}" radius={2} /></video>`
const LONG = `export default () => (
  <scene id="main">${Array.from({ length: 40 }, (_, i) => clip(i)).join("")}
    <rect id="last" x={Math.random()} start={40} />
  </scene>
)
`

test.each([
  ["is taken out", clip(7), ""],
  ["is taken out with the next", clip(7) + clip(8), ""],
  ["comes in", clip(7), `\n    <audio id="new" src="b.wav" start={6} />${clip(7)}`],
  ["comes in again as it was", clip(7), clip(7) + clip(7, "-2")],
  ["is another one", clip(7), `<rect id="r" x={1} />`],
  ["loses what is in it", `<blur id="b7" radius={2} />`, ""],
])("of a ripple for which a clip %s, that clip and the numbers are read", (_what, from, to) => {
  let module = compiled(LONG)
  // Times from 7 on grow by 104.5: `end={7}` of the clip before becomes `end={111.5}`, while the
  // new audio keeps `start={6}`. So numbers change on both sides of the exchanged siblings.
  const rippled = LONG.replace(from, to).replace(
    /(start|end)=\{(\d+)\}/g,
    (_, name, at) => `${name}={${+at < 7 ? at : +at + 104.5}}`,
  )
  for (const next of [rippled, LONG]) {
    module = changeNumbersAround(module, next, "reel.tsx")!
    const { map: _, ...expected } = compiled(next)
    expect(module).toMatchObject(expected)
  }
})
