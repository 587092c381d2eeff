/*
 * Narrows and widens a pretend window across two openings of a project, and checks which side bars
 * give way and which return.
 */
import { createRoot, createSignal } from "solid-js"
import { expect, test, vi } from "vitest"

const [width, resize] = createSignal(1440)
vi.mock("../../ui/window-size", () => ({ windowWidth: width, windowHeight: () => 900 }))

test("a side bar that gave way comes back with room, also when another project was opened meanwhile", async () => {
  // Imported only here, so the signal behind the mocked window size exists by the time the module
  // reads it.
  const { keepPanelsInWindow } = await import("./keep-panels-in-window")
  const { chatOpen, rightOpen, setRightOpen, sidebarOpen } = await import("../../layout/shell")
  const openProject = () =>
    createRoot((leave) => {
      keepPanelsInWindow()
      return leave
    })
  const open = () => [sidebarOpen(), rightOpen(), chatOpen()]

  const leave = openProject()
  resize(850)
  expect(open()).toEqual([false, true, false])
  leave()
  // The first project is gone, so what gave way must be remembered outside it.
  openProject()
  // What the person closed stays so.
  setRightOpen(false)
  resize(1440)
  expect(open()).toEqual([true, false, true])
})
