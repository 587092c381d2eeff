// What Effect Controls shows: one clip, with all that can be set of it over time.

import { keyframed } from "../../../../runtime/animation/keyframes"
import { CutPart, type SceneNode } from "../../../../runtime/scene/node"
import { clipAtWork } from "../../actions/selection/clip-at-work"
import { readProp } from "../../elements/params/prop-rules"
import { rowKey, type Section, sectionsOf } from "../../elements/params/sections"
import { type At, keysOn, type Param, paramOf } from "../../lanes/keyframes/param-edits"
import type { EditorProject } from "../../project/editor-project"
import type { Selection } from "../../project/selection/selection"

export interface ShownClip {
  clip: SceneNode
  /** In seconds of the scene. */
  span: readonly [start: number, end: number]
  sections: readonly Section[]
  /** All parameters by their keys, as they stand below each other. */
  rows: ReadonlyMap<string, Row>
}

export interface Row {
  key: string
  section: Section
  param: Param
}

export const clipToShow = (project: EditorProject) => clipAtWork(project, () => true)

export function shownClip(project: EditorProject, clip = clipToShow(project)): ShownClip | undefined {
  project.picture.content()
  const span = clip && project.picture.playedSpan(clip)
  if (!span || clip.tag === "scene") return undefined
  const sections = sectionsOf(clip)
  if (sections.length === 0) return undefined
  const rows = sections.flatMap((section) =>
    section.params.map((def): Row => ({ key: rowKey(section, def), section, param: paramOf(section.owner, def) })),
  )
  return { clip, span, sections, rows: new Map(rows.map((row) => [row.key, row])) }
}

/** The row of that key, or else the first one with keyframes. */
export function currentRow(shown: ShownClip | undefined, key: string | undefined): Row | undefined {
  const rows = [...(shown?.rows.values() ?? [])]
  return shown?.rows.get(key ?? "") ?? rows.find(({ param }) => param.track) ?? rows[0]
}

/** A parameter's value as the picture has it. Only where there are keyframes does it depend on the playhead. */
export function valueAt({ owner, def, track }: Param, at: () => At): unknown {
  const isAnimated = track || (def.read && owner.childrenOf("keyframeTrack").length > 0)
  return readProp(def, def.prop, isAnimated ? keyframed(owner, at().local) : owner.props) ?? def.fallback
}

/** The selected keyframes that sit on the clip. The timeline can select some on others, too. */
export function selectedKeys(selection: Selection, { clip }: ShownClip): SceneNode[] {
  return keysOn(clip instanceof CutPart ? clip.cut : clip, selection.nodes())
}
