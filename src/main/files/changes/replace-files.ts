import { dirname } from "node:path"
import { makeFolder } from "../paths"
import { removeFile, replaceFile } from "../writing/replace-file"
import { type FileChange, HalfMade, journaled } from "./journal"

/** A change that leaves a file there. */
export interface FileWrite extends FileChange {
  text: string
}

/**
 * Puts several texts of a project in the place of those before them, or none if one fails; a file whose text is null
 * goes. For one that no longer holds its text before, `changed` gives the error. `expect` hears of every text just
 * before it lands, also of those that are put back.
 */
export function replaceFiles(
  project: string,
  changes: readonly FileChange[],
  changed: (path: string) => Error,
  expect: (path: string, text: string | null) => void = () => {},
): Promise<void> {
  return journaled(project, changes, async () => {
    for (const [at, change] of changes.entries()) {
      expect(change.path, change.text)
      try {
        if (!(await put(change))) throw changed(change.path)
      } catch (error) {
        expect(change.path, change.before)
        const left: FileChange[] = []
        for (const { path, before, text } of changes.slice(0, at).toReversed()) {
          expect(path, before)
          const back = { path, before: text, text: before }
          await put(back).catch(() => left.push(back))
        }
        throw left.length > 0 ? new HalfMade(error, left) : error
      }
    }
  })
}

async function put({ path, before, text }: FileChange): Promise<boolean> {
  if (text === null) return before === null || removeFile(path, before)
  if (before === null) await makeFolder(dirname(path))
  return replaceFile(path, text, before)
}
