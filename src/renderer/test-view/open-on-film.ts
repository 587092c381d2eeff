import { join } from "node:path"
import type { Page } from "puppeteer-core"
import { startTestEditor } from "../editor/window/test-editor"
import { makeSampleFilm } from "./sample-film"

export interface OpenView {
  page: Page
  close(): Promise<void>
}

/** Puts the view's script and styles into a page's folder. */
export type BuildPage = (folder: string) => Promise<void>

/** Opens a page with the whole app and a small film behind it. */
export async function openOnFilm(buildPage: BuildPage, isVisible?: boolean): Promise<OpenView> {
  const editor = await startTestEditor({ buildPage, isVisible })
  const film = join(editor.home, "The long shore")
  await makeSampleFilm(film)
  await editor.projects.open(film)
  return { page: await editor.open(), close: () => editor.close() }
}
