import { log } from "../../log/log"

// What goes wrong with the app's own files, wherever that is: people see it until it is over.

export interface FileTrouble {
  path: string
  why: string
  /** Where its content lies, if it was moved. */
  aside?: string
  /** It may be whole, and nothing is saved over it. */
  isUnread?: true
}

/** What the system's codes mean. */
const REASONS: Readonly<Record<string, string>> = {
  ENOSPC: "its disk is full",
  EDQUOT: "its disk has no room left for you",
  EROFS: "its disk is read-only",
  EIO: "its disk may be damaged",
  EBUSY: "another program uses it",
  EACCES: "Pelmor is not allowed to",
  EPERM: "Pelmor is not allowed to",
  EISDIR: "a folder has its name",
}

/** The same words for each try, as people hear of each trouble once. */
export function cannotBe(done: "read" | "saved", error: unknown): string {
  const { code, message } = error as NodeJS.ErrnoException
  return `can't be ${done}: ${REASONS[code ?? ""] ?? code ?? message}`
}

/** By the files' paths. */
const troubles = new Map<string, FileTrouble>()
const listeners = new Set<(all: FileTrouble[]) => void>()

export const fileTroubles = (): FileTrouble[] => [...troubles.values()]

export const fileTrouble = (path: string): FileTrouble | undefined => troubles.get(path)

export function onFileTrouble(listener: (all: FileTrouble[]) => void): void {
  listeners.add(listener)
}

export function noteTrouble(trouble: FileTrouble): void {
  const { path, why, aside } = trouble
  if (troubles.get(path)?.why === why) return
  log("warn", `${path} ${why}${aside ? `, and was moved to ${aside}` : ""}`)
  troubles.set(path, trouble)
  tell()
}

export function settleTrouble(path: string): void {
  if (troubles.delete(path)) tell()
}

function tell(): void {
  for (const listener of listeners) listener(fileTroubles())
}
