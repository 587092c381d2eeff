import { type Accessor, createEffect, createMemo, createSignal, on } from "solid-js"
import type { EditorProject } from "../../project/editor-project"
import { projectFiles } from "../../project/files"
import { perProject } from "../../project/per-project"
import { type FileRow, fileTree, foldersOf, visibleRows } from "./file-tree"
import { openFileOf } from "./open-file"

export interface Files {
  rows: Accessor<readonly FileRow[]>
  isTruncated(): boolean
  isOpen(row: FileRow): boolean
  isCurrent(row: FileRow): boolean
  /** The file that was opened last, once the folders around it have opened, too. */
  revealed: Accessor<string | undefined>
  /** Opens a file, or turns a folder over. */
  pick(row: FileRow): void
  hasOpenFolder(): boolean
  collapse(): void
  openFolder(): void
}

/** The folders that show what is in them. They stay open while another panel shows. */
const openFolders = perProject(() => createSignal<ReadonlySet<string>>(new Set()))

/** The files of the project's folder, as the panel lists and opens them. */
export function createFiles(project: EditorProject): Files {
  const { main, info } = project
  const { listing } = projectFiles(project)
  const open = openFileOf(project)
  const [folders, setFolders] = openFolders(project)
  const [revealed, setRevealed] = createSignal<string>()

  const tree = createMemo(() => fileTree(listing().files))
  const rows = createMemo(() => visibleRows(tree(), (folder) => folders().has(folder)))

  // Only once for each: a folder that is closed afterwards stays closed.
  createEffect(
    on([() => open.file()?.path, listing], ([path, { files }]) => {
      if (!path || path === revealed() || !files.includes(path)) return
      const around = foldersOf(path)
      if (!around.every((folder) => folders().has(folder))) setFolders(new Set([...folders(), ...around]))
      setRevealed(path)
    }),
  )

  return {
    rows,
    revealed,
    isTruncated: () => listing().truncated,
    isOpen: ({ path }) => folders().has(path),
    isCurrent: ({ path, isFolder }) => !isFolder && open.file()?.path === path,
    pick({ path, isFolder }) {
      if (!isFolder) {
        open.open(path)
        return
      }
      const next = new Set(folders())
      if (!next.delete(path)) next.add(path)
      setFolders(next)
    },
    hasOpenFolder: () => folders().size > 0,
    collapse: () => void setFolders(new Set<string>()),
    openFolder: () => void main.invoke("app:open-path", info()?.dir ?? "").catch(() => {}),
  }
}
