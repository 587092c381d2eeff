/*
 * Builds gallery entries that each hold one moment of a cut from a photo to a bordered box, where
 * the list varies the kind of transition and the second that is drawn.
 */
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"

const FULL = { width: 480, height: 270 }

/** Two clips that meet at second 2, with a title over both. */
function cut(name: string, type: string | undefined, time = 2): Entry {
  return {
    name,
    time,
    // The small box runs from 1 to 3, so it is there at each time used below, from 1.75 to 2.5.
    nodes: () => [
      node(
        "sequence",
        {},
        node("image", { ...FULL, end: 2, src: "photo.jpg", transition: { type, duration: 1 } }),
        node("rect", { ...FULL, start: 2, end: 4, fill: "#2c5282" }, node("stroke", { color: "#ecc94b", width: 20 })),
        node("rect", { x: 20, y: 20, width: 80, height: 20, start: 1, end: 3, fill: "#ffffff" }),
      ),
    ],
  }
}

export const transitions: Entry[] = [
  { ...cut("dissolve", undefined), isReference: true },
  cut("fadeToBlack, before", "fadeToBlack", 1.75),
  cut("fadeToBlack", "fadeToBlack"),
  cut("fadeToWhite, after", "fadeToWhite", 2.25),
  cut("slideFromLeft", "slideFromLeft"),
  cut("slideFromRight", "slideFromRight"),
  cut("after the transition", "dissolve", 2.5),
]
