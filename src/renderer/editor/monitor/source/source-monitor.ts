import { type Accessor, createSignal } from "solid-js"
import type { Range } from "../../cuts/clips/timed"
import { exportShown, programMax, setCover, setSourceDocked, sourceDocked } from "../../layout/shell"
import type { EditorProject } from "../../project/editor-project"
import { perProject } from "../../project/per-project"
import { markedRange } from "../marks/marks"
import { createShownItem, type ShownItem } from "./shown-item"
import { afterMove, type MovedFiles, type SourceItem } from "./source-item"
import { createSourceMarks, marksOf, type SourceMarking } from "./source-marks"
import { createSourceMemory } from "./source-memory"
import { createSourcePlayback, type SourcePlayback } from "./source-playback"

/**
 * The monitor beside Program: one file or scene on a clock of its own, with marks that say which part of it goes into the
 * film.
 */
export interface SourceMonitor extends ShownItem, SourcePlayback, SourceMarking {
  /** What was open lately, the newest first. */
  recent(): readonly SourceItem[]
  /** Shows an item, and makes this the monitor that keys are about. */
  open(item: SourceItem): void
  /** The one before it comes up; after the last one the monitor closes. */
  close(): void
  closeAll(): void
  /** Opens what was open when the project was left. Does so once. */
  restore(): void
  /** Files lie elsewhere now. They stay as they were left, also one that is open. */
  moveFiles(files: MovedFiles): void
  /** Lets go of files that left the project's library. */
  keepFiles(isThere: (path: string) => boolean): void

  /** Somebody has it open, whether the layout has a place for it or not. */
  isOpen: Accessor<boolean>
  /** Gives it a place, or takes that away. */
  show(isShown: boolean): void
  /** The marked part, or all of it. */
  range(): Range
}

/** The project's one Source monitor. */
export const sourceOf = perProject(createSourceMonitor)

/** It stands beside Program, though the Export page may cover both. */
export const sourceVisible = (project: EditorProject) => sourceDocked() && !programMax() && sourceOf(project).isOpen()

/** Commands and keys are about the Source monitor. On the Export page, marks are the export's range. */
export function sourceActive(project: EditorProject): boolean {
  return (
    !exportShown() &&
    project.workplace.place() === "source" &&
    sourceVisible(project) &&
    sourceOf(project).item() !== null
  )
}

function createSourceMonitor(project: EditorProject): SourceMonitor {
  const memory = createSourceMemory(project.picture, project.view)
  const { take, ...shown } = createShownItem(project)
  const range = () => markedRange(marksOf(shown, memory), shown.duration())
  const playback = createSourcePlayback(project.playhead, project.playback, shown, range)
  const [isOpen, setIsOpen] = createSignal(false)
  let isRestored = false

  function load(item: SourceItem | null): void {
    playback.pause()
    take(item)
    playback.setTime(0)
  }

  function show(isShown: boolean): void {
    if (!isShown) playback.pause()
    setSourceDocked(isShown)
    if (!isShown) return
    setCover(null)
    setIsOpen(true)
    memory.unhidden()
  }

  function bring(item: SourceItem): void {
    load(item)
    memory.opened(item)
  }

  function closeAll(): void {
    load(null)
    setIsOpen(false)
    memory.closedAll()
  }

  return {
    ...shown,
    ...playback,
    ...createSourceMarks(memory, shown, playback),
    range,
    recent: memory.recent,
    open(item) {
      bring(item)
      show(true)
      project.workplace.workAt("source")
    },
    close() {
      const closed = shown.item()
      if (!closed) return
      const before = memory.recent().find(({ key }) => key !== closed.key)
      memory.closed(closed.key)
      // Whoever is at work elsewhere stays there: it also closes when an agent deletes what it shows.
      if (before) bring(before)
      else closeAll()
    },
    closeAll,
    restore() {
      if (isRestored || !memory.hasPlace()) return
      isRestored = true
      const { open: left, hidden } = memory.kept()
      if (!left || shown.item()) return
      load(left)
      setIsOpen(!hidden)
    },
    moveFiles(files) {
      memory.moved(files)
      const open = shown.item()
      const moved = open && afterMove(open, files)
      if (moved === open) return
      const at = playback.time()
      load(moved)
      playback.setTime(at)
    },
    keepFiles(isThere) {
      const recent = memory.recent()
      const staying = recent.filter((item) => item.kind === "scene" || isThere(item.path))
      if (staying.length < recent.length) memory.keepRecent(staying)
    },
    isOpen,
    show,
  }
}
