// What a copy plays goes along with it: in another project its name means another file, or none.

import { isWebAddress, parseAddress } from "../../../../shared/media/src-name"
import type { Edit } from "../../../../shared/source/edits"
import type { ClipboardItem } from "../../elements/clipboard"
import type { EditorProject } from "../../project/editor-project"
import type { Libraries } from "../../project/library/libraries"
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

/** Imports the files of copies that another project has, each once. The answer has edits name them as they are called here. */
export async function bringFootage(
  project: EditorProject,
  items: readonly ClipboardItem[],
): Promise<<Any extends Edit>(edit: Any) => Any> {
  const { libraries } = project
  const foreign = () =>
    items
      .flatMap(({ files = {} }) => Object.entries(files))
      .filter(([src, { id }]) => libraries.knownAsset(src)?.id !== id)
  if (foreign().length === 0) return (edit) => edit
  // A project that was just opened may not have listed its files yet.
  const scopes = new Set(foreign().map(([src]) => parseAddress(src)?.scope))
  await Promise.all(Array.from(scopes, (scope) => (scope ? libraries.others[scope] : libraries.own).load()))
  // The same bytes can lie anywhere.
  const pathOf = (file: { id: string }) => libraries.own.assets().find(({ id }) => id === file.id)?.path
  const missing = foreign().flatMap(([, file]) => (pathOf(file) === undefined ? file.source : []))
  await importFiles(project, [...new Set(missing)])
  // What can't be linked, as it is away now, is found by its place once it is back.
  const names = new Map(foreign().map(([src, file]) => [src, pathOf(file) ?? file.source]))
  return (edit) => (edit.kind === "insert" ? { ...edit, ...renamed(edit, names) } : edit)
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
