import { dirname } from "node:path"
import { Failure } from "../../../shared/failure"
import { readForWriting } from "../content/read-saved"
import { makeFolder } from "../paths"
import { replaceFile } from "./replace-file"

const ATTEMPTS = 10

/** Gets null for no file. Nothing is written where it gives back what it got. */
export type Change = (text: string | null) => Promise<string | null>

/** Changes a text that others write, too. `change` is called again when somebody saves the file meanwhile. */
export async function changeText(path: string, change: Change, read = readForWriting): Promise<void> {
  for (let attempt = 1; attempt <= ATTEMPTS; attempt++) {
    const before = await read(path)
    const text = await change(before)
    if (text === null || text === before) return
    if (before === null) await makeFolder(dirname(path))
    if (await replaceFile(path, text, before)) return
  }
  throw new Failure("conflict", `${path} changes all the time. Nothing was written; try again.`)
}
