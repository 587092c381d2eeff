/*
 * Drags one end of a clip as a trim, ripple, roll or stretch. The kind, the clip across the cut
 * and the snap targets are settled at the press; each move then snaps the edge, rounds to frames
 * and asks the planner for that kind. The text is read back from the plan, so it follows what the
 * planner made of the distance. A press that doesn't move selects an edit point instead.
 */
import { selectPoint } from "../../actions/cutting/trim"
import { acrossCut } from "../../cuts/clips/neighbours"
import { type Ctx, type Edge, edgeTime, lengthOf, type Timed } from "../../cuts/clips/timed"
import type { Plan } from "../../cuts/plan/plan"
import type { PointKind } from "../../cuts/trim/edit-points"
import { planStretch } from "../../cuts/trim/slip-slide"
import { planRipple, planRoll, planTrim } from "../../cuts/trim/trim"
import type { TrimKind } from "../../lanes/tools"
import type { Clip } from "../../lanes/tracks"
import type { EditorProject } from "../../project/editor-project"
import type { Picture } from "../../project/picture/picture"
import type { Timeline } from "../timeline"
import { dragPlan } from "./drag-plan"
import { hasMod } from "./pointer"
import { selectIfOther } from "./selecting/selecting"
import { isSnapping, sceneTargets, snapTimes } from "./snapping"
import { offsetText, timeText } from "./texts"

const LABELS: Record<TrimKind, string> = {
  trim: "Trim clip",
  ripple: "Ripple edit",
  roll: "Rolling edit",
  stretch: "Rate stretch",
}

/** Drags one end of a clip. A click makes it an edit point. */
export function dragEdge(timeline: Timeline, press: PointerEvent, pressed: Clip, edge: Edge, asked: TrimKind): void {
  const ctx = timeline.lanes.model()
  const { source } = pressed.node
  const clip = ctx.clips.find((each) => source !== undefined && each.source === source)
  if (!clip) return
  selectIfOther(timeline.project.selection, pressed)
  const across = asked === "roll" ? acrossCut(ctx.clips, clip, edge) : undefined
  // A roll needs a clip on the other side of the cut. Without one it goes on as a plain trim, also
  // in its label and its snapping.
  const kind = asked === "roll" && !across ? "trim" : asked
  const base = edgeTime(clip, edge)
  const targets = targetsFor(timeline.project, ctx, [clip, across])

  dragPlan(timeline, press, {
    label: LABELS[kind],
    plan(seconds, event) {
      // For another trim than a plain one the modifier chose it, and says nothing of snapping.
      const snaps = kind === "trim" ? isSnapping(event) : isSnapping(event) !== hasMod(event)
      const snapped = snaps ? snapTimes([base + seconds], targets, timeline.viewport.zoom()) : { by: 0, line: null }
      timeline.marks.setSnapLine(snapped.line)
      // Rounding comes after snapping, so the edge moves by whole frames even if the target lies
      // between two: at 25 fps, 1.03 s plus a snap of 0.02 s is 26.25 frames, which becomes 26, or
      // 1.04 s.
      const by = Math.round((seconds + snapped.by) * ctx.fps) / ctx.fps
      return planEdge(ctx, clip, across, edge, kind, by)
    },
    describe: (plan) => linesOf(timeline.project.picture, clip, edge, kind, plan),
    click(event) {
      if (kind === "stretch" || source === undefined) return
      // Keeps the kind that was asked for, so a roll that would drag as a trim is still stored as
      // a roll.
      selectPoint(timeline.project, { source, edge, kind: asked as PointKind }, event.shiftKey)
    },
  })
}

function planEdge(ctx: Ctx, clip: Timed, across: Timed | undefined, edge: Edge, kind: TrimKind, by: number): Plan {
  if (kind === "ripple") return planRipple(ctx, clip, edge, by)
  if (kind === "stretch") return planStretch(ctx, clip, edge, by)
  if (kind !== "roll" || !across) return planTrim(ctx, clip, edge, by)
  // planRoll takes the clip before the cut first. At an out edge that is the dragged clip, at an
  // in edge the one across.
  return edge === "out" ? planRoll(ctx, clip, across, by) : planRoll(ctx, across, clip, by)
}

function targetsFor(project: EditorProject, { clips }: Ctx, moving: readonly (Timed | undefined)[]): Float64Array {
  const times = sceneTargets(project)
  // The clips that move are left out, or the edge would snap to where it already is.
  for (const clip of clips) if (!moving.includes(clip)) times.push(clip.start, clip.end)
  // A typed array sorts by value; the default sort of a plain array would put 10 before 9.
  return Float64Array.from(times).sort()
}

function linesOf(picture: Picture, clip: Timed, edge: Edge, kind: TrimKind, { delta, edits }: Plan): string[] {
  const offset = offsetText(picture, delta)
  if (kind === "roll") return [offset, `Edit ${timeText(picture, edgeTime(clip, edge) + delta)}`]
  // Moving the start later shortens the clip: with a delta of 1 s, a clip of 5 s becomes 4 s at
  // its in edge and 6 s at its out edge.
  const length = lengthOf(clip) + (edge === "in" ? -delta : delta)
  const lines = [offset, `Duration ${timeText(picture, length)}`]
  if (kind !== "stretch") return lines
  const set = edits.find((edit) => edit.kind === "set" && edit.source === clip.source)
  const props = set?.kind === "set" ? set.props : undefined
  // A playbackRate that is present but undefined counts as 1. If the plan doesn't set it, the clip
  // keeps its own rate.
  const rate = props && "playbackRate" in props ? ((props.playbackRate as number | undefined) ?? 1) : clip.rate
  // Keeps one decimal: a rate of 4/3 gives 1333 / 10, shown as 133.3%.
  return [...lines, `Speed ${Math.round(rate * 1000) / 10}%`]
}
