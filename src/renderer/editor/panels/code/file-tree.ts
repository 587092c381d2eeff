// The project's files as a tree of folders.

import { byName } from "../../ui/lists/by-name"

interface TreeNode {
  name: string
  /** Relative to the project, with forward slashes. */
  path: string
  /** Only folders have them. */
  children?: TreeNode[]
}

/** Folders come before files, and each by name. */
export function fileTree(paths: readonly string[]): TreeNode[] {
  const top: TreeNode[] = []
  const folders = new Map<string, TreeNode[]>([["", top]])

  function childrenOf(folder: string): TreeNode[] {
    const known = folders.get(folder)
    if (known) return known
    const children: TreeNode[] = []
    folders.set(folder, children)
    childrenOf(parentOf(folder)).push({ name: nameOf(folder), path: folder, children })
    return children
  }

  for (const path of new Set(paths)) childrenOf(parentOf(path)).push({ name: nameOf(path), path })
  for (const children of folders.values()) children.sort(inOrder)
  return top
}

const inOrder = (a: TreeNode, b: TreeNode) => Number(!a.children) - Number(!b.children) || byName(a.name, b.name)

const parentOf = (path: string) => path.slice(0, Math.max(0, path.lastIndexOf("/")))
const nameOf = (path: string) => path.slice(path.lastIndexOf("/") + 1)

/** Every folder that a file lies in, the outermost first. */
export function foldersOf(path: string): string[] {
  const parts = path.split("/").slice(0, -1)
  return parts.map((_, i) => parts.slice(0, i + 1).join("/"))
}

export interface FileRow {
  name: string
  path: string
  depth: number
  isFolder: boolean
}

/** What shows of a partly folded tree, from the top down. */
export function visibleRows(nodes: readonly TreeNode[], isOpen: (folder: string) => boolean, depth = 0): FileRow[] {
  return nodes.flatMap(({ name, path, children }) => {
    const row = { name, path, depth, isFolder: children !== undefined }
    return children && isOpen(path) ? [row, ...visibleRows(children, isOpen, depth + 1)] : [row]
  })
}
