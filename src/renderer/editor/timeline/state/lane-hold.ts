import { createMemo, createSignal, untrack } from "solid-js"
import type { EditResult } from "../../../../shared/source/edits"
import type { Build } from "../../project/picture/build"

export interface LaneHold {
  release(): void
  /** Releases once what was written is on show, or right away when nothing was; resolves then. */
  releaseWith(written: Promise<EditResult | undefined>): Promise<void>
}

/** A hidden window draws no frames. */
const NO_FRAME_MS = 50

/** A build that fails never comes on show. */
const LONGEST_BUILD_MS = 5000

/** Keeps the lanes as they are while a drag shows what it would do. There is one hold at a time. */
export function createLaneHolds({ onMounted }: Pick<Build, "onMounted">) {
  const [hold, setHold] = createSignal<LaneHold | null>(null)

  function begin(): LaneHold {
    let isReleased: () => void
    const released = new Promise<void>((resolve) => {
      isReleased = resolve
    })
    const own: LaneHold = {
      release() {
        if (hold() === own) setHold(null)
        isReleased()
      },
      async releaseWith(written) {
        // The picture comes first. Until it is on screen, the clips stand as they were dropped.
        const stopWaiting = onMounted(() => {
          requestAnimationFrame(() => setTimeout(own.release))
          setTimeout(own.release, NO_FRAME_MS)
        })
        const result = await written
        if (!result?.files.length) own.release()
        const waiting = setTimeout(own.release, LONGEST_BUILD_MS)
        await released
        clearTimeout(waiting)
        stopWaiting()
      },
    }
    const last = hold()
    setHold(own)
    last?.release()
    return own
  }

  return {
    begin,
    isHeld: createMemo(() => hold() !== null),
    release: () => untrack(hold)?.release(),
  }
}
