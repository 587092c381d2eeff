import { expect, test } from "vitest"
import { keepOrder, type Painted } from "./keep-order"

/** "a2 3-5" is an element on the second lane; one with "!" can't move, and one with "*" has these times now. */
function film(text: string): (Painted & { id: string })[] {
  return text.split(", ").map((each) => {
    const [, id, lane, start, end, marks] = /^(\w)(\d) (\d+)-(\d+)(.*)$/.exec(each)!
    const clip = { lane: Number(lane), start: Number(start), end: Number(end), isRetimed: marks!.includes("*") }
    return { id: id!, canMove: !marks!.includes("!"), clips: [clip] }
  })
}

/** The film's order from the bottom of the picture up, and how many have passed others for it. */
function kept(clips: string): string {
  const elements = film(clips)
  const passing = keepOrder(elements)
  const order = passing.reduce((all, { element, before, after }) => {
    const others = all.filter((each) => each !== element)
    return others.toSpliced(before ? others.indexOf(before) : others.indexOf(after!) + 1, 0, element)
  }, elements)
  return `${order.map(({ id }) => id).join("")} ${passing.length}`
}

test.each([
  ["what meets nothing below it stays", "c2 6-8*, a1 0-4, b1 4-6", "cab 0"],
  ["a cutaway goes over what it meets", "c2 3-5*, a1 0-4, b1 4-6", "abc 1"],
  ["one clip goes below two titles, and not these over it", "s2 0-2, t3 0-2, a1 4-6, b1 1-3*", "bsta 1"],
  ["what can't move is passed by others", "t2 0-2!, a1 4-6, b1 1-3*", "bta 1"],
  ["and stays where only it could move", "t2 0-2!, b1 1-3*!", "tb 0"],
  ["what lay over the moved clip still does", "c2 3-5*, t3 4-5, a1 0-4, b1 4-6", "abct 2"],
  ["a clip takes over from the one before it", "b1 3-6*, a1 0-4", "ab 1"],
  ["what was moved is seen where two can't share their lane", "b1 1-2*, a1 0-4", "ab 1"],
  ["but not at the cost of what lies higher", "u3 3-5, v4 4-6!, a1 6-9!, b1 0-9*", "buva 1"],
  ["what contradicted its lanes before is left alone", "c2 0-2, a1 0-2, b1 3-5*", "cab 0"],
])("%s", (_name, clips, order) => {
  expect(kept(clips)).toBe(order)
})
