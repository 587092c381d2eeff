import { createSignal } from "solid-js"
import { near } from "../../cuts/clips/timed"
import { gapAt } from "../../cuts/time/gaps"
import type { EditPoint } from "../../cuts/trim/edit-points"
import { perProject } from "../../project/per-project"

/** An empty stretch of a lane, in seconds of the scene. */
interface Gap {
  lane: string
  start: number
  end: number
}

/** What is picked between clips: cuts and ends to trim, or a gap to close. None of it is kept. */
export const pickedOf = perProject(({ build, timeline }) => {
  const [editPoints, setEditPoints] = createSignal<readonly EditPoint[]>([])
  const [gap, setGap] = createSignal<Gap | null>(null)
  const isGap = ({ lane, start, end }: Gap) => {
    const view = timeline.view()
    const free = view ? gapAt(view.model(), lane, (start + end) / 2) : undefined
    return free !== undefined && near(free.start, start) && near(free.end, end)
  }
  // The source has changed: gaps may have moved, and clips may be gone.
  build.onMounted(({ world }, now) => {
    // The lanes of this build are known once all have heard of it.
    queueMicrotask(() => setGap((gap) => gap && (isGap(gap) ? gap : null)))
    const stands = ({ source }: EditPoint) => now(source) === source && world.bySource(source) !== undefined
    if (!editPoints().every(stands)) setEditPoints(editPoints().filter(stands))
  })
  return { editPoints, setEditPoints, gap, setGap }
})
