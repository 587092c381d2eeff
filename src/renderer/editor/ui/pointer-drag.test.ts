import { expect, test, vi } from "vitest"
import { catchUp, track } from "./pointer-drag"

test("what the pointer did is played again for what begins late, and not for the next press, which is held already", () => {
  const page = new EventTarget()
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page))
  vi.stubGlobal("dispatchEvent", page.dispatchEvent.bind(page))
  vi.stubGlobal("PointerEvent", Event)
  const heard: string[] = []
  const follow = (name: string) => {
    const hear = ({ type }: Event) => void heard.push(`${name} ${type}`)
    track(hear, hear)
  }
  follow("next")
  catchUp(() => follow("late"), [new PointerEvent("pointermove"), new PointerEvent("pointerup")])
  dispatchEvent(new PointerEvent("pointerup"))
  expect(heard).toEqual(["late pointermove", "late pointerup", "next pointerup"])
})
