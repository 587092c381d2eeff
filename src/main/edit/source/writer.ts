import { posix } from "node:path"
import { readSaved, utf8 } from "../../files/content/read-saved"
import { ifUnusable } from "../../files/if-missing"
import { ownFile } from "../../files/project/own-files"
import { type PassedOver, SourceFile, UnparseableError } from "./file"

/** The new text of a file, relative to the project, and the one that it was made from. */
export interface ChangedFile {
  file: string
  text: string
  before: string
}

/** Tells what of a file's text need not be read. */
export type PassOver = (file: string, text: string) => PassedOver | undefined

const SCRIPT = /\.[cm]?[jt]sx?$/

/** Null for a file in another encoding: it would come back changed, wherever the edit is. Nothing where no file is. */
export async function readSource(root: string, path: string): Promise<string | null | undefined> {
  const bytes = await ownFile(root, path).then(readSaved).catch(ifUnusable(undefined))
  return bytes && utf8(bytes)
}

/** The source files of a project as one attempt at a batch sees them: opened once, written together or not at all. */
export class SourceWriter {
  private readonly files = new Map<string, SourceFile>()
  /** The texts with which files begin. */
  private readonly texts = new Map<string, string | null | undefined>()
  /** Files that take no edit any more: they did not parse, or an edit of theirs failed. */
  private readonly broken = new Set<string>()
  private readonly links = new Map<string, Set<string>>()
  private readonly notes: { label: string; files: ReadonlySet<string> }[] = []

  constructor(
    readonly root: string,
    private readonly passOver?: PassOver,
    /** What the batch has made of files already. */
    private readonly begun: readonly ChangedFile[] = [],
  ) {
    for (const { file, text } of begun) this.texts.set(file, text)
  }

  /** Opens a file on its first use; none for one that can't be edited. */
  async file(name: string): Promise<SourceFile | undefined> {
    const path = posix.normalize(name)
    const open = this.files.get(path)
    if (open || this.broken.has(path) || !SCRIPT.test(path)) return open
    const text = await this.text(path)
    if (text === undefined) return undefined
    try {
      if (text === null) throw new Error(`${path} is not UTF-8`)
      const file = new SourceFile(path, text, this.passOver?.(path, text))
      this.files.set(path, file)
      return file
    } catch {
      this.broken.add(path)
      return undefined
    }
  }

  /** What a file says, for whoever may need no more than that; as `readSource`. */
  async text(name: string): Promise<string | null | undefined> {
    const path = posix.normalize(name)
    const open = this.files.get(path)
    if (open || !SCRIPT.test(path)) return open?.text
    if (!this.texts.has(path)) this.texts.set(path, await readSource(this.root, path))
    return this.texts.get(path)
  }

  /** A file that is open already. */
  opened(path: string): SourceFile | undefined {
    return this.files.get(posix.normalize(path))
  }

  /** Another number once any text has changed or another file is open. */
  state(): number {
    return [...this.files.values()].reduce((sum, { changes }) => sum + changes, this.files.size)
  }

  isBroken(path: string): boolean {
    return this.broken.has(posix.normalize(path))
  }

  /** Two files that are written together or not at all. */
  link(a: SourceFile, b: SourceFile): void {
    if (a === b) return
    this.linksOf(a.path).add(b.path)
    this.linksOf(b.path).add(a.path)
  }

  /** Notes that the edit with this label changed the files. */
  note(label: string, files: Iterable<string>): void {
    this.notes.push({ label, files: new Set(files) })
  }

  /** Gives up files with all that are linked to them. Returns the labels of the edits that go with them. */
  fail(...paths: string[]): string[] {
    const failing = new Set(paths.filter((path) => !this.broken.has(path)))
    for (const path of failing) {
      this.broken.add(path)
      this.files.delete(path)
      for (const linked of this.linksOf(path)) failing.add(linked)
    }
    return this.notes.filter(({ files }) => [...files].some((path) => failing.has(path))).map(({ label }) => label)
  }

  /** Takes in what waits in every file. Returns the entries of edits that this loses. */
  flushAll(): string[] {
    const lost: string[] = []
    for (const file of [...this.files.values()]) {
      if (this.broken.has(file.path)) continue
      try {
        file.flush()
      } catch (error) {
        if (!(error instanceof UnparseableError)) throw error
        lost.push(...this.fail(file.path).map((label) => `${label} (${error.message})`))
      }
    }
    return lost
  }

  /** The files that have another text now. */
  changed(): ChangedFile[] {
    const changed = new Map(this.begun.map((begun) => [begun.file, begun]))
    for (const { path, text, before } of this.files.values()) {
      changed.set(path, { file: path, text, before: changed.get(path)?.before ?? before })
    }
    return [...changed.values()].filter(({ text, before }) => text !== before)
  }

  private linksOf(path: string): Set<string> {
    const links = this.links.get(path) ?? new Set()
    this.links.set(path, links)
    return links
  }
}
