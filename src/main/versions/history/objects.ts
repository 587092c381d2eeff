import { createHash } from "node:crypto"
import { rm } from "node:fs/promises"
import { join } from "node:path"
import { setImmediate as nextTurn } from "node:timers/promises"
import { promisify } from "node:util"
import { deflate } from "node:zlib"
import git from "isomorphic-git"
import pLimit from "p-limit"
import { Failure } from "../../../shared/failure"
import { utf8 } from "../../files/content/read-saved"
import { gitFiles } from "./git-files"
import { readTreeBytes, type TreeEntry, treeBytes } from "./tree-format"

const WRITTEN_AT_ONCE = 8

const ENTRIES_MAX = 100_000

/** So much text is hashed before others have their turn. */
const HASHED_AT_ONCE = 2 * 1024 * 1024

const compress = promisify(deflate)

/** By their paths in the project. */
export type Texts = ReadonlyMap<string, string>
/** The ids of texts, by their paths in the project. */
export type Tree = ReadonlyMap<string, string>

/** The texts and folders in a repository, each named by a hash of what it holds. */
export class GitObjects {
  readonly #at
  /** What was read once stays true: an id says what it names. */
  readonly #folders = new Map<string, TreeEntry[]>()

  constructor(gitdir: string) {
    this.#at = { fs: gitFiles, gitdir, cache: {} }
  }

  /** Writes the texts that `known` lacks, where they are not there whole. */
  async writeTexts(texts: Texts, known: Tree): Promise<Tree> {
    const tree = new Map<string, string>()
    const there = new Set(known.values())
    const limit = pLimit(WRITTEN_AT_ONCE)
    const writes: Promise<string>[] = []
    let hashed = 0
    for (const [path, text] of texts) {
      const id = idOf("blob", Buffer.from(text))
      tree.set(path, id)
      if (!there.has(id)) writes.push(limit(() => this.#write("blob", Buffer.from(text))))
      hashed += text.length
      if (hashed > HASHED_AT_ONCE) {
        await nextTurn()
        hashed = 0
      }
    }
    await Promise.all(writes)
    return tree
  }

  async writeTree(files: Tree): Promise<string> {
    const entries: TreeEntry[] = []
    const folders = new Map<string, Map<string, string>>()
    for (const [path, id] of files) {
      const [name = "", ...rest] = path.split("/")
      if (rest.length === 0) entries.push({ name, isFolder: false, id })
      else folders.set(name, (folders.get(name) ?? new Map()).set(rest.join("/"), id))
    }
    for (const [name, inside] of folders) entries.push({ name, isFolder: true, id: await this.writeTree(inside) })
    return this.#write("tree", treeBytes(entries))
  }

  async readTree(id: string): Promise<Map<string, string>> {
    const files = new Map<string, string>()
    const folders = [{ id, path: "" }]
    // A few folders that hold each other many times over would never end.
    for (const { id, path } of folders) {
      for (const entry of await this.#readFolder(id)) {
        if (entry.isFolder) folders.push({ id: entry.id, path: `${path}${entry.name}/` })
        else files.set(path + entry.name, entry.id)
      }
      if (files.size + folders.length > ENTRIES_MAX) throw new Failure("blocked", "A version holds far too many files.")
    }
    return files
  }

  /** What is no text is left out. Texts that are at hand need no reading. */
  async readTexts(tree: Tree, atHand: Texts = new Map()): Promise<Map<string, string>> {
    const texts = new Map<string, string>()
    for (const [path, id] of tree) {
      const same = atHand.get(path)
      const isSame = same !== undefined && idOf("blob", Buffer.from(same)) === id
      const text = isSame ? same : utf8((await git.readBlob({ ...this.#at, oid: id }).catch(damaged(path))).blob)
      if (text !== null) texts.set(path, text)
    }
    return texts
  }

  async #readFolder(id: string): Promise<TreeEntry[]> {
    let entries = this.#folders.get(id)
    if (!entries) {
      const { object } = await git.readObject({ ...this.#at, oid: id, format: "content" }).catch(damaged("A folder"))
      entries = readTreeBytes(Buffer.from(object as Uint8Array))
      this.#folders.set(id, entries)
    }
    return entries
  }

  async #write(type: "blob" | "tree", content: Buffer): Promise<string> {
    const id = idOf(type, content)
    if (!this.#folders.has(id) && !(await this.#isWhole(id))) {
      // The git library writes over no object.
      await rm(join(this.#at.gitdir, "objects", id.slice(0, 2), id.slice(2)), { force: true })
      const object = await compress(Buffer.concat([header(type, content), content]))
      await git.writeObject({ ...this.#at, format: "deflated", oid: id, object })
    }
    return id
  }

  #isWhole(id: string): Promise<boolean> {
    return git.readObject({ ...this.#at, oid: id }).then(
      () => true,
      () => false,
    )
  }
}

function damaged(what: string): () => never {
  return () => {
    throw new Failure("failed", `${what} of that version is damaged on disk. Every other version can still be used.`)
  }
}

export function idOf(type: "blob" | "tree", content: Buffer): string {
  return createHash("sha1").update(header(type, content)).update(content).digest("hex")
}

function header(type: string, { length }: Buffer): Buffer {
  return Buffer.from(`${type} ${length}\0`)
}
