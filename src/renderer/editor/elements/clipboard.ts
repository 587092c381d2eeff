import type { Asset } from "../../../shared/media/library"
import type { Address } from "../../../shared/source/edits"

/** One copied element. */
export interface ClipboardItem {
  /** Its source text. */
  jsx: string
  tag: string
  /** Of a scene: what it is called. */
  name?: string
  /** The source file that it came from. */
  file: string
  /** Where it lay, in seconds of its scene. */
  span?: [start: number, end: number]
  /** So many seconds before that its own clock begins: a group is seen from its first element on. */
  lead?: number
  /** It says itself where it ends, rather than running as long as its media. */
  ends?: boolean
  /** Props that a paste sets over its own: the trim of a piece that was cut out of a clip, or what its text doesn't have. */
  trim?: Record<string, unknown>
  /** The `<sequence>` that it lay in, and whether it dissolves there into the next clip. */
  layer?: Address
  dissolves?: boolean
  /** The files that it plays, by what it calls them. */
  files?: Readonly<Record<string, Pick<Asset, "id" | "source">>>
  /** Of a keyframe: the prop that it was for, whose it was, and its time there. */
  key?: { owner: Address; property: string; time: number }
}

/** What was last copied in the editor. It goes along from one project to the next. */
export const clipboard: {
  items: ClipboardItem[]
  /** What it was copied from, and what was pasted of it. */
  twins: ReadonlySet<Address>
} = { items: [], twins: new Set() }
