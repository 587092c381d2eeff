/*
 * Fills, strokes and shadows are shown on one rounded box that differs between entries only in its
 * children and a few props. Entries hand over their paints as functions, which are called when the
 * page asks for the nodes, so each drawing gets a tree of its own. The gradients share three
 * colour stops, and images, video and HTML come from the gallery's own media provider.
 */
import type { Props, SceneNode } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"

const STOPS: [number, string][] = [
  [0, "#f56565"],
  [0.5, "#ecc94b"],
  [1, "#4299e1"],
]

/**
 * Makes new nodes on each call, so no two gradients hold the same ones.
 */
const stops = () => STOPS.map(([offset, color]) => node("colorStop", { offset, color }))

/**
 * The props come last and win over those of the box: "stroke with joins" sets the corner radius
 * back to 0, because a join only shows at a sharp corner.
 */
function filled(name: string, children: () => SceneNode[], props: Props = {}): Entry {
  return {
    name,
    nodes: () => [node("rect", { x: 40, y: 35, width: 400, height: 200, cornerRadius: 20, ...props }, ...children())],
  }
}

/**
 * Paints are listed from the lowest up, as in "image under a blended colour", so swapping two
 * children changes the picture. The grey fill behind the video is there for its sides: 640 by 360
 * contained in 400 by 200 is about 356 wide, which leaves some 22 pixels on each side.
 */
export const paints: Entry[] = [
  filled("solid", () => [
    node("solidPaint", { color: "#38b2ac" }),
    node("solidPaint", { color: "#000", opacity: 0.5 }),
  ]),
  { ...filled("linear gradient", () => [node("linearGradientPaint", {}, ...stops())]), isReference: true },
  filled("linear, turned", () => [node("linearGradientPaint", { rotation: 45, scale: 0.5 }, ...stops())]),
  { ...filled("radial gradient", () => [node("radialGradientPaint", {}, ...stops())]), isReference: true },
  filled("radial, moved", () => [node("radialGradientPaint", { x: 0.2, y: 0.2, scale: 1.5 }, ...stops())]),
  filled("image", () => [node("imagePaint", { src: "photo.jpg" })]),
  filled("video", () => [node("videoPaint", { src: "clip.mp4", objectFit: "contain" })], { fill: "#4a5568" }),
  filled("html", () => [node("htmlPaint", { opacity: 0.8 })], { fill: "#4a5568" }),
  filled("broken image", () => [node("imagePaint", { src: "broken.jpg" })]),
  filled("image under a blended colour", () => [
    node("imagePaint", { src: "photo.jpg" }),
    node("solidPaint", { color: "#ed8936", blendMode: "color" }),
  ]),
  filled("strokes", () => [
    node("solidPaint", { color: "#4a5568" }),
    node("stroke", { color: "#ecc94b", width: 24, opacity: 0.6 }),
    node("stroke", { color: "#000000", width: 4 }),
  ]),
  filled("stroke with joins", () => [node("stroke", { color: "#ecc94b", width: 24, join: "bevel" })], {
    cornerRadius: 0,
  }),
  filled(
    "shadows",
    () => [
      node("shadow", { color: "#4299e1", blur: 30, offsetX: 20, offsetY: 20 }),
      node("shadow", { color: "#000000", blur: 4, offsetX: -8, offsetY: -8, opacity: 0.8 }),
    ],
    { fill: "#edf2f7" },
  ),
]
