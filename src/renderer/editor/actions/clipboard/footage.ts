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

/** The items, with where the files lie that they play. */
export function withFootage(libraries: Libraries, items: readonly ClipboardItem[]): ClipboardItem[] {
  return items.map((item) => {
    const written = Array.from(item.jsx.matchAll(NAMED), ([, plain, quoted]) => nameIn(plain, quoted))
    const files = [...written, item.trim?.src].flatMap((src) => {
      const file = typeof src !== "string" || isWebAddress(src) ? undefined : libraries.knownAsset(src)?.source
      return file === undefined ? [] : [[src, file]]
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
      .filter(([src, file]) => libraries.knownAsset(src)?.source !== file)
  if (foreign().length === 0) return (edit) => edit
  // A project that was just opened may not have listed its files yet.
  const scopes = new Set(foreign().map(([src]) => parseAddress(src)?.scope))
  await Promise.all(Array.from(scopes, (scope) => (scope ? libraries.others[scope] : libraries.own).load()))
  const pathOf = (file: string) => libraries.own.assets().find(({ source }) => source === file)?.path
  await importFiles(project, [...new Set(foreign().flatMap(([, file]) => (pathOf(file) === undefined ? file : [])))])
  // What can't be linked, as it is away now, is found by its place once it is back.
  const names = new Map(foreign().map(([src, file]) => [src, pathOf(file) ?? file]))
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
