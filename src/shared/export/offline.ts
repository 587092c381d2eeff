/** What an export needs and can't have: a file that was moved, deleted or is unreadable, or something else of `kind`. */
export interface OfflineMedia {
  /** Nothing for a media file, which leaves a slate. */
  kind?: LackKind
  /** As the project's source names it; empty for what is no file. */
  src: string
  /** The file's name, or what else people know it by. */
  name: string
  /** The ids of the elements that use it; one without an id is entered by its tag. */
  clips: string[]
  /** Why it is missing; of all but files and captions a whole sentence. */
  reason: string
}

/** What an element lacks that shows all the same. */
export type Lack = Pick<OfflineMedia, "name" | "reason"> & { kind: LackKind }

/** What the film goes out like without it. */
const WITHOUT = {
  captions: "without captions",
  parts: "without parts of its animations",
  font: "in another font",
  data: "without some of its data",
}

export type LackKind = keyof typeof WITHOUT
export const LACK_KINDS = Object.keys(WITHOUT) as [LackKind, ...LackKind[]]

/** The media files among them. */
export const offlineFiles = (list: readonly OfflineMedia[]) => list.filter(({ kind }) => kind === undefined)

/** "3 clips are offline: talking-head.mp4 and b.wav", why the captions can't be made, and what else is missing. */
export function offlineSentence(list: readonly OfflineMedia[]): string {
  const files = offlineFiles(list)
  const captions = list.find(({ kind }) => kind === "captions")
  const others = list.filter(({ kind }) => kind !== undefined && kind !== "captions").map(reasonIn)
  const shown = others.length > 3 ? [...others.slice(0, 2), `${others.length - 2} more things are missing`] : others
  return [
    ...(files.length > 0 ? [filesSentence(files)] : []),
    ...(captions ? [`The captions can't be made: ${reasonIn(captions)}`] : []),
    ...shown,
  ].join(". ")
}

const reasonIn = ({ reason }: OfflineMedia) => reason.replace(/[.\s]+$/, "")

function filesSentence(list: readonly OfflineMedia[]): string {
  const count = list.reduce((sum, { clips }) => sum + Math.max(1, clips.length), 0)
  const names = list.map(({ name }) => name)
  const shown = names.length > 3 ? [...names.slice(0, 2), `${names.length - 2} more`] : names
  return `${count === 1 ? "1 clip is" : `${count} clips are`} offline: ${listed(shown)}`
}

/** What a film is like that goes out all the same, as in "Export with …". */
export function lackOf(list: readonly OfflineMedia[]): string {
  const lacks = list.map(({ kind }) => (kind ? WITHOUT[kind] : "with a Media Offline slate"))
  return listed([...new Set(lacks)])
}

function listed(names: readonly string[]): string {
  const last = names.at(-1) ?? ""
  return names.length > 1 ? `${names.slice(0, -1).join(", ")} and ${last}` : last
}
