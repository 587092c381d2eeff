/*
 * Checks lacksEdits from both sides: a text made from the state before an edit lacks it, and one
 * that builds upon the edit does not. The arguments are the text before, the edited text and the
 * one written afterwards. Short texts are compared as patches of words, while the long script is
 * judged by how many new words it kept.
 */
import { expect, test } from "vitest"
import { lacksEdits } from "./lost-edits"

const lines = (...changed: [line: number, text: string][]) => {
  const text = Array.from({ length: 30 }, (_, i) => `<rect id="r${i}" x={${i}} />`)
  for (const [line, to] of changed) text[line] = to
  return text.join("\n")
}
const wide = `<rect id="r5" x={5} width={9} />`
const edited = lines([5, wide], [20, ""])

test.each([
  ["wrote an older text", lines([10, "theirs"]), true],
  ["wrote an older text, and the line beside it anew", lines([4, "theirs"], [20, ""]), true],
  ["wrote an older text, and the same line anew", lines([5, `<rect id="r5" x={7} />`], [20, ""]), true],
  ["put back what was taken out", lines([5, wide]), true],
  ["built upon it", lines([5, wide], [10, "theirs"], [20, ""]), false],
  ["changed the same line again", lines([5, wide.replace("{5}", "{7}")], [20, ""]), false],
])("who %s", (_who, now, isLost) => {
  expect(lacksEdits(lines(), edited, now)).toBe(isLost)
})

test("a whole script that was pasted is missed, too", () => {
  // 900 sentences of 9 words make 8100 added words, more than the 5000 edits a diff may take, so
  // hasMost decides.
  const script = Array.from({ length: 900 }, (_, i) => `Sentence ${i} of a script that somebody has pasted.`).join("\n")
  const pasted = `# Script\n${script}`
  expect(lacksEdits("# Script\n", pasted, "# Script\nNew first line.\n")).toBe(true)
  expect(lacksEdits("# Script\n", pasted, pasted.replace("Sentence 7 of", "The seventh of"))).toBe(false)
  expect(lacksEdits("# Script\n", pasted, `${pasted}\nNew last line.`)).toBe(false)
})

const title = `<text id="t" x={3}>Friday</text>`
const added = lines([5, `${wide}\n${title}`])

test.each([
  ["changed a title that was added", added.replace("Friday", "FRIDAY!"), false],
  ["changed a prop that was added", added.replace("width={9}", "width={20}"), false],
  ["had a title of its own where one was added", lines([5, `${wide}\n<text id="u" x={3}>Monday</text>`]), true],
])("who %s", (_who, now, isLost) => {
  expect(lacksEdits(lines(), added, now)).toBe(isLost)
})

test("a text that is as it was before in an element that is not", () => {
  // The added data-x breaks the context around the title, so only the patch without context can
  // tell that Old is back.
  const film = (scene: string, title: string) => `<scene ${scene}><text id="t">${title}</text></scene>`
  expect(lacksEdits(film('id="a"', "Old"), film('id="a"', "New"), film('data-x id="a"', "Old"))).toBe(true)
  expect(lacksEdits(film('id="a"', "Old"), film('id="a"', "New"), film('data-x id="a"', "Newer"))).toBe(false)
})
