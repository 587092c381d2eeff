// What the buttons and menus of Effect Controls do to the current row, and to the keyframes that are selected.

import type { Edit } from "../../../../shared/source/edits"
import { inTurn } from "../../actions/in-turn"
import { INTERPOLATIONS, type InterpolationId, interpolationOf } from "../../lanes/keyframes/curves"
import { keyTime, planClearKeys } from "../../lanes/keyframes/key-edits"
import { neighbourKey } from "../../lanes/keyframes/key-rows"
import {
  type At,
  planClearSection,
  planEasing,
  planKeyAt,
  planResetParam,
  planResetSection,
  planStopwatch,
  planToggleEffect,
} from "../../lanes/keyframes/param-edits"
import type { EditorProject } from "../../project/editor-project"
import { activeRow, toggleGraph } from "./panel-state"
import { currentRow, type Row, type ShownClip, selectedKeys, shownClip, valueAt } from "./shown-clip"

interface Current {
  shown: ShownClip
  row: Row
  at: At
  /** Of the row, at the playhead. */
  value: unknown
}

function current(project: EditorProject, key = activeRow()): Current | undefined {
  const shown = shownClip(project)
  const row = currentRow(shown, key)
  if (!shown || !row) return undefined
  const at = project.picture.playheadOn(shown.clip)
  return { shown, row, at, value: valueAt(row.param, () => at) }
}

export const hasRow = (project: EditorProject) => current(project) !== undefined
export const isAnimated = (project: EditorProject) => current(project)?.row.param.track !== undefined
export const isAnimatable = (project: EditorProject) => current(project)?.row.param.def.isAnimatable ?? false
/** Only what was added to a clip can be switched off or taken away. */
export const isAdded = (project: EditorProject) => current(project)?.row.section.isFixed === false

type Plan = (current: Current) => { edits: readonly Edit[]; label: string } | undefined

/** Each works on what the last one made, and on the row that was the current one when it was asked for. */
const writes = (plan: Plan) => (project: EditorProject) => {
  const key = activeRow()
  const write = inTurn(() => {
    const now = current(project, key)
    const planned = now && plan(now)
    return planned && project.edits.writeTo(now.shown.clip, planned.edits, planned.label)
  })
  return write(project)
}

export const toggleKey = writes(({ row: { param }, at, value }) => param.track && planKeyAt(param, at, value))

export const toggleStopwatch = writes(({ row: { param }, at, value }) => ({
  edits: param.def.isAnimatable ? planStopwatch(param, at, value) : [],
  label: param.track ? "Turn off animation" : "Turn on animation",
}))

export const resetRow = writes(({ row, at }) => ({ edits: planResetParam(row.param, at), label: "Reset parameter" }))

export const resetSection = writes(({ row, at }) => ({
  edits: planResetSection(row.section, at),
  label: "Reset effect",
}))

export const toggleEffect = writes(({ row }) => ({ edits: planToggleEffect(row.section), label: "Toggle effect" }))

export const clearSection = writes(({ row }) => ({ edits: planClearSection(row.section), label: "Clear effect" }))

export function toggleRowGraph(project: EditorProject): void {
  const now = current(project)
  if (now?.row.param.track) toggleGraph(now.shown.clip, now.row.key)
}

/** When, in the scene, the row's next keyframe on that side of the playhead is. */
export function nextKeyTime({ picture, playhead }: EditorProject, { clip }: ShownClip, { param }: Row, step: 1 | -1) {
  const times = param.keys.flatMap((key) => picture.sceneTimeOfLocal(clip, keyTime(key)) ?? [])
  return neighbourKey(times, playhead.time(), step)
}

const keyAhead = (project: EditorProject, step: 1 | -1) => {
  const now = current(project)
  return now && nextKeyTime(project, now.shown, now.row, step)
}

export const canStep = (project: EditorProject, step: 1 | -1) => keyAhead(project, step) !== undefined

export function stepKey(project: EditorProject, step: 1 | -1): void {
  const time = keyAhead(project, step)
  if (time !== undefined) project.playback.setTime(time)
}

function keysAtWork(project: EditorProject) {
  const shown = shownClip(project)
  return { shown, keys: shown ? selectedKeys(project.selection, shown) : [] }
}

export const hasKeys = (project: EditorProject) => keysAtWork(project).keys.length > 0

/** The kind that all selected keyframes are of. */
export function sharedInterpolation(project: EditorProject): InterpolationId | undefined {
  const kinds = new Set(keysAtWork(project).keys.map(({ props }) => interpolationOf(props.easing)))
  return kinds.size === 1 ? [...kinds][0] : undefined
}

export function setInterpolation(project: EditorProject, id: InterpolationId) {
  const { shown, keys } = keysAtWork(project)
  const easing = INTERPOLATIONS.find((kind) => kind.id === id)?.easing
  return shown && project.edits.writeTo(shown.clip, planEasing(keys, easing), "Set keyframe interpolation")
}

export function clearKeys(project: EditorProject) {
  const { shown, keys } = keysAtWork(project)
  if (!shown || keys.length === 0) return undefined
  // The clip stays at work once its keyframes are gone.
  project.selection.select(shown.clip.source)
  return project.edits.writeTo(shown.clip, planClearKeys(keys), keys.length > 1 ? "Clear keyframes" : "Clear keyframe")
}
