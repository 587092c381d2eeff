/*
 * Turns a press on a clip's body into a slip or a slide. The pressed clip is looked up in the
 * model once, and dragPlan then calls back with the pointer's distance in seconds, which is
 * rounded to frames and given to a planner. The trim view and the text beside the pointer are
 * built from the delta in the resulting plan, not from the distance, so both show what would be
 * written.
 */
import type { SourceFile } from "../../../host/media/sources"
import { neighbours } from "../../cuts/clips/neighbours"
import { type Ctx, sourceAt, speedOf, type Timed } from "../../cuts/clips/timed"
import { planSlide, planSlip } from "../../cuts/trim/slip-slide"
import type { Clip } from "../../lanes/tracks"
import type { Picture } from "../../project/picture/picture"
import type { TrimFrame, TrimView } from "../state/marks"
import type { Timeline } from "../timeline"
import { dragPlan } from "./drag-plan"
import { selectIfOther } from "./selecting/selecting"
import { offsetText, timeText } from "./texts"

/** A slip shows other media in the clip's place; a slide moves the clip between its neighbours. */
export function dragBody(timeline: Timeline, press: PointerEvent, pressed: Clip, tool: "slip" | "slide"): void {
  const ctx = timeline.lanes.model()
  const { source } = pressed.node
  // Matched by source, not by identity. A clip without a source matches nothing, and then no drag
  // starts.
  const clip = ctx.clips.find((each) => source !== undefined && each.source === source)
  if (!clip) return
  // At 25 fps, 0.07 s is 1.75 frames, which rounds to 2 and gives 0.08 s.
  const onFrames = (seconds: number) => Math.round(seconds * ctx.fps) / ctx.fps
  const isSlip = tool === "slip"
  selectIfOther(timeline.project.selection, pressed)

  dragPlan(timeline, press, {
    label: isSlip ? "Slip clip" : "Slide clip",
    plan(seconds) {
      // A slip counts in seconds of media: at speed 2, dragging 0.08 s to the right asks for -0.16
      // s.
      const by = onFrames(seconds)
      // The media follows the pointer.
      const plan = isSlip ? planSlip(ctx, clip, -by * speedOf(clip)) : planSlide(ctx, clip, by)
      timeline.marks.setTrimView(trimView(timeline.project.picture, ctx, clip, isSlip, plan.delta))
      return plan
    },
    describe({ delta }) {
      const offset = offsetText(timeline.project.picture, delta)
      if (!isSlip) return [offset, `In ${timeText(timeline.project.picture, clip.start + delta)}`]
      // The end itself is no longer shown, so the last frame starts one frame before it: at 25
      // fps, a clip that ends at 10 s is read at 9.96 s.
      const last = sourceAt(clip, clip.end - 1 / ctx.fps)
      return [
        offset,
        `In ${timeText(timeline.project.picture, clip.sourceIn + delta)}`,
        `Out ${timeText(timeline.project.picture, last + delta)}`,
      ]
    },
    end: () => timeline.marks.setTrimView(null),
  })
}

/** The frames on both sides of the clip's cuts, for a video. */
function trimView(picture: Picture, ctx: Ctx, clip: Timed, isSlip: boolean, by: number): TrimView | null {
  const fileOf = ({ source }: Timed): SourceFile | undefined => {
    const src = source === undefined ? undefined : picture.node(source)?.props.src
    return typeof src === "string" ? picture.mount()?.media.resolve(src) : undefined
  }
  const file = clip.tag === "video" ? fileOf(clip) : undefined
  if (!file) return null
  // One of the two is always 0. A slip shifts the times read in the clip's own media; a slide
  // leaves those and shifts the times read in its neighbours.
  const [slip, slide] = isSlip ? [by, 0] : [0, by]
  const frame = 1 / ctx.fps
  const { prev, next } = neighbours(ctx.clips, clip)
  const hasPicture = (other: Timed) => other.tag === "video"
  // Takes the first video on each side. Without one, the frame keeps its label but has no file,
  // and its time is 0.
  const [before, after] = [prev.find(hasPicture), next.find(hasPicture)]
  const beside = (label: string, other: Timed | undefined, time: (other: Timed) => number): TrimFrame => ({
    label,
    ...(other && { file: fileOf(other) }),
    time: other ? time(other) : 0,
  })
  return {
    title: `${isSlip ? "Slip" : "Slide"} ${offsetText(picture, by)}`,
    frames: [
      beside("Out", before, (other) => sourceAt(other, other.end + slide - frame)),
      { label: "In", file, time: clip.sourceIn + slip },
      { label: "Out", file, time: sourceAt(clip, clip.end - frame) + slip },
      beside("In", after, (other) => sourceAt(other, other.start + slide)),
    ],
  }
}
