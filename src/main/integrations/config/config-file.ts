import { readFile, realpath } from "node:fs/promises"
import { invalidInput } from "../../../shared/failure"
import { ifMissing, ifUnreadable } from "../../files/if-missing"
import { changeText } from "../../files/writing/change-text"
import type { ConfigFormat } from "./format"
import { json } from "./json"
import { toml } from "./toml"

export const formatOf = (file: string): "json" | "toml" => (file.endsWith(".toml") ? "toml" : "json")

export const formats = { json, toml }

/** The entry in the file, or none: also where there is no such file, or one that can't be read. */
export async function readEntry(file: string, path: readonly string[]): Promise<unknown> {
  const text = await readFile(file, "utf8").catch(ifUnreadable(""))
  return formats[formatOf(file)].read(text, path)
}

/** Changes the file's text; what can't be read as a configuration is left as it is. */
export async function editConfig(
  file: string,
  edit: (format: ConfigFormat, text: string) => Promise<string>,
): Promise<void> {
  // A configuration that is kept among someone's dotfiles stays a link to there.
  const path = await realpath(file).catch(ifMissing(file))
  await changeText(path, async (text) => {
    const edited = await edit(formats[formatOf(file)], text ?? "").catch((error: Error) => {
      throw invalidInput(`${file} ${error.message}; fix or remove it, then connect again`)
    })
    return edited === "" && text === null ? null : edited
  })
}
