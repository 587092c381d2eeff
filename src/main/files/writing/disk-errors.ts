import { dirname } from "node:path"
import { Failure } from "../../../shared/failure"
import { sentenceOf } from "../../../shared/text/plain-words"

// What a disk refuses reaches people and agents as a sentence that says what to do. The system and the programs that
// run on it all say it in the same words.

const REFUSALS: readonly (readonly [said: RegExp, sentence: (disk: string) => string])[] = [
  [/no space left on device/i, (disk) => `${disk} is full. Make room on it and try again.`],
  [/disk quota exceeded/i, (disk) => `${disk} has no room left for you. Make room on it and try again.`],
  [/read-only file system/i, (disk) => `${disk} is read-only. Unlock it, or copy the project to another one.`],
]

/** The sentence for a message that tells of a full or read-only disk; none for any other. */
export function diskRefusal(message: string, path = /'([^']+)'/.exec(message)?.[1]): string | undefined {
  const sentence = REFUSALS.find(([said]) => said.test(message))?.[1]
  // People know the project's folder, not where the app keeps things in it.
  const place = path && dirname(path).replace(/[\\/]\.pelmor([\\/].*)?$/, "")
  return sentence?.(place ? `The disk of ${place}` : "The disk")
}

/** The error as whoever asked shall hear of it. */
export function toldPlainly(error: unknown): unknown {
  // A copy fails where it goes to, not where it comes from.
  const { message, path, dest = path } = error as NodeJS.ErrnoException & { dest?: string }
  if (!(error instanceof Error)) return error
  const sentence = diskRefusal(message, dest)
  if (sentence) return new Failure("failed", sentence)
  const plain = sentenceOf(error)
  if (plain === message) return error
  return error instanceof Failure ? new Failure(error.code, plain, error.data) : new Failure("failed", plain)
}

/** An error of writing doesn't say by itself which file it is about, or names the hidden one that was to take its place. */
export function about(path: string, error: unknown, temp?: string): unknown {
  if (!(error instanceof Error && "syscall" in error)) return error
  const { path: named = temp } = error as NodeJS.ErrnoException
  if (named !== temp) return error
  const message = temp ? error.message.replaceAll(temp, path) : error.message
  return Object.assign(error, { path, message })
}
