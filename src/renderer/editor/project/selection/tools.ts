import { createSignal } from "solid-js"

/** An edge of a clip that trimming works on. */
export interface EditPoint {
  /** The clip's address. */
  source: string
}

/** An empty stretch of a lane, in seconds of the scene. */
export interface Gap {
  lane: string
  start: number
  end: number
}

export type Tools = ReturnType<typeof createTools>

/** The tool in hand, and what it has picked on the timeline. None of it is kept. */
export function createTools() {
  const [tool, setTool] = createSignal("move")
  /** Space is held down: the Hand tool, for as long as it is. */
  const [spaceHand, setSpaceHand] = createSignal(false)
  const [editPoints, setEditPoints] = createSignal<readonly EditPoint[]>([])
  const [gap, setGap] = createSignal<Gap | null>(null)
  /** The last press was on the timeline, so the arrow keys go by frames. */
  const [timelineFocus, setTimelineFocus] = createSignal(false)

  return {
    tool,
    setTool,
    spaceHand,
    setSpaceHand,
    editPoints,
    setEditPoints,
    gap,
    setGap,
    timelineFocus,
    setTimelineFocus,
    /** The source has changed: gaps may have moved, and clips may be gone. */
    keepPicked(stands: (source: string) => boolean): void {
      setGap(null)
      const isLive = ({ source }: EditPoint) => stands(source)
      if (!editPoints().every(isLive)) setEditPoints(editPoints().filter(isLive))
    },
  }
}
