import { kindOf } from "../../../../shared/media/assets"
import { importFiles } from "../../actions/library/import-files"
import { showPanel } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"

const FOOTAGE = new Set(["video", "audio", "image"])
const CODE = /\.[cm]?[jt]sx?$/

/** A folder of footage that was opened as a project has it in its library, where it lies. One with code sorts its files itself. */
export async function linkOwnFootage(project: EditorProject): Promise<void> {
  const { id, main, info, libraries } = project
  const [{ files }] = await Promise.all([main.invoke("project:files", id), libraries.own.load()])
  const isWritten = files.some((file) => CODE.test(file) && file !== "index.tsx")
  if (isWritten || libraries.own.assets().length > 0) return
  const names = new Set(files.filter((file) => FOOTAGE.has(kindOf(file))).map((file) => file.split("/")[0]!))
  if (names.size === 0) return
  showPanel("left", "assets")
  await importFiles(
    project,
    [...names].map((name) => `${info()!.dir}/${name}`),
  )
}
