import { type Accessor, createSignal } from "solid-js"
import type { EditPoint } from "../../cuts/trim/edit-points"

/** An empty stretch of a lane, in seconds of the scene. */
export interface Gap {
  lane: string
  start: number
  end: number
}

/** The tool in hand, and what it has picked on the timeline. None of it is kept. */
export interface Tools {
  tool: Accessor<string>
  setTool(tool: string): void
  /** Space is held down: the Hand tool, for as long as it is. */
  spaceHand: Accessor<boolean>
  setSpaceHand(isHeld: boolean): void
  editPoints: Accessor<readonly EditPoint[]>
  setEditPoints(points: readonly EditPoint[]): void
  gap: Accessor<Gap | null>
  setGap(gap: Gap | null): void
}

export function createTools() {
  const [tool, setTool] = createSignal("move")
  const [spaceHand, setSpaceHand] = createSignal(false)
  const [editPoints, setEditPoints] = createSignal<readonly EditPoint[]>([])
  const [gap, setGap] = createSignal<Gap | null>(null)

  return {
    tool,
    setTool: (tool: string) => void setTool(tool),
    spaceHand,
    setSpaceHand: (isHeld: boolean) => void setSpaceHand(isHeld),
    editPoints,
    setEditPoints: (points: readonly EditPoint[]) => void setEditPoints(points),
    gap,
    setGap: (gap: Gap | null) => void setGap(gap),
    /** The source has changed: gaps may have moved, and clips may be gone. */
    keepPicked(stands: (source: string) => boolean): void {
      setGap(null)
      const isLive = ({ source }: EditPoint) => stands(source)
      if (!editPoints().every(isLive)) setEditPoints(editPoints().filter(isLive))
    },
  }
}
