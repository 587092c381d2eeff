// Authors' own shaders, on boxes, words and the frame itself.
import type { Props, SceneNode } from "../../../runtime/scene/node"
import { node } from "../../../runtime/scene/test-tree"
import type { Entry } from "../entry"
import { onGpu } from "../gpu"

/**
 * Shifts each row sideways by a sine of its height and the time. With the strength of 0.02 given
 * below, a row moves by at most 2% of the width, about 10 of the photo's 480 pixels.
 */
const WAVES = `
@group(1) @binding(0) var<uniform> strength: f32;

@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
  return source(uv + vec2f(sin(uv.y * 30.0 + pelmor.time * 4.0) * strength, 0.0));
}`
/**
 * Dividing by the height alone keeps the rings round on a wide box: at 300 by 150, `p` runs from
 * -1 to 1 across and from -0.5 to 0.5 down. One ring takes 2π / 60, about 0.105 of the height or
 * 16 pixels.
 */
const RINGS = `
@group(1) @binding(0) var<uniform> tint: vec3f;

@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f {
  let p = (uv - 0.5) * pelmor.size / pelmor.size.y;
  return vec4f(tint, 0.5 + 0.5 * cos(length(p) * 60.0));
}`

const waves = () => node("shaderPaint", { wgsl: WAVES, uniforms: { strength: 0.02 } })
/**
 * `props` comes last, so `opacity` or `blendMode` add to the paint, while `uniforms` given there
 * would replace the tint.
 */
const rings = (props: Props = {}) => node("shaderPaint", { wgsl: RINGS, uniforms: { tint: "#f6ad55" }, ...props })
const SHADOWS = () => [
  node("shadow", { color: "#000000", blur: 20, offsetX: 16, offsetY: 16 }),
  node("shadow", { color: "#4299e1", blur: 10, offsetX: -16, offsetY: -16, opacity: 0.7 }),
]

function shaded(name: string, ...nodes: (() => SceneNode)[]): Entry {
  // Takes functions rather than nodes, so that each call of `nodes` builds a fresh tree.
  return { ...onGpu, name, nodes: () => nodes.map((make) => make()) }
}

const photo = () => node("image", { src: "photo.jpg", width: 480, height: 270 })
const boxed = (...children: SceneNode[]) =>
  node("rect", { x: 90, y: 60, width: 300, height: 150, cornerRadius: 30, fill: "#2c5282" }, ...children)

/**
 * A field after the spread wins over the shaded entry, as `media: {}` does for "no GPU". The
 * shader that does not compile is RINGS with a constant that reads an undeclared name.
 */
export const shaders: Entry[] = [
  {
    ...shaded("waves", () => node("image", { src: "photo.jpg", width: 480, height: 270 }, waves())),
    isReference: true,
  },
  { ...shaded("rings with shadows", photo, () => boxed(rings(), ...SHADOWS())), isReference: true },
  shaded("rings, turned", photo, () => node("group", { rotation: 30 }, boxed(rings()))),
  shaded("rings, half", photo, () => boxed(rings({ opacity: 0.5 }))),
  shaded("rings, multiplied", photo, () => boxed(rings({ blendMode: "multiply" }))),
  shaded("rings under a colour", photo, () => boxed(rings(), node("solidPaint", { color: "#e53e3e", opacity: 0.4 }))),
  shaded("rings and waves", photo, () => boxed(rings(), waves(), node("stroke", { color: "#ffffff", width: 4 }))),
  shaded("words", () =>
    node(
      "text",
      { x: 40, y: 80, fontSize: 80, fontWeight: 800, fill: "#ffffff" },
      "In waves",
      waves(),
      node("stroke", { color: "#dd6b20", width: 8 }),
      node("shadow", { color: "#000000", blur: 12, offsetY: 12 }),
    ),
  ),
  shaded("does not compile", () => boxed(node("shaderPaint", { wgsl: `${RINGS}\nconst a = nope;` }))),
  { ...shaded("no GPU", () => boxed(rings())), media: {} },
]
