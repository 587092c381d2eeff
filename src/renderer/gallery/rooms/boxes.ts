// One of each element that draws something, but for text and captions, and what stands in for media that doesn't come.
import type { Props, SceneNode } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"

/**
 * Leaves a margin of 40 and 35 pixels in the usual scene of 480 by 270. The grey fill shows where
 * media doesn't cover its box: the portrait of 240 by 400, contained in 400 by 200, is 120 wide
 * and leaves 140 on each side.
 */
const FRAMED = { x: 40, y: 35, width: 400, height: 200, fill: "#4a5568" }

/**
 * The props of an entry come after the shared frame and win over it, which is how "rounded scene"
 * fills the whole scene. Nodes are made only when asked for, anew for each drawing.
 */
function box(name: string, tag: string, props: Props = {}, ...children: SceneNode[]): Entry {
  return { name, nodes: () => [node(tag, { ...FRAMED, ...props }, ...children)] }
}

export const boxes: Entry[] = [
  box("rect", "rect", { fill: "#dd6b20" }),
  { ...box("rounded", "rect", { fill: "#dd6b20", cornerRadius: 40 }), isReference: true },
  box("corners apart", "rect", { fill: "#dd6b20", cornerRadiusTopLeft: 300, cornerRadiusBottomRight: 60 }),
  box("image", "image", { src: "photo.jpg" }),
  box("image contain", "image", { src: "portrait.jpg", objectFit: "contain" }),
  box("image fill", "image", { src: "portrait.jpg", objectFit: "fill" }),
  box("image none", "image", { src: "photo.jpg", objectFit: "none", cornerRadius: 40 }),
  box("video", "video", { src: "clip.mp4", sourceIn: 2 }),
  box("lottie", "lottie", { src: "ring.json" }),
  box("html", "html"),
  {
    name: "surface",
    nodes: () => {
      const surface = node("surface", FRAMED)
      // The size has to be set before anything is drawn, because setting it clears a canvas.
      Object.assign(surface.element!, { width: 400, height: 200 })
      const ctx = surface.element!.getContext("2d") as CanvasRenderingContext2D
      ctx.fillStyle = "#38b2ac"
      // Only the left half is painted. The right half of the canvas stays transparent, so a
      // picture that is stretched or shifted can be told from a right one.
      ctx.fillRect(0, 0, 200, 200)
      return [surface]
    },
  },
  box("offline", "video", { src: "footage/missing.mp4" }),
  box("broken", "image", { src: "broken.jpg" }),
  box("still loading", "image", { src: "late.jpg" }),
  {
    name: "group",
    // The squares span 300 by 100 from the group's origin, so at 90, 85 the group sits in the
    // middle of the scene before it is turned.
    nodes: () => [
      node(
        "group",
        { x: 90, y: 85, rotation: 15, opacity: 0.8 },
        node("rect", { width: 100, height: 100, fill: "#dd6b20" }),
        node("rect", { x: 200, width: 100, height: 100, fill: "#38b2ac" }),
      ),
    ],
  },
  {
    name: "cut clip",
    time: 1.5,
    // With the ranges played one after the other, 1.5 s is half a second into the second one, so
    // the label in the picture should read 6.50 s.
    nodes: () => [
      node("video", {
        ...FRAMED,
        src: "clip.mp4",
        keep: [
          [0, 1],
          [6, 8],
        ],
      }),
    ],
  },
  {
    name: "adjustment layers",
    // The order matters: the filled square comes before both layers and the outlined one after
    // them. Both squares have the same frame, so the outline marks where the filled one would be
    // if the layers didn't scale and turn it.
    nodes: () => [
      node("rect", { x: 160, y: 85, width: 100, height: 100, fill: "#dd6b20" }),
      node("adjustmentLayer", { width: 480, height: 270, scale: 1.5 }),
      node("adjustmentLayer", { width: 480, height: 270, rotation: 20 }),
      node("rect", { x: 160, y: 85, width: 100, height: 100 }, node("stroke", { color: "#ffffff", width: 2 })),
    ],
  },
  {
    name: "clip paths",
    // The two shapes overlap between about x = 140 and x = 360, and only the second is turned, so
    // the picture shows how several clip paths on one element combine.
    nodes: () => [
      node(
        "image",
        { src: "photo.jpg", width: 480, height: 270 },
        node("rect", { clipPath: true, x: 60, y: 35, width: 300, height: 200, cornerRadius: 100 }),
        node("rect", { clipPath: true, x: 140, y: 35, width: 300, height: 200, rotation: 10 }),
      ),
    ],
  },
  { ...box("crop", "image", { src: "photo.jpg", cropLeft: 0.25, cropBottom: 0.3, rotation: -8 }) },
  {
    ...box("rounded scene", "image", { src: "photo.jpg", x: 0, y: 0, width: 480, height: 270 }),
    scene: { cornerRadius: 60 },
  },
]
