// A batch of edits and its result: how pages and agents ask for changes of a project's source.

/** `<file>:<id>`, `<file>:@<n>`, `<file>:@<n>#<key>`, `<file>:~<n>`, or the pending id of an earlier edit's element. */
export type Address = string

/** New values by prop name. An absent or null value takes the prop away, and so does false unless asked otherwise. */
export type Props = Record<string, unknown>

/** Changes props, and the text of a `<text>`. */
export interface SetEdit {
  kind: "set"
  source: Address
  props?: Props
  text?: string
  /** The change retimes the element: a prop that the source computes fails the batch. */
  timing?: boolean
  /** Props whose false is written out. */
  literal?: string[]
  /** The props go to the overrides of keyed elements, not into source. */
  keyed?: boolean
  /** Which of several keyed elements of the file that have this key. It then has an entry of its own there. */
  place?: string
}

/** Changes the value of a top-level variable marked `@inspect`. */
export interface VariableEdit {
  kind: "variable"
  file: string
  name: string
  value: unknown
}

export interface RemoveEdit {
  kind: "remove"
  source: Address
  /** It only goes because what stood in it does: with anything left in it, it stays there, and nobody hears of it. */
  mayStay?: boolean
}

/** Without an anchor, the last place in the parent. `before` wins over `after`. */
export interface Placement {
  parent: Address
  before?: Address
  after?: Address
}

/** Adds one element, written as markup or given as a tag. */
export interface InsertEdit extends Placement {
  kind: "insert"
  jsx?: string
  tag?: string
  props?: Props
  text?: string
  /** A pending id, by which later edits of the batch name the new element. */
  source?: string
  /** The ids of what the markup was copied from, with those that it has now. Overrides of keyed elements come along. */
  copied?: Record<string, string>
}

/** Moves one element within its file or into another. */
export interface MoveEdit extends Placement {
  kind: "move"
  source: Address
  /**
   * It only goes along with the batch, and with the loop that draws it, if one does. Where it can't leave its place it
   * stays there, and nobody hears of it.
   */
  mayStay?: boolean
}

/** Puts sibling elements into a new container. */
export interface WrapEdit {
  kind: "wrap"
  sources: Address[]
  tag: string
  props?: Props
  source?: string
}

/** Replaces a container with its children. */
export interface UnwrapEdit {
  kind: "unwrap"
  source: Address
}

/** What one iteration of a loop rendered. */
export interface LoopItem {
  props?: Props
  text?: string
  source?: string
}

/** Replaces a loop with one written element per iteration. */
export interface UnrollEdit {
  kind: "unroll"
  source: Address
  items: LoopItem[]
}

/** Writes the ranges of its file, in seconds, that a cut clip keeps. */
export interface KeepEdit {
  kind: "keep"
  source: Address
  keep: (readonly [sourceIn: number, sourceOut: number])[]
  notes?: (string | null | undefined)[]
}

export type Edit =
  SetEdit | VariableEdit | RemoveEdit | InsertEdit | MoveEdit | WrapEdit | UnwrapEdit | UnrollEdit | KeepEdit

export interface EditResult {
  /** Each refused edit as `<address> (<reason>)`, or the address alone when nothing has it. */
  skipped: string[]
  /** Those of the skipped that a loop renders. */
  inLoops?: string[]
  /** One of these loops can't be replaced by what it renders. */
  hasFixedLoop?: boolean
  /** The elements that `insert` and `wrap` made, in the order of the edits. */
  inserted: Address[]
  /** What the batch answered: pending ids, positions that became ids, elements that changed files. */
  ids: Record<Address, Address>
  /** The source files written, relative to the project folder. */
  files: string[]
  /** The values that the source computed, and that the batch wrote out. */
  replaced?: ReplacedValue[]
  renamedUses?: RenamedUses
}

/** Names that uses of components had, with those that they have now; nothing for uses that are gone. */
export type RenamedUses = Readonly<Record<string, string | null>>

export interface ReplacedValue {
  source: Address
  /** "text" for what a text says. */
  prop: string
  /** The expression that was there. */
  from: string
}

/** How the editor shows an element. Where source holds such an attribute, it moves to the view state. */
export const VIEW_STATE_ATTRS: readonly string[] = [
  "selected",
  "camera",
  "expanded",
  "clipHeight",
  "timeline",
  "playhead",
]

/** All props that an edit keeps beside the project, never in its source. */
export const LOCAL_STATE_ATTRS: readonly string[] = [...VIEW_STATE_ATTRS, "tracks", "active"]
