import type { LastStep, UndoState } from "../../../shared/source/undo-state"

// The steps of a project that can be undone and redone. Texts are kept whole: an undo puts back exactly what was there.

/** So many steps are always kept, and all earlier ones that have room, too: fast hands make hundreds in an hour. */
const STEPS_LEAST = 100
/** Of the texts together, in characters. */
const ROOM = 64e6

/** Batches of one gesture, such as a drag, make one step while they come no further apart. */
const GESTURE_MS = 1500

/** One edit of the Source monitor may write twice, and waits for a build in between, however long that takes. */
const WHOLE_EDIT = "source-edit:"

export interface TextChange {
  /** Absolute path. */
  file: string
  /** Empty for a file that did not exist. */
  before: string
  after: string
}

/** What of a scene's lanes goes through history: where its clips were put, and which are linked. */
export const ARRANGED: readonly string[] = ["placed", "links"]

/** How a batch changed that, which is no part of the source. */
export interface PlacementChange {
  /** The scene's address. */
  source: string
  before: Readonly<Record<string, unknown>>
  after: Readonly<Record<string, unknown>>
}

export interface UndoStep {
  changes: TextChange[]
  views?: PlacementChange[]
  /** Names the gesture that the step belongs to. */
  coalesce?: string
  label?: string
  /** The time of the latest batch, in milliseconds. */
  at: number
  /** The step is an agent's. */
  isAgents?: boolean
  /** How the step sorted the asset library; only the library knows what it holds. */
  library?: unknown
}

export class UndoHistory {
  #undo: UndoStep[] = []
  /** Its last step is the next to redo. */
  #redo: UndoStep[] = []
  #last: LastStep | undefined
  #trimmed = false

  push(step: UndoStep): void {
    for (const change of step.changes) {
      const last = this.#undo.findLast(covers(change.file))?.changes.find(({ file }) => file === change.file)
      // One text in memory, and not two that are the same.
      if (last?.after === change.before) change.before = last.after
    }
    this.#undo.push(step)
    this.#last = { kind: "edit", label: labelOf(step) }
    this.#redo = []
    this.#makeRoom()
  }

  #makeRoom(): void {
    let size = 0
    const full = this.#undo.findLastIndex((step, i) => {
      for (const { after } of step.changes) size += after.length
      return size > ROOM && i < this.#undo.length - STEPS_LEAST
    })
    if (full === -1) return
    this.#undo.splice(0, full + 1)
    this.#trimmed = true
  }

  /** Adds a batch: to the newest step if its gesture goes on, else as a step of its own. */
  add(step: UndoStep): void {
    const newest = this.#undo.at(-1)
    const goesOn = newest && (step.coalesce?.startsWith(WHOLE_EDIT) || step.at - newest.at < GESTURE_MS)
    if (!goesOn || !step.coalesce || newest.coalesce !== step.coalesce || !continues(newest, step)) {
      this.push(step)
      return
    }
    for (const change of step.changes) {
      const held = newest.changes.find(({ file }) => file === change.file)
      if (held) held.after = change.after
      else newest.changes.push(change)
    }
    newest.views = [...(newest.views ?? []), ...(step.views ?? [])]
    newest.at = step.at
    this.#last = { kind: "edit", label: labelOf(newest) }
    this.#redo = []
  }

  /** The next steps to redo, or with a negative count to undo, next first; none when there are fewer. */
  ahead(count: number): UndoStep[] | undefined {
    const stack = count < 0 ? this.#undo : this.#redo
    const size = Math.abs(count)
    return size > 0 && size <= stack.length ? stack.slice(-size).reverse() : undefined
  }

  /** Notes that those steps were undone or redone. */
  moved(count: number): void {
    const [from, to] = count < 0 ? [this.#undo, this.#redo] : [this.#redo, this.#undo]
    const steps = from.splice(-Math.abs(count)).reverse()
    to.push(...steps)
    const label = steps.length === 1 ? labelOf(steps[0]!) : `${steps.length} steps`
    this.#last = { kind: count < 0 ? "undo" : "redo", label }
  }

  clear(): void {
    this.#undo = []
    this.#redo = []
    this.#trimmed = true
  }

  /** Whether edits that the person made in a file can be undone. */
  hasEdits(file: string): boolean {
    return this.#undo.some((step) => !step.isAgents && covers(file)(step))
  }

  /** Has its steps follow a project whose folder has another place now. */
  rebase(from: string, to: string): void {
    for (const change of [...this.#undo, ...this.#redo].flatMap(({ changes }) => changes)) {
      change.file = to + change.file.slice(from.length)
    }
  }

  /** A file that somebody changed otherwise can no longer be put back, and no step before or behind it either. */
  forgetOver(file: string): void {
    if (this.#undo.some(covers(file)) || this.#redo.some(covers(file))) this.clear()
  }

  /** Counts ids that the compiler wrote into a file as part of the steps on both sides of it. */
  fold(file: string, before: string, stamped: string): void {
    const done = this.#undo.findLast(covers(file))?.changes.find((change) => change.file === file)
    if (done?.after === before) done.after = stamped
    const undone = this.#redo.findLast(covers(file))?.changes.find((change) => change.file === file)
    if (undone?.before === before) undone.before = stamped
  }

  state(): UndoState {
    const steps = this.#undo.map(labelOf)
    const redoSteps = this.#redo.map(labelOf).reverse()
    return {
      canUndo: steps.length > 0,
      canRedo: redoSteps.length > 0,
      undoLabel: steps.at(-1),
      redoLabel: redoSteps[0],
      last: steps.length + redoSteps.length > 0 ? this.#last : undefined,
      steps,
      redoSteps,
      trimmed: this.#trimmed,
    }
  }
}

/**
 * What each file holds after a run of steps, next first. Nothing is undone over a change that is not in the history:
 * then it names the file.
 */
export function landing(
  steps: readonly UndoStep[],
  kind: "undo" | "redo",
  onDisk: ReadonlyMap<string, string | undefined>,
): { texts: Map<string, string> } | { changed: string } {
  const texts = new Map<string, string>()
  for (const { file, before, after } of steps.flatMap(({ changes }) => changes)) {
    const [from, to] = kind === "undo" ? [after, before] : [before, after]
    if ((texts.get(file) ?? onDisk.get(file)) !== from) return { changed: file }
    texts.set(file, to)
  }
  return { texts }
}

/** Whether nobody else wrote in the files between two steps: one step over both would undo their words, too. */
function continues(newest: UndoStep, { changes }: UndoStep): boolean {
  return changes.every(({ file, before }) => {
    const held = newest.changes.find((change) => change.file === file)
    return !held || held.after === before
  })
}

function covers(file: string): (step: UndoStep) => boolean {
  return ({ changes }) => changes.some((change) => change.file === file)
}

function labelOf({ label }: UndoStep): string {
  return label || "Edit"
}
