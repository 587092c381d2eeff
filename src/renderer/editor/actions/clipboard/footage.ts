// What a copy plays goes along with it: in another project its name means another file, or none.

import { isWebAddress, parseAddress } from "../../../../shared/media/src-name"
import type { Edit } from "../../../../shared/source/edits"
import { type ClipboardItem, clipboard } from "../../elements/clipboard"
import type { EditorProject } from "../../project/editor-project"
import type { Libraries } from "../../project/library/libraries"
import { inTurn } from "../in-turn"
import { importFiles } from "../library/import-files"

/** The files that a text names, as `src="…"` or `src={"…"}`. */
const NAMED = / src=(?:"([^"]*)"|\{("(?:[^"\\]|\\.)*")\})/g

const nameIn = (plain: string | undefined, quoted: string | undefined) => plain ?? (JSON.parse(quoted!) as string)

/** The items, with the files that they play. */
export function withFootage(libraries: Libraries, items: readonly ClipboardItem[]): ClipboardItem[] {
  return items.map((item) => {
    const written = Array.from(item.jsx.matchAll(NAMED), ([, plain, quoted]) => nameIn(plain, quoted))
    const files = [...written, item.trim?.src].flatMap((src) => {
      const file = typeof src !== "string" || isWebAddress(src) ? undefined : libraries.knownAsset(src)
      return file ? [[src, { id: file.id, source: file.source }]] : []
    })
    return files.length > 0 ? { ...item, files: Object.fromEntries(files) } : item
  })
}

/** The files of copies that go by another name in this project, or lack there, by what the copies call them. */
function foreignFiles({ knownAsset }: Libraries, items: readonly ClipboardItem[]) {
  const named = items.flatMap(({ files = {} }) => Object.entries(files))
  return named.filter(([src, { id }]) => knownAsset(src)?.id !== id)
}

/** The same bytes can lie anywhere. */
const pathOf = ({ own }: Libraries, file: { id: string }) => own.assets().find(({ id }) => id === file.id)?.path

const missingFiles = (libraries: Libraries, items: readonly ClipboardItem[]) =>
  foreignFiles(libraries, items).filter(([, file]) => pathOf(libraries, file) === undefined)

type Paste = (project: EditorProject, time: number, items?: readonly ClipboardItem[]) => unknown

/**
 * Imports the files that are missing for a paste, each once, and then has it take its turn: to link files can take long, and
 * all that people do waits for edits whose turn it is. What they copy meanwhile is for the next one.
 */
export const withFilesFirst = (paste: Paste) => (project: EditorProject) => {
  const { items } = clipboard
  if (missingFiles(project.libraries, items).length === 0) return inTurn(paste)(project)
  const time = project.playback.heading()
  return importMissing(project, items).then(() => inTurn(() => paste(project, time, items))(project))
}

async function importMissing(project: EditorProject, items: readonly ClipboardItem[]): Promise<void> {
  const { libraries } = project
  // A project that was just opened may not have listed its files yet.
  const scopes = new Set(missingFiles(libraries, items).map(([src]) => parseAddress(src)?.scope))
  await Promise.all(Array.from(scopes, (scope) => (scope ? libraries.others[scope] : libraries.own).load()))
  const missing = missingFiles(libraries, items).map(([, { source }]) => source)
  await importFiles(project, [...new Set(missing)])
}

/** Has the edits of a paste name files as they are called in this project. */
export function asCalledHere(
  libraries: Libraries,
  items: readonly ClipboardItem[],
): <Any extends Edit>(edit: Any) => Any {
  // What couldn't be linked, as it is away now, is found by its place once it is back.
  const names = new Map(
    foreignFiles(libraries, items).map(([src, file]) => [src, pathOf(libraries, file) ?? file.source]),
  )
  return (edit) => (edit.kind === "insert" && names.size > 0 ? { ...edit, ...renamed(edit, names) } : edit)
}

function renamed({ jsx, props }: Extract<Edit, { kind: "insert" }>, names: ReadonlyMap<unknown, string>) {
  const text = jsx?.replace(NAMED, (whole, plain?: string, quoted?: string) => {
    const name = names.get(nameIn(plain, quoted))
    if (name === undefined) return whole
    return /["&]/.test(name) ? ` src={${JSON.stringify(name)}}` : ` src="${name}"`
  })
  const src = names.get(props?.src)
  return { jsx: text, ...(src !== undefined && { props: { ...props, src } }) }
}
