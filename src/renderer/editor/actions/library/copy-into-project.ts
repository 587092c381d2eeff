import { srcFileName } from "../../../../shared/media/src-name"
import type { EditorProject } from "../../project/editor-project"
import { attempt, notify } from "../../ui/toast"

/** Makes a project independent of a file that it shares: what played the file plays the copy. */
export async function copyIntoProject({ id, main, libraries }: EditorProject, address: string): Promise<void> {
  await attempt(async () => {
    const { path, uses } = await main.invoke("project:asset-library-copy", id, address)
    await libraries.own.load()
    const copied = `Copied ${srcFileName(address)} into the project`
    const pointed = uses === 1 ? "its use" : `its ${uses} uses`
    notify(uses === 0 ? `${copied} as ${path}.` : `${copied} and pointed ${pointed} at the copy.`)
  })
}
