/*
 * Runs the presets against a fake main process whose list lives in `own`, so that deleting there
 * shows in the next read.
 */
import { expect, test, vi } from "vitest"
import { BUILTIN_PRESETS, type ExportPreset } from "../../../../shared/export/presets"
import { settled, testProject } from "../../project/test-project"
import { exportPresets } from "./presets"

test("a preset of one's own is the chosen one, though it has the settings of one of ours, until it is removed", async () => {
  const { project, asked } = testProject(() => ({}) as never)
  const [ours] = BUILTIN_PRESETS
  let own: ExportPreset[] = [{ ...ours!, id: "own", name: "House style" }]
  Object.assign(asked, {
    "export:capabilities": vi.fn(async () => ({ prores: true, mp3: true })),
    "export:presets": vi.fn(async () => own),
    "export:preset-delete": vi.fn(async () => {
      own = []
    }),
  })
  // The answers must be in place by now, since making the presets asks for them at once.
  const presets = exportPresets(project.main)
  // Until the first read ends there is no own preset to match.
  await settled()
  const chosen = presets.matching(ours!.settings)!
  expect([chosen.name, presets.isOwn(chosen)]).toEqual(["House style", true])
  await presets.remove(chosen)
  expect(presets.matching(ours!.settings)).toBe(ours)
})
