// Each effect at a strength that shows, alone and inside a mask.
import type { Props, SceneNode } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"

/**
 * Each key is both the type of the effect and the name of its picture, so a line added here is a
 * picture more.
 */
const VALUES = {
  blur: 8,
  hueRotate: 120,
  brightness: 0.5,
  contrast: 0.4,
  saturate: 0.2,
  grayscale: 1,
  invert: 1,
  sepia: 1,
  opacity: 0.5,
}

/**
 * The children come as a function, so each drawing builds its own effects and masks instead of
 * sharing nodes with the one before. Props given here win over the full-frame size.
 */
function photo(name: string, children: () => SceneNode[], props: Props = {}): Entry {
  return {
    name,
    nodes: () => [node("image", { src: "photo.jpg", width: 480, height: 270, ...props }, ...children())],
  }
}

/**
 * The source only has to be named: the gallery's media answer with the same circle for any mask.
 * What differs between the masked pictures comes from the props, such as inverted or blur.
 */
const mask = (props: Props = {}) => node("mask", { src: "circle.mask", ...props })

/**
 * Order counts among the children. In the last entry the masked grayscale comes before a blur
 * without a mask, and the image is turned and shrunk as well, so it also shows whether the mask
 * keeps to its image.
 */
export const effects: Entry[] = [
  ...Object.entries(VALUES).map(([type, value]) => photo(type, () => [node("effect", { type, value })])),
  photo("blur of its own", () => [], { blur: 6, x: 60, y: 35, width: 360, height: 200 }),
  photo("one after the other", () => [
    node("effect", { type: "blur", value: 4 }),
    node("effect", { type: "grayscale", value: 1 }),
  ]),
  { ...photo("masked", () => [node("effect", { type: "hueRotate", value: 180 }, mask())]), isReference: true },
  photo("outside a mask", () => [node("effect", { type: "blur", value: 8 }, mask({ inverted: true }))]),
  photo("cut out", () => [node("effect", { type: "opacity", value: 1 }, mask())]),
  photo("mask with soft edge", () => [node("effect", { type: "grayscale", value: 1 }, mask({ blur: 20 }))]),
  photo("mask at half strength", () => [node("effect", { type: "grayscale", value: 1 }, mask({ opacity: 0.5 }))]),
  photo(
    "masked, then blurred",
    () => [node("effect", { type: "grayscale", value: 1 }, mask()), node("effect", { type: "blur", value: 3 })],
    { rotation: 10, scale: 0.7 },
  ),
]
