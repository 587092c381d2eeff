/** What an export needs and can't have: a media file that was moved, renamed, deleted or is unreadable, or captions. */
export interface OfflineMedia {
  /** As the project's source names it; empty for captions that are made from the scene's own sound. */
  src: string
  /** The file's name, for people. */
  name: string
  /** The ids of the elements that use it; one without an id is entered by its tag. */
  clips: string[]
  reason: string
}

export const offlineFiles = (list: readonly OfflineMedia[]) => list.filter(({ src }) => src !== "")

/** "3 clips are offline: talking-head.mp4 and b.wav", or why the captions can't be made. */
export function offlineSentence(list: readonly OfflineMedia[]): string {
  const files = offlineFiles(list)
  const captions = list.find(({ src }) => src === "")
  return [
    ...(files.length > 0 ? [filesSentence(files)] : []),
    ...(captions ? [`The captions can't be made: ${captions.reason.replace(/[.\s]+$/, "")}`] : []),
  ].join(". ")
}

function filesSentence(list: readonly OfflineMedia[]): string {
  const count = list.reduce((sum, { clips }) => sum + Math.max(1, clips.length), 0)
  const names = list.map(({ name }) => name)
  const shown = names.length > 3 ? [...names.slice(0, 2), `${names.length - 2} more`] : names
  const last = shown.pop()
  const listed = shown.length > 0 ? `${shown.join(", ")} and ${last}` : last
  return `${count === 1 ? "1 clip is" : `${count} clips are`} offline: ${listed}`
}

/** What a film is like that goes out all the same, as in "Export with …". */
export function lackOf(list: readonly OfflineMedia[]): string {
  const files = offlineFiles(list)
  const slate = "with a Media Offline slate"
  return files.length === list.length ? slate : files.length > 0 ? `${slate} and without captions` : "without captions"
}
