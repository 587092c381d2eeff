import { beforeAll, expect, test, vi } from "vitest"

const page = new EventTarget()
const heard = vi.fn()

beforeAll(async () => {
  // Has to precede the import, since the module adds its listeners to the global while it loads.
  vi.stubGlobal("addEventListener", page.addEventListener.bind(page))
  await import("./pointer-drag")
  // Listeners on one target run in the order they were added, so the module gets each double click
  // first and can withhold it.
  page.addEventListener("dblclick", heard)
})

test.each([
  ["two clicks", ["pointerdown 0", "pointerdown 0", "dblclick 0"], 1],
  ["two clicks while Shift goes down", ["pointerdown 0", "keydown Shift", "pointerdown 0", "dblclick 0"], 1],
  ["a click and a quick drag", ["pointerdown 0", "pointerdown 0", "dblclick 9"], 0],
  ["two clicks with a key between them", ["pointerdown 0", "keydown Delete", "pointerdown 0", "dblclick 0"], 0],
  ["two clicks after a key", ["keydown Delete", "pointerdown 0", "pointerdown 0", "dblclick 0"], 1],
])("%s", (_name, events, times) => {
  heard.mockClear()
  for (const written of events) {
    const [type, value] = written.split(" ")
    // The one value serves as key and as position: "dblclick 9" lies 9 pixels from a press at 0.
    page.dispatchEvent(Object.assign(new Event(type!), { key: value, clientX: Number(value), clientY: 0 }))
  }
  expect(heard).toHaveBeenCalledTimes(times)
})
