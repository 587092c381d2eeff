/*
 * Compares two listings path by path and words a single message: an error for files newly offline,
 * an info for files back online.
 */
import type { Asset } from "../../../../shared/media/library"
import { srcFileName } from "../../../../shared/media/src-name"

export interface OfflineNews {
  kind: "error" | "info"
  text: string
}

/** What a person hears of files that went away or came back since the last listing. */
export function offlineNews(before: readonly Asset[], now: readonly Asset[]): OfflineNews | undefined {
  const wasOffline = new Set(before.filter(({ offline }) => offline).map(({ path }) => path))
  // A file first listed while already offline counts as gone too; one that left the listing
  // altogether is in neither group.
  const gone = now.filter(({ offline, path }) => offline && !wasOffline.has(path))
  const back = now.filter(({ offline, path }) => !offline && wasOffline.has(path))
  // Losses win: with two files gone and one back, only the two are told of.
  if (gone.length > 0) {
    const [what, it] =
      gone.length === 1 ? [`${srcFileName(gone[0]!.path)} was`, "it"] : [`${gone.length} files were`, "them"]
    const how = `Right-click ${it} in the Project panel and choose Relink to find ${it}.`
    return { kind: "error", text: `Media offline: ${what} moved, renamed or deleted. ${how}` }
  }
  if (back.length === 0) return undefined
  const what = back.length === 1 ? `${srcFileName(back[0]!.path)} is` : `${back.length} files are`
  return { kind: "info", text: `${what} back online` }
}
