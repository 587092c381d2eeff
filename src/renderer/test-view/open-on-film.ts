import { join } from "node:path"
import { startTestEditor } from "../editor/window/test-editor"
import type { BuildPage, OpenView } from "./open-view"
import { makeSampleFilm } from "./sample-film"

/** Opens a page with the whole app and a small film behind it. */
export async function openOnFilm(buildPage: BuildPage, isVisible?: boolean): Promise<OpenView> {
  const editor = await startTestEditor({ buildPage, isVisible })
  const film = join(editor.home, "The long shore")
  await makeSampleFilm(film)
  await editor.projects.open(film)
  return { page: await editor.open(), close: () => editor.close() }
}
