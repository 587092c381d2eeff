/*
 * Checks how one Space key is shared between playing and the Hand tool. Each test sends made-up
 * events through the installed keymap, then reads how often the play command ran and whether the
 * tool is held. The timer clock and the time stamps on the events move independently, so a test
 * can make the two disagree.
 */
import { beforeEach, expect, test, vi } from "vitest"
import type { EditorProject } from "../../project/editor-project"
import { offerCommands } from "../command"
import { installKeymap } from "./keymap"

const toggle = vi.fn()
offerCommands([{ id: "play.toggle", title: "Play or Pause", run: toggle }])
let isHeld: boolean
let press: (type: "keydown" | "keyup" | "pointerdown", at: number) => void

beforeEach(() => {
  vi.useFakeTimers()
  toggle.mockClear()
  isHeld = false
  const page = new EventTarget()
  // Key helpers ask `instanceof Element`, which throws where no such global exists. The `document`
  // stub answers that no dialog is open.
  vi.stubGlobal("Element", class {})
  vi.stubGlobal("document", { querySelector: () => null })
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page))
  installKeymap({
    tools: {
      spaceHand: () => isHeld,
      setSpaceHand: (is: boolean) => {
        isHeld = is
      },
    },
  } as EditorProject)
  press = (type, at) => {
    const event = Object.assign(new Event(type, { cancelable: true }), { code: "Space", key: " " })
    // `timeStamp` is a read-only getter on events, so an own property has to cover it.
    page.dispatchEvent(Object.defineProperty(event, "timeStamp", { value: at }))
  }
})

test("a short press of Space plays, a long one is the Hand tool until it ends", () => {
  press("keydown", 1000)
  press("keyup", 1199)
  expect([toggle.mock.calls.length, isHeld]).toEqual([1, false])
  press("keydown", 2000)
  vi.advanceTimersByTime(200)
  expect(isHeld).toBe(true)
  press("keyup", 2300)
  expect([toggle.mock.calls.length, isHeld]).toEqual([1, false])
})

test("a short press plays also where a busy page hears of its end too late", () => {
  press("keydown", 1000)
  // The timer runs 900 ms, yet the stamps lie 80 ms apart, and the stamps decide.
  vi.advanceTimersByTime(900)
  press("keyup", 1080)
  expect([toggle.mock.calls.length, isHeld]).toEqual([1, false])
})

test("who presses the pointer right after Space has the Hand tool at once, and nothing plays", () => {
  press("keydown", 1000)
  press("pointerdown", 1050)
  expect(isHeld).toBe(true)
  press("keyup", 1150)
  expect([toggle.mock.calls.length, isHeld]).toEqual([0, false])
})
