/*
 * Runs pictureAt against a faked reader and image, asking for one moment at heights 40, 80 and 40
 * again.
 */
import { expect, test, vi } from "vitest"
import type { EditorProject } from "../editor-project"
import { pictureAt } from "./clip-files"
import type { Sight } from "./reading-order"

test("a film's pictures stay in sight while their track grows, and none is read anew when it shrinks", async () => {
  const read: unknown[] = []
  // The height asked for is given back as the address, and the fake image reads its naturalHeight
  // from that, so each picture shows which request made it.
  const invoke = async (_channel: string, ...[, , , height]: unknown[]) => {
    read.push(height)
    return String(height)
  }
  vi.stubGlobal(
    "Image",
    class {
      src = ""
      get naturalHeight() {
        return Number(this.src)
      }
      async decode() {}
    },
  )
  const sight: Sight = { by: {}, where: () => "seen" }
  const project = { id: "p", main: { invoke }, owner: null } as unknown as EditorProject
  const shown = (height: number) => pictureAt(project, { src: "a.mp4", url: "a" }, 1.1, height, sight)?.naturalHeight
  expect(shown(40)).toBeUndefined()
  await vi.waitFor(() => expect(shown(40)).toBe(40))
  expect(shown(80)).toBe(40)
  await vi.waitFor(() => expect(shown(80)).toBe(80))
  // 80 is at least 40, so the kept picture does.
  expect(shown(40)).toBe(80)
  expect(read).toEqual([40, 80])
  vi.unstubAllGlobals()
})
