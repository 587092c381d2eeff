import { join, resolve } from "node:path"
import { Failure } from "../../../shared/failure"
import { jsonText, parseJsonStrict, requireObject } from "../content/json"
import { serial } from "../serial"
import { changeOwnText, ownFile, readOwn } from "./own-files"

// A project's package.json belongs to its people as much as to the app: keys that the app does not know, and their
// order, stay as they are.

export type PackageJson = Record<string, unknown>

type WriteListener = (path: string, text: string) => void

const NAME = "package.json"

const listeners = new Set<WriteListener>()

/** Tells of each text that the app is about to write, so that a watcher knows it as the app's own. */
export function onPackageWrite(listener: WriteListener): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

export async function readPackageJson(folder: string): Promise<PackageJson> {
  return parsed(await readOwn(folder, NAME), folder)
}

/** No change of the app's own is half way meanwhile. */
export function packageTurn<T>(folder: string, work: () => Promise<T>): Promise<T> {
  return serial(`pkg#${resolve(folder)}`, work)
}

/**
 * Reads, changes and writes a project's package.json, one change at a time. `change` edits the object; if it answers
 * false, nothing is written and there is no `text`. It is called again when somebody saves the file meanwhile, such as a
 * package manager. With `mustExist` a missing file fails with that sentence.
 */
export function updatePackageJson(
  folder: string,
  change: (pkg: PackageJson) => unknown,
  { mustExist }: { mustExist?: string } = {},
): Promise<{ pkg: PackageJson; text?: string }> {
  return packageTurn(folder, async () => {
    const path = await ownFile(folder, NAME)
    let written: { pkg: PackageJson; text?: string } = { pkg: {} }
    await changeOwnText(folder, NAME, async (before) => {
      if (mustExist && before === null) throw new Failure("not-found", mustExist)
      const pkg = parsed(before, folder)
      const isSame = (await change(pkg)) === false
      const text = isSame ? undefined : jsonText(pkg)
      written = { pkg, text }
      if (text !== undefined && text !== before) for (const tell of listeners) tell(path, text)
      return text ?? before
    })
    return written
  })
}

function parsed(text: string | null, folder: string): PackageJson {
  const path = join(folder, NAME)
  return requireObject(parseJsonStrict<unknown>(text ?? "", path, {}), path)
}
