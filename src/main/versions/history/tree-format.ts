import { createHash } from "node:crypto"

// The forms in which git keeps a folder and its index. The git library refuses names that are only odd, such as one
// with a backslash, and a single such file would keep a project from having versions.

export interface TreeEntry {
  name: string
  isFolder: boolean
  id: string
}

const FILE_MODE = 0o100644

export function treeBytes(entries: readonly TreeEntry[]): Buffer {
  const lines = entries.map(({ name, isFolder, id }) => ({
    // Git sorts a folder as if its name ended with a slash.
    order: Buffer.from(isFolder ? `${name}/` : name),
    bytes: Buffer.concat([
      Buffer.from(`${isFolder ? "40000" : FILE_MODE.toString(8)} ${name}\0`),
      Buffer.from(id, "hex"),
    ]),
  }))
  return Buffer.concat(lines.sort((a, b) => a.order.compare(b.order)).map(({ bytes }) => bytes))
}

/** Leaves out links and repositories in repositories. */
export function readTreeBytes(tree: Buffer): TreeEntry[] {
  const entries: TreeEntry[] = []
  for (let at = 0; at < tree.length; ) {
    const end = tree.indexOf(0, at)
    const [, mode = "", name = ""] = /^(\d+) (.*)$/s.exec(tree.toString("utf8", at, end)) ?? []
    at = end + 21
    const isFolder = mode.endsWith("40000")
    if (isFolder || mode.startsWith("100")) entries.push({ name, isFolder, id: tree.toString("hex", end + 1, at) })
  }
  return entries
}

/** An index that says what a version holds and nothing of the files on disk: git looks at those itself. */
export function indexBytes(tree: ReadonlyMap<string, string>): Buffer {
  const entries = [...tree].map(([path, id]) => {
    const name = Buffer.from(path)
    const bytes = Buffer.alloc((62 + name.length + 8) & ~7)
    bytes.writeUInt32BE(FILE_MODE, 24)
    bytes.write(id, 40, "hex")
    bytes.writeUInt16BE(Math.min(name.length, 0xfff), 60)
    name.copy(bytes, 62)
    return { name, bytes }
  })
  const header = Buffer.from("DIRC\0\0\0\x02\0\0\0\0", "latin1")
  header.writeUInt32BE(entries.length, 8)
  const body = Buffer.concat([header, ...entries.sort((a, b) => a.name.compare(b.name)).map(({ bytes }) => bytes)])
  return Buffer.concat([body, createHash("sha1").update(body).digest()])
}
