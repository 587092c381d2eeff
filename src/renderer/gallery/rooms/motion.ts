// Each preset animation on its way in, and values on their way between two keyframes.
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"

/**
 * Each word is the type of an animation and the name of its picture.
 */
const PRESETS = "fade grow shrink blur slideLeft slideRight slideUp slideDown spin twist appearWord appearChar scramble"

/**
 * The value may be a number or a colour, whatever the property of the track takes.
 */
const key = (time: number, value: unknown, easing?: string) => node("keyframe", { time, value, easing })

export const motion: Entry[] = [
  ...PRESETS.split(" ").map((type) => ({
    name: type,
    // Words and letters take their time.
    time: type.startsWith("appear") ? 0.6 : 0.2,
    nodes: () => [
      node(
        "text",
        { x: 60, y: 90, fontSize: 64, fontWeight: 700, fill: "#ffffff" },
        "Moving in",
        node("animation", { type }),
      ),
    ],
  })),
  {
    name: "keyframes",
    // No time is given, so the picture is drawn at 1 s, halfway between the keyframes. At an even
    // pace x would be 190 and the rotation 45 degrees; how far the box is from 190 shows the
    // easing of x.
    nodes: () => [
      node(
        "rect",
        { y: 85, width: 100, height: 100, cornerRadius: 20 },
        node("keyframeTrack", { property: "x" }, key(0, 0, "easeOut"), key(2, 380)),
        node("keyframeTrack", { property: "rotation" }, key(0, 0), key(2, 90)),
        node("keyframeTrack", { property: "fill" }, key(0, "#ff0000"), key(2, "#0000ff")),
      ),
    ],
  },
]
