import { createSignal } from "solid-js"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import type { Edit, EditResult, VariableEdit } from "../../../../shared/source/edits"
import type { UndoState } from "../../../../shared/source/undo-state"
import { type EditorEdit, partOf, resolvePartEdits } from "../../cuts/part-edits"
import { errText, notify } from "../../ui/toast"
import type { Main } from "../main"
import type { Build } from "../picture/build"
import type { Picture } from "../picture/picture"
import type { Playhead } from "../playback/playhead"
import type { Selection } from "../selection/selection"
import type { TimelineLink } from "../view/timeline-link"
import type { ViewState } from "../view/view-state"
import { liveProps, propEdits, setEdit, showProps } from "./live-props"
import { skippedSentence } from "./refusals"

export interface SourceEditsParts {
  id: string
  main: Main
  playhead: Playhead
  picture: Picture
  selection: Selection
  view: ViewState
  timeline: TimelineLink
  build: Build
}

type Batch = [edits: readonly EditorEdit[], coalesce?: string, label?: string]

const NO_HISTORY: UndoState = { canUndo: false, canRedo: false, steps: [], redoSteps: [], trimmed: false }

/**
 * The one way from the editor into the project's source: a batch of edits is one undo step. What a batch changes may
 * show already; if nothing of it is written, the source's own values come back.
 */
export function createSourceEdits(parts: SourceEditsParts) {
  const { id, main, playhead, picture, selection, view, timeline, build } = parts
  const [undoState, setUndoState] = createSignal(NO_HISTORY)
  /** Set while a scrub is under way: each of its batches stands for all before it. */
  let scrub: { latest?: Batch } | undefined

  async function refreshUndo(): Promise<void> {
    const state = await main.invoke("project:undo-state", id).catch(() => undefined)
    if (state) setUndoState(state)
  }

  /**
   * Writes a batch; gives nothing when nothing was written. Batches with the same `coalesce` that follow each other
   * closely make one step of history. Without a label the step is named by its edits.
   */
  async function edit(...batch: Batch): Promise<EditResult | undefined> {
    const [edits] = batch
    if (edits.length === 0) return undefined
    if (scrub) {
      scrub.latest = batch
      return undefined
    }
    const result = await write(batch)
    if (!result) putBack(edits)
    return result
  }

  async function write([batch, coalesce, label]: Batch): Promise<EditResult | undefined> {
    dropRenumbered(batch)
    try {
      const edits = resolvePartEdits(batch, picture.node)
      if (edits.length === 0) return undefined
      timeline.timeline()?.holdView()
      view.savedWith(edits)
      const result = await main.invoke("project:apply-edits", id, edits, { coalesce, label })
      if (result.skipped.length > 0) notify(skippedSentence(result.skipped), "error")
      void refreshUndo()
      if (!wroteSomething(result)) return undefined
      noteConstants(edits)
      return result
    } catch (error) {
      notify(errText(error), "error")
      return undefined
    }
  }

  /** When a part of a clip goes, the next one takes its address, and must not take its selection. */
  function dropRenumbered(batch: readonly EditorEdit[]): void {
    const isPart = (source: string) => partOf(source, picture.node) !== undefined
    const isRenumbering = batch.some(
      (edit) => (edit.kind === "remove" || edit.kind === "part-split") && isPart(edit.source),
    )
    if (isRenumbering) selection.setSelection(selection.sel().filter((source) => !isPart(source)))
  }

  /** The source now says what the inspector shows. No build follows that would tell. */
  function noteConstants(edits: readonly Edit[]): void {
    const defaults = picture.mount()?.host.inspectDefaults
    for (const edit of edits) if (edit.kind === "variable") defaults?.set(keyOf(edit), edit.value)
  }

  function putBack(edits: readonly EditorEdit[]): void {
    const host = picture.mount()?.host
    for (const edit of edits) {
      if (edit.kind === "variable") host?.inspect.get(keyOf(edit))?.[1](host.inspectDefaults.get(keyOf(edit)))
    }
    if (edits.some(({ kind }) => kind !== "variable")) void build.remount()
    else playhead.bump()
  }

  async function jump(by: number): Promise<void> {
    if (by === 0) return
    timeline.laneMemory.undoing()
    try {
      const hasJumped = await main.invoke("project:history-jump", id, by)
      if (!hasJumped) {
        timeline.laneMemory.undoFailed()
        notify(by > 0 ? "Nothing to redo" : "Nothing to undo")
      }
    } catch (error) {
      timeline.laneMemory.undoFailed()
      notify(errText(error), "error")
    }
    await refreshUndo()
  }

  return {
    undoState,
    refreshUndo,
    edit,

    /** From now on only the latest batch counts, and it waits for the end of the gesture. */
    holdEdits(): void {
      scrub = {}
    },
    async releaseEdits(): Promise<EditResult | undefined> {
      const latest = scrub?.latest
      scrub = undefined
      return latest && edit(...latest)
    },
    dropEdits(): void {
      const latest = scrub?.latest
      scrub = undefined
      if (latest) putBack(latest[0])
    },

    /** Shows and writes props of the element itself, animated or not. */
    async setProps(node: SceneNode, props: Props, coalesce?: string): Promise<EditResult | undefined> {
      if (!node.source) return undefined
      showProps(node, props)
      return edit(setEdit(node, props), coalesce)
    },
    liveProps: (node: SceneNode) => liveProps(picture, node),
    propEdits: (node: SceneNode, props: Props) => propEdits(picture, node, props),
    /** Shows and writes props at the playhead: an animated one gets a key. */
    writeProps(node: SceneNode, props: Props, coalesce?: string, label?: string): Promise<EditResult | undefined> {
      return edit(propEdits(picture, node, props), coalesce, label)
    },
    /** Shows and writes the value of an `@inspect` constant, by its "<file>:<name>". */
    async setInspect(key: string, value: unknown): Promise<void> {
      const host = picture.mount()?.host
      if (!host) return
      host.inspect.get(key)?.[1](value)
      playhead.bump()
      const at = key.lastIndexOf(":")
      await edit([{ kind: "variable", file: key.slice(0, at), name: key.slice(at + 1), value }], `var:${key}`)
    },

    /** Goes through history by so many steps, back when negative. */
    jump,
    undo: (redo = false) => jump(redo ? 1 : -1),
  }
}

const keyOf = ({ file, name }: VariableEdit) => `${file}:${name}`

/** A batch that only moved what the editor keeps beside the source writes no file and is refused nothing. */
export function wroteSomething({ skipped, files }: EditResult): boolean {
  return skipped.length === 0 || files.length > 0
}
