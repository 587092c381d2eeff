/*
 * Changes the work area through one edit gesture: each move works out both ends from where they
 * stood at the press, and the release commits or cancels. Clearing goes through a plain property
 * edit instead.
 */
import { clamp, round } from "../../../../../shared/numbers"
import { near } from "../../../cuts/clips/timed"
import type { SourceEdits } from "../../../project/edits/source-edits"
import type { Picture } from "../../../project/picture/picture"
import { track } from "../../../ui/pointer-drag"
import type { Timeline } from "../../timeline"

export type WorkAreaPart = "start" | "end" | "whole"

/** Moves the part of the scene that plays and is exported, or one of its ends. */
export function dragWorkArea({ project, viewport }: Timeline, press: PointerEvent, part: WorkAreaPart): void {
  const { source } = project.picture.scene() ?? {}
  if (!source) return
  const [start, end] = project.picture.workarea()
  const length = project.picture.duration()
  // The shortest work area: neither end can be dragged closer to the other than one frame.
  const frame = 1 / project.picture.fps()
  const gesture = project.edits.begin()
  let now: readonly [number, number] = [start, end]
  track(
    ({ clientX }) => {
      const by = (clientX - press.clientX) / viewport.zoom()
      if (part === "whole") {
        // Both ends take the same shift, so the length holds: with 2 to 5 in a scene of 8, it
        // stays between -2 and 3.
        const moved = clamp(by, -start, length - end)
        now = [start + moved, end + moved]
      }
      if (part === "start") now = [clamp(start + by, 0, end - frame), end]
      if (part === "end") now = [start, clamp(end + by, start + frame, length)]
      // Snapped after clamping, so what is written lies on frames.
      now = [project.picture.snap(now[0]), project.picture.snap(now[1])]
      // One that reaches to the end grows with the scene.
      const workarea = [now[0], near(now[1], length) ? 0 : now[1]].map((time) => round(time))
      gesture.change([{ kind: "set", source, props: { workarea } }])
    },
    () => {
      // A drag that comes back to where it began leaves no edit.
      if (now[0] === start && now[1] === end) gesture.cancel()
      else void gesture.commit("Set workarea")
    },
    () => gesture.cancel(),
  )
}

/** The whole scene plays again. */
export function clearWorkArea(picture: Picture, edits: SourceEdits): void {
  const scene = picture.scene()
  // Without a work area there is nothing to write.
  if (scene?.props.workarea) void edits.setProps(scene, { workarea: undefined })
}
