import { fadesOf } from "../../actions/cutting/crossfade"
import { type FadePhase, planFade } from "../../cuts/sound/fades"
import type { Clip } from "../../lanes/tracks"
import { dragPlan } from "../gestures/drag-plan"
import { selectIfOther } from "../gestures/selecting/selecting"
import { timeText } from "../gestures/texts"
import type { Timeline } from "../timeline"

/** A fade as long as it is drawn. */
export interface DrawnFade {
  phase: FadePhase
  /** Of the scene. */
  seconds: number
}

/** Fades a clip's sound in or out over so much as the handle is drawn inwards. Back in its corner there is no fade. */
export function dragFade(
  timeline: Timeline,
  press: PointerEvent,
  pressed: Clip,
  { phase, seconds: from }: DrawnFade,
  show: (fade: DrawnFade | null) => void,
): void {
  if (press.button !== 0) return
  press.stopPropagation()
  const { clips, fps } = timeline.lanes.model()
  const { source } = pressed.node
  const clip = clips.find((each) => source !== undefined && each.source === source)
  if (!clip) return
  selectIfOther(timeline.project.selection, pressed)
  const fades = fadesOf(timeline.project.picture)
  const name = phase === "in" ? "Fade in" : "Fade out"
  dragPlan(timeline, press, {
    label: name,
    plan(seconds) {
      const plan = planFade(clip, phase, from + (phase === "in" ? seconds : -seconds), fps, fades)
      show({ phase, seconds: plan.delta })
      return plan
    },
    describe: ({ delta }) => [`${name} ${timeText(timeline.project.picture, delta)}`],
    done: () => show(null),
  })
}
