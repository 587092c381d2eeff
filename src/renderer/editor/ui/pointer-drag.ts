import { takeEscape } from "./escape"

/**
 * Follows the pointer on the whole window from a press until its release. With `cancel`, Escape ends it there; so does
 * a system that takes the pointer away. Without, that counts as the release.
 */
export function track(
  move: (event: PointerEvent) => void,
  release: (event: PointerEvent) => void,
  cancel?: () => void,
): void {
  const following = new AbortController()
  const { signal } = following
  const end = () => {
    following.abort()
    giveBack?.()
  }
  const stop = () => {
    end()
    cancel!()
  }
  const drop = (event: PointerEvent) => {
    end()
    release(event)
  }
  const giveBack = cancel && takeEscape(stop)
  addEventListener("pointermove", move, { signal })
  addEventListener("pointerup", drop, { signal })
  addEventListener("pointercancel", cancel ? stop : drop, { signal })
}
