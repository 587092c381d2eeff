/*
 * Checks that moving a file into a bin deselects it when it leaves the view, but not while it can
 * still be seen.
 */
import { createRoot } from "solid-js"
import { expect, test, vi } from "vitest"
import { setProjectView } from "../../layout/shell"
import { scene, settled, testProject } from "../../project/test-project"
import { createLibraryPanel } from "./library"

test.each([
  ["thumbnails", []],
  ["list", ["wave.mp4"]],
] as const)("files that a bin takes out of view are no longer selected: %s", async (shown, selected) => {
  const { project, asked } = testProject(() => scene({}))
  const assets = ["boat.mp4", "wave.mp4"].map((path) => ({ id: path, path, source: path, kind: "video" }))
  const bins = [{ id: "day", name: "Day 1" }]
  asked["project:assets"]!.mockResolvedValue({ folders: [], bins, assets })
  // Never answers, so the selection has to be right before the move is confirmed.
  asked["project:bins"] = vi.fn(() => new Promise(() => {}))
  await project.load()
  await settled()
  setProjectView(shown)
  // An open bin shows its files in the list, so wave.mp4 stays selected there; cards ignore open
  // bins.
  project.libraries.own.toggleOpen("day")
  const panel = createRoot(() => createLibraryPanel(project, project.libraries.own))
  project.libraries.own.pick(["wave.mp4"])
  panel.moveInto("day", ["wave.mp4"])
  expect(project.libraries.own.sel()).toEqual(selected)
})
