/*
 * Draws a gradient from white over orange to dark blue across the middle half of the photo, once
 * for each blend mode in the renderer's table, with 120 pixels of plain photo left on either side
 * to compare with.
 */
import { BLEND_MODES } from "../../../runtime/draw/layer/blend"
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"

export const blending: Entry[] = [...BLEND_MODES.keys()].map((blendMode) => ({
  name: String(blendMode),
  nodes: () => [
    node("image", { src: "photo.jpg", width: 480, height: 270 }),
    node(
      "rect",
      { x: 120, width: 240, height: 270, blendMode },
      node(
        "linearGradientPaint",
        { rotation: 90 },
        node("colorStop", { offset: 0, color: "#ffffff" }),
        node("colorStop", { offset: 0.5, color: "#dd6b20" }),
        node("colorStop", { offset: 1, color: "#1a365d" }),
      ),
    ),
  ],
}))
