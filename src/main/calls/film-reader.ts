// A film names files, and whoever has it drawn sees them. While a tool runs for an agent of the app's own, the films that
// it has opened are read on that agent's behalf: what lies outside of its folders is left out until the person allows it.

import { AsyncLocalStorage } from "node:async_hooks"
import { randomUUID } from "node:crypto"
import { Failure } from "../../shared/failure"
import { type held, heldElsewhere, keepingHeld } from "./held-files"

export interface FilmReader {
  /** Whether nobody has to be asked for it. */
  isOpen(path: string): Promise<boolean>
  /** Asks the person; fails when the answer is no. */
  ask(paths: readonly string[]): Promise<void>
}

interface Reading {
  reader: FilmReader
  refused: Set<string>
  held: typeof held
}

const readers = new AsyncLocalStorage<FilmReader>()
const readings = new Map<string, Reading>()

export const readFilmsAs = <Result>(reader: FilmReader, work: () => Result): Result => readers.run(reader, work)

/**
 * Opens a film with a key by which what it names is judged. What was left out is asked for, and then the film is opened
 * again, if it may be: only an opened film tells what it shows.
 */
export async function readingFilms<Result>(open: (key?: string) => Promise<Result>, isOnce = false): Promise<Result> {
  const reader = readers.getStore()
  if (!reader) return open()
  for (;;) {
    const key = randomUUID()
    const { refused } = readings.set(key, { reader, refused: new Set(), held: heldElsewhere() }).get(key)!
    const [outcome] = await Promise.allSettled([keepingHeld(() => open(key))])
    readings.delete(key)
    if (refused.size > 0 && !isOnce) await reader.ask([...refused])
    else if (outcome.status === "rejected") throw outcome.reason
    else return outcome.value
  }
}

/** Gives the path by which the reader with this key reads a file; fails for one that it may not see yet. */
export async function openFor(key: string | undefined, path: string): Promise<string> {
  if (key === undefined) return path
  const reading = readings.get(key)
  if (reading && (await reading.reader.isOpen(path))) return reading.held(path)
  reading?.refused.add(path)
  throw new Failure("blocked", `${path} lies outside of what the agent may read.`)
}
