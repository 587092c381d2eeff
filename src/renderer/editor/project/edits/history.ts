/*
 * Moves through a project's history in the main process and keeps its latest known state in a
 * signal. Undo and redo are jumps of one step back or forward. The lane memory hears of a jump
 * before it is asked for, and afterwards either that it failed or, once the result shows, that it
 * is done.
 */
import { type Accessor, createSignal } from "solid-js"
import type { UndoState } from "../../../../shared/source/undo-state"
import { errText, notify } from "../../ui/toast"
import type { Main } from "../main"
import type { createTimelineLink } from "../view/timeline-link"
import type { createCatchUp } from "./catch-up"

/** The steps that led to what the project says now, and those that were taken back. */
export interface History {
  undoState: Accessor<UndoState>
  refreshUndo(): Promise<void>
  /** Goes through history by so many steps, back when negative. */
  jump(by: number): Promise<void>
  undo(redo?: boolean): Promise<void>
}

interface HistoryParts {
  id: string
  main: Main
  timeline: Pick<ReturnType<typeof createTimelineLink>, "lanes">
  follow: ReturnType<typeof createCatchUp>["follow"]
}

const NO_HISTORY: UndoState = { canUndo: false, canRedo: false, steps: [], redoSteps: [], trimmed: false }

export function createHistory({ id, main, timeline, follow }: HistoryParts): History {
  const laneMemory = timeline.lanes.memory
  const [undoState, setUndoState] = createSignal(NO_HISTORY)

  async function refreshUndo(): Promise<void> {
    // A request that fails leaves the last known state in place.
    const state = await main.invoke("project:undo-state", id).catch(() => undefined)
    if (state) setUndoState(state)
  }

  async function jump(by: number): Promise<void> {
    if (by === 0) return
    laneMemory.undoing()
    try {
      const jumping = main.invoke("project:history-jump", id, by)
      const shown = follow(jumping)
      // Nobody waits here for the build, so the state below refreshes at once. The wait itself
      // never fails and ends after ten seconds at most, so the lane memory is always told.
      if (await jumping) void shown.then(() => laneMemory.undone())
      else {
        laneMemory.undoFailed()
        notify(by > 0 ? "Nothing to redo" : "Nothing to undo")
      }
    } catch (error) {
      laneMemory.undoFailed()
      notify(errText(error), "error")
    }
    await refreshUndo()
  }

  return { undoState, refreshUndo, jump, undo: (redo = false) => jump(redo ? 1 : -1) }
}
