/** What the person did last. */
export interface LastStep {
  kind: "edit" | "undo" | "redo"
  label: string
}

/** A project's history, as the editor shows it. */
export interface UndoState {
  canUndo: boolean
  canRedo: boolean
  undoLabel?: string
  redoLabel?: string
  last?: LastStep
  /** Oldest first. */
  steps: string[]
  /** The next one to redo first. */
  redoSteps: string[]
  /** The first state that is kept is not how the project opened. */
  trimmed: boolean
}
