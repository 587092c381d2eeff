import { mkdir, readdir, readFile, rename } from "node:fs/promises"
import { join } from "node:path"
import { expect, test, vi } from "vitest"
import { guardHome } from "../../files/paths"
import { testFolder } from "../../media/test-media"
import { Sources } from "../sources"
import { mediaHandlers } from "./media"

const files = testFolder()

test("windows ask about media by the src that a composition names", async () => {
  const sources = new Sources({ rootDir: "/", get: () => ({ dir: files.path }), workspaceOf: () => undefined })
  const assetsChanged = vi.fn()
  const handlers: Record<string, (...values: never[]) => unknown> = mediaHandlers(sources, assetsChanged)
  // Puts the project "film" in front of the values, since each handler asked here takes the
  // project first.
  const ask = async (channel: string, ...values: unknown[]) => handlers[channel]!(...(["film", ...values] as never[]))

  const sound = await files.make("take.webm", "-f", "lavfi", "-i", "sine=d=1", "-c:a", "libopus")
  expect(await ask("project:add-recording", await readFile(sound))).toMatchObject({ lib: "voiceover/Voice-over 1.wav" })
  expect(assetsChanged).toHaveBeenCalledWith("film")
  const take = "voiceover/Voice-over 1.wav"
  expect(await ask("media:probe", take)).toMatchObject({ type: "audio", tracks: [{ codec: "pcm_s16le" }] })
  expect(await ask("media:resolve", take)).toMatchObject({ info: { type: "audio", hasAudio: true } })
  expect(await ask("media:stamps", [take])).toEqual({ [take]: expect.any(String) })
  expect(await ask("media:peaks", take)).toBeInstanceOf(Uint8Array)
  await files.numbered("film.mp4", "25", 0.2)
  expect(await ask("media:thumb", "film.mp4", 0)).toMatch(/^data:image\/png/)
  await expect(ask("media:sync", take, "film.mp4")).rejects.toThrow("film.mp4 has no audio track")
  const remote = "https://example.com/a.mp4"
  // For a web address both handlers answer null instead of making peaks or a picture.
  expect([await ask("media:peaks", remote), await ask("media:thumb", remote, 0)]).toEqual([null, null])
})

test("a take is kept when its project's folder is renamed while it is saved", async () => {
  const sound = await files.make("spoken.webm", "-f", "lavfi", "-i", "sine=d=1", "-c:a", "libopus")
  const places = ["before", "after"].map((name) => join(files.path, name))
  await mkdir(places[0]!)
  guardHome(places[0]!)
  const get = vi.fn(() => ({ dir: places[0]! }))
  const sources = new Sources({ rootDir: "/", get, workspaceOf: () => undefined })
  // Not awaited on purpose: the handler looks up the old folder as soon as it is called, and the
  // rename then happens while the save is under way.
  const saved = mediaHandlers(sources, () => {})["project:add-recording"]("film", await readFile(sound))
  await rename(places[0]!, places[1]!)
  get.mockReturnValue({ dir: places[1]! })
  await saved
  expect(await readdir(join(places[1]!, "assets/voiceover"))).toEqual(["Voice-over 1.wav"])
  // Saving must not make the old folder again, which would leave a second, nearly empty project
  // behind.
  expect(await readdir(files.path)).not.toContain("before")
})
