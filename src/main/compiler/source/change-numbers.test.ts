import { expect, test } from "vitest"
import { SourceTree } from "../../edit/source/tree"
import { changeInerts } from "./change-inerts"
import { changeNumbers } from "./change-numbers"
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
  module = changeNumbers(changeInerts(module, text, "reel.tsx")!, text.replace("end={1014.4}", "end={1015}"))!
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
  expect(changeNumbers(compiled(REEL), REEL.replace(from, to))).toBeUndefined()
})
