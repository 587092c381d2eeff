import { type FileChange, journaled } from "./journal"
import { removeFile, replaceFile } from "./replace-file"

/** One file of a change that lands whole or not at all. */
export interface FileWrite extends FileChange {
  text: string
}

/**
 * Replaces several texts of a project, or none if one fails. For a file that no longer holds its text before, `changed`
 * gives the error. `expect` hears of every text just before it lands, also of those that are put back (null for a file
 * that goes).
 */
export function replaceFiles(
  project: string,
  writes: readonly FileWrite[],
  changed: (path: string) => Error,
  expect: (path: string, text: string | null) => void = () => {},
): Promise<void> {
  return journaled(project, writes, async () => {
    for (const [at, { path, text, before }] of writes.entries()) {
      expect(path, text)
      try {
        if (!(await replaceFile(path, text, before))) throw changed(path)
      } catch (error) {
        expect(path, before)
        for (const done of writes.slice(0, at).toReversed()) await putBack(done, expect).catch(() => {})
        throw error
      }
    }
  })
}

async function putBack(
  { path, text, before }: FileWrite,
  expect: (path: string, text: string | null) => void,
): Promise<void> {
  expect(path, before)
  if (before === null) removeFile(path, text)
  else await replaceFile(path, before, text)
}
