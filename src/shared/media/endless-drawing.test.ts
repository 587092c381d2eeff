/*
 * Feeds small SVG texts to the check and expects a verdict on how much they would draw, not on how
 * long they are.
 */
import { expect, test } from "vitest"
import { isEndlessDrawing } from "./endless-drawing"

const drawing = (inside: string) => `<svg xmlns="http://www.w3.org/2000/svg" width="10" height="10">${inside}</svg>`
/**
 * Each group shows the one before it ten times. With one shape in a0, a1 draws 20 elements, a2 210
 * and a6 2,111,110, which is past the limit of 300,000.
 */
const levels = (use: (id: string) => string) =>
  Array.from({ length: 8 }, (_, i) => `<g id="a${i + 1}">${use(`a${i}`).repeat(10)}</g>`).join("")

test.each([
  ["a part shown in many places, eight times over", levels((id) => `<use href="#${id}"/>`)],
  ["the same with other letters", levels((id) => `<s:use x:href="&#35;${id}"/>`)],
  ["masks in masks", levels((id) => `<rect mask="url(#${id})"/>`)],
  ["more levels than anybody reads", "<g>".repeat(5000)],
])("%s is endless", (_what, inside) => {
  expect(isEndlessDrawing(drawing(`<g id="a0"><rect/></g>${inside}`))).toBe(true)
})

test.each([
  ["a map of many paths", `<path d="M0 0h1"/>`.repeat(50_000)],
  ["an icon that is shown often", `<g id="dot"><rect/></g>${`<use href="#dot"/>`.repeat(2000)}`],
  ["parts that show each other", `<g id="a"><use href="#b"/></g><g id="b"><use href="#a"/></g>`],
  ["an endless one in a comment", `<!--${levels((id) => `<use href="#${id}"/>`)}-->`],
])("%s is not", (_what, inside) => {
  // The icon comes to about 4,000 elements, and a part met again while it is being counted adds
  // nothing.
  expect(isEndlessDrawing(drawing(inside))).toBe(false)
})

test("what a drawing program declares for its own addresses does no harm, hidden markup does", () => {
  const declared = (value: string) => `<!DOCTYPE svg [<!ENTITY ns "${value}">]>${drawing("<rect/>")}`
  expect(isEndlessDrawing(declared("http://ns.example/1.0/"))).toBe(false)
  // An entity whose value holds markup is enough, before anything is counted.
  expect(isEndlessDrawing(declared("<use href='#a'/>"))).toBe(true)
})
