/*
 * Makes one gallery entry for each mode in the blend table, so a mode added there is shown too.
 */
import { node } from "../../../scene/test-tree"
import { BLEND_MODES } from "../../layer/blend"
import type { Entry } from "../gallery"

export const blending: Entry[] = [...BLEND_MODES.keys()].map((blendMode) => ({
  name: String(blendMode),
  // The rect comes later to blend with the photo, and leaves 120 pixels bare either side.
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
