import { createEffect, onCleanup } from "solid-js"
import type { Picture } from "../picture/picture"
import type { Playhead } from "./playhead"

/** Whoever rests somewhere may play on from there. */
const RESTS_MS = 150

/** Has what plays from the playhead on loaded while that rests, so that it is heard from its first moment. */
export function createStandBy(
  { time, playing }: Pick<Playhead, "time" | "playing">,
  { mount, scene, timing }: Pick<Picture, "mount" | "scene" | "timing">,
): void {
  createEffect(() => {
    if (playing()) return
    timing()
    const from = time()
    const [shown, current] = [mount(), scene()]
    if (!shown || !current) return
    const waiting = setTimeout(() => shown.media.standBy(current, from, shown.spans()), RESTS_MS)
    onCleanup(() => clearTimeout(waiting))
  })
}
