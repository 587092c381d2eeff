import { existsSync, type FSWatcher, watch } from "node:fs"
import { dirname } from "node:path"

// A drive is unplugged and plugged in again, a folder renamed and renamed back, a branch without it checked out for a
// while: what was away has its old path again, and the nearest folder that is left hears of that.

/** The folder that a drive shows up in is there before what is on the drive. */
const DRIVE_MS = 1000

/** Tells once when a folder that is away is there again. */
export function awaitReturn(folder: string, back: () => void): { close(): void } {
  let watcher: FSWatcher | undefined
  let timer: NodeJS.Timeout | undefined
  const close = () => {
    watcher?.close()
    clearTimeout(timer)
    timer = undefined
  }
  const lookSoon = () => {
    timer ??= setTimeout(look, DRIVE_MS).unref()
  }
  const look = () => {
    close()
    if (existsSync(folder)) return back()
    try {
      watcher = watch(nearestLeft(folder), { persistent: false }, lookSoon).on("error", lookSoon)
    } catch {
      // Then whoever asks for the project next looks for it.
    }
    // It may have come back before the watch began.
    if (existsSync(folder)) lookSoon()
  }
  look()
  return { close }
}

function nearestLeft(folder: string): string {
  const parent = dirname(folder)
  return parent === folder || existsSync(parent) ? parent : nearestLeft(parent)
}
