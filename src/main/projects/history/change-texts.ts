import { join } from "node:path"
import { Failure } from "../../../shared/failure"
import { replaceFiles } from "../../files/changes/replace-files"
import type { ProjectState } from "../project-state"
import { readTracked } from "../source/tracked-files"

/**
 * Changes texts all over a project, whichever `change` gives another text for, as one undo step: all of them or none. It
 * runs in the project's history turn.
 */
export function changeTexts(
  state: ProjectState,
  label: string,
  change: (path: string, text: string) => string,
): Promise<void> {
  return state.sourceTurn(async () => {
    const { files } = await readTracked(state.dir)
    const writes = Array.from(files, ([path, before]) => ({
      path: join(state.dir, path),
      before,
      text: change(path, before),
    })).filter(({ before, text }) => text !== before)
    if (writes.length === 0) return

    const changed = (path: string) =>
      new Failure("conflict", `${path} changed on disk meanwhile, so nothing was changed. Try again.`)
    await replaceFiles(state.dir, writes, changed, state.expectWrite)
    for (const { path, text } of writes) state.markSelf(path, text)
    const changes = writes.map(({ path: file, before, text: after }) => ({ file, before, after }))
    state.history.push({ changes, label, at: Date.now() })
  })
}
