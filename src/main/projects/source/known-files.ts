import { stat } from "node:fs/promises"
import { readSaved } from "../../files/content/read-saved"
import { sha1 } from "../../files/content/sums"
import { ifMissing } from "../../files/if-missing"

// What the app last knew each file of a project to hold. A change on disk that it knows already is its own doing.

/** A larger file is told apart by its size and time; it is never read for a digest. */
const DIGEST_MAX = 8 * 1024 * 1024

/** The digest of a file that is not there. */
const ABSENT = ""

interface FoundFile {
  digest: string
  text?: string
}

/** Paths are absolute. */
export class KnownFiles {
  readonly #texts = new Map<string, string>()
  readonly #digests = new Map<string, string>()

  textOf(path: string): string | undefined {
    return this.#texts.get(path)
  }

  /** Whether the file was last known to be so. */
  has(path: string, { digest }: FoundFile): boolean {
    return this.#digests.get(path) === digest
  }

  /** Notes what a file is about to hold, or that it goes; its text stays the last one that was taken in. */
  expect(path: string, text: string | null): void {
    this.#digests.set(path, text === null ? ABSENT : sha1(text))
  }

  /** Notes a text that was there, whatever is about to be. */
  saw(path: string, text: string): void {
    this.#texts.set(path, text)
  }

  /** A text editor may remove a file before it writes the new one, so an absent file keeps its last text. */
  note(path: string, { digest, text }: FoundFile): void {
    this.#digests.set(path, digest)
    if (text !== undefined) this.#texts.set(path, text)
  }

  forget(path: string): void {
    this.#texts.delete(path)
    this.#digests.set(path, ABSENT)
  }

  /** Keeps what a build read, unless the file is known better by now. */
  learn(path: string, { digest, text }: FoundFile): void {
    if (this.#texts.has(path)) return
    this.note(path, { digest: this.#digests.get(path) ?? digest, text })
  }

  /** The known files whose text on disk is another one now. */
  async changed(matches: RegExp): Promise<string[]> {
    const paths = [...this.#texts.keys()].filter((path) => matches.test(path))
    const texts = await Promise.all(paths.map(readText))
    return paths.filter((path, index) => texts[index] !== this.#texts.get(path))
  }
}

/** What is at a path now; none for a folder. */
export async function findFile(path: string): Promise<FoundFile | undefined> {
  const entry = await stat(path).catch(ifMissing(undefined))
  if (entry?.isDirectory()) return undefined
  // Whoever opens a pipe or a device may wait for ever.
  if (!entry?.isFile()) return { digest: ABSENT }
  if (entry.size > DIGEST_MAX) return { digest: `${entry.size}:${entry.mtimeMs}` }
  const text = await readText(path)
  return text === undefined ? { digest: ABSENT } : { digest: sha1(text), text }
}

/** None where no file is. */
export function readText(path: string): Promise<string | undefined> {
  return readSaved(path).then(String, ifMissing(undefined))
}
