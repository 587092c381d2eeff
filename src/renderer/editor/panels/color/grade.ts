// The colour grade of the clip at work: what it says at the playhead, and how it is changed.

import { keyframed } from "../../../../runtime/animation/keyframes"
import { LOOKS, MASK_VIEWS } from "../../../../runtime/grade/choices"
import { curvePoints, HUE_CURVES, TONE_CURVES } from "../../../../runtime/grade/curves"
import { GRADE_NUMBER, gradeNumber } from "../../../../runtime/grade/numbers"
import { GRADE_SECTIONS, type GradeSectionId, isSectionOn } from "../../../../runtime/grade/sections"
import type { Props, SceneNode } from "../../../../runtime/scene/node"
import { inTurn } from "../../actions/in-turn"
import { beginValues } from "../../actions/selection/begin-values"
import { clipAtWork } from "../../actions/selection/clip-at-work"
import { GRADABLE } from "../../elements/effects/fitting"
import { keyAt, paramOf, planKeyAt } from "../../lanes/keyframes/param-edits"
import type { EditorProject } from "../../project/editor-project"
import type { SourceEdits } from "../../project/edits/source-edits"
import type { Picture } from "../../project/picture/picture"
import type { KeyCtl } from "../../ui/fields/key-toggle"
import { setOnce, type ValueGesture } from "../../ui/fields/value-gesture"

export interface GradeTarget {
  clip: SceneNode
  grade?: SceneNode
}

export interface Graded extends GradeTarget {
  grade: SceneNode
}

export const isGraded = (target: GradeTarget | undefined): target is Graded => target?.grade !== undefined

export const clipToGrade = (project: EditorProject) => clipAtWork(project, ({ tag }) => GRADABLE.has(tag))

export function gradeTarget(project: EditorProject, clip = clipToGrade(project)): GradeTarget | undefined {
  project.picture.content()
  if (!clip?.source || !project.picture.playedSpan(clip)) return undefined
  return { clip, grade: clip.childrenOf("colorGrade")[0] }
}

/** What the grade says at the playhead. Only one with keyframes depends on that. */
export function gradeProps(picture: Picture, { clip, grade }: Graded): Readonly<Props> {
  const local = grade.childrenOf("keyframeTrack").length > 0 ? picture.playheadOn(clip).local : 0
  return { ...keyframed(grade, local) }
}

export const addGrade = (edits: SourceEdits, { clip }: GradeTarget) =>
  edits.writeTo(clip, [{ kind: "insert", parent: clip.source!, tag: "colorGrade" }], "Add Color Grade")

/** Whether a prop of the grade has keyframes, and one at the playhead. */
export function gradeKeyState(picture: Picture, { clip, grade }: Graded, prop: string): KeyCtl["state"] {
  const param = paramOf(grade, { prop })
  if (!param.track) return "none"
  return keyAt(param, picture.playheadOn(clip)) ? "key" : "track"
}

/** Adds a keyframe of what a number is at the playhead, or removes the one that is there. */
export function toggleGradeKey(project: EditorProject, prop: string) {
  const toggle = inTurn(() => {
    const target = gradeTarget(project)
    if (!isGraded(target)) return undefined
    const value = gradeNumber(gradeProps(project.picture, target), prop)
    const plan = planKeyAt(paramOf(target.grade, { prop }), project.picture.playheadOn(target.clip), value)
    return plan && project.edits.writeTo(target.clip, plan.edits, plan.label)
  })
  return toggle(project)
}

/** Takes hold of values of the grade. What ends as it began is no change. */
export function beginGrade(project: EditorProject, target: Graded, label: string): ValueGesture<Readonly<Props>> {
  const before = gradeProps(project.picture, target)
  const gesture = beginValues(project, target.clip, target.grade, label)
  let isChanged = false
  return {
    set(values) {
      isChanged = Object.keys(values).some((prop) => said(values, prop) !== said(before, prop))
      gesture.set(written(target.grade, values))
    },
    done: () => (isChanged ? gesture.done() : gesture.cancel()),
    cancel: gesture.cancel,
  }
}

/** Sets values in one go. An absent one goes back to what counts anyway. */
export const setGrade = (project: EditorProject, { clip, grade }: Graded, values: Readonly<Props>, label: string) =>
  setOnce(() => beginValues(project, clip, grade, label), written(grade, values))

/** What the grade makes of a prop, to compare. */
const said = (props: Readonly<Props>, prop: string) =>
  JSON.stringify(GRADE_NUMBER.has(prop) ? gradeNumber(props, prop) : curvePoints(props, prop))

/** A keyframe has to say what an absent prop does without words. */
function written(grade: SceneNode, values: Readonly<Props>): Props {
  const isAnimated = (prop: string) => paramOf(grade, { prop }).track !== undefined
  const entries = Object.entries(values)
  return Object.fromEntries(entries.map(([prop, value]) => [prop, value ?? (isAnimated(prop) ? neutral(prop) : value)]))
}

function neutral(prop: string): unknown {
  const is = (other: string) => other === prop
  if (TONE_CURVES.some(is)) return [[0, 0], [1, 1]] // biome-ignore format: short
  if (HUE_CURVES.some(is)) return []
  if (prop === "look") return LOOKS[0]
  return prop === "hslShowMask" ? MASK_VIEWS[0] : GRADE_NUMBER.get(prop)?.fallback
}

export function toggleSection(edits: SourceEdits, target: Graded, id: GradeSectionId) {
  const section = GRADE_SECTIONS.find((section) => section.id === id)!
  const turnsOn = !isSectionOn(target.grade.props, id)
  // What it is without a word needs no prop.
  const props = { [id]: turnsOn === section.on ? undefined : turnsOn }
  return setSwitch(edits, target, props, `Turn ${turnsOn ? "on" : "off"} ${section.title}`)
}

export function toggleGrade(edits: SourceEdits, target: Graded) {
  const { hidden } = target.grade.props
  return setSwitch(edits, target, { hidden: hidden ? undefined : true }, `Turn ${hidden ? "on" : "off"} Color Grade`)
}

async function setSwitch(edits: SourceEdits, { clip, grade }: Graded, props: Props, label: string) {
  const { source, keyed } = grade
  if (source) await edits.writeTo(clip, [{ kind: "set", source, props, keyed, literal: Object.keys(props) }], label)
}

const NO_WEBGPU =
  "WebGPU is not available here, so this grade does not show in the preview, and capture and export stop with this reason rather than ship the clip ungraded."

/** Why the grade doesn't show in the preview. */
export function gradeProblem(failure: string | null | undefined, hasWebGpu: boolean): string | undefined {
  return failure ?? (hasWebGpu ? undefined : NO_WEBGPU)
}
