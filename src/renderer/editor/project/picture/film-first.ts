// A window that opens with a film shows its picture before all that stands around it: to make both at once would take
// twice as long until there is something to see.

import { createSignal, untrack } from "solid-js"

/** A film that takes longer, or doesn't run, holds up nothing. */
const LONGEST_MS = 400

const [isComing, setComing] = createSignal(false)

/** Whether the window's first film has yet to show itself. */
export const filmIsComing = isComing

export function putFilmFirst(): void {
  setComing(true)
  setTimeout(setComing, LONGEST_MS, false)
}

/** Told with each frame in which the whole picture is: the first of them is on its way before all else begins. */
export function filmIsShown(): void {
  if (untrack(isComing)) setTimeout(setComing, 0, false)
}
