/** A media file that an export needs and that can't be read: moved, renamed, deleted or unreadable. */
export interface OfflineMedia {
  /** As the project's source names it. */
  src: string
  /** The file's name, for people. */
  name: string
  /** The ids of the elements that use it; one without an id is entered by its tag. */
  clips: string[]
  reason: string
}

/** "3 clips are offline: talking-head.mp4 and b.wav". */
export function offlineSentence(list: readonly OfflineMedia[]): string {
  const count = list.reduce((sum, { clips }) => sum + Math.max(1, clips.length), 0)
  const names = list.map(({ name }) => name)
  const shown = names.length > 3 ? [...names.slice(0, 2), `${names.length - 2} more`] : names
  const last = shown.pop()
  const listed = shown.length > 0 ? `${shown.join(", ")} and ${last}` : last
  return `${count === 1 ? "1 clip is" : `${count} clips are`} offline: ${listed}`
}
