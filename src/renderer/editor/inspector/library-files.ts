/*
 * Serves the asset list lazily: the first call of the returned accessor starts the request and
 * gets an empty list, and the signal wakes its readers when the answer arrives. Change notices for
 * this project lead to another read only after that first call.
 */
import { type Accessor, createSignal, onCleanup } from "solid-js"
import type { EditorProject } from "../project/editor-project"
import type { LibraryFile } from "../ui/fields/src-field"

/** The files of the project's library, asked for once a field shows them. */
export function createLibraryFiles({ id, main }: Pick<EditorProject, "id" | "main">): Accessor<readonly LibraryFile[]> {
  const [files, setFiles] = createSignal<readonly LibraryFile[]>([])
  let isWanted = false

  async function read(): Promise<void> {
    // A failed request counts as no answer and leaves the list as it was.
    const library = await main.invoke("project:assets", id).catch(() => undefined)
    if (library) setFiles(library.assets.map(({ path, kind }) => ({ path, kind })))
  }

  onCleanup(main.on("project:assets-changed", (project) => isWanted && project === id && void read()))

  return () => {
    if (!isWanted) void read()
    isWanted = true
    return files()
  }
}
