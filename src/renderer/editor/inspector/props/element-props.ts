// The props of elements, each defined once for all tags that have it.

import { CAPTION_PRESETS, type CaptionPreset, presetName } from "../../../../runtime/captions/presets"
import type { Rect } from "../../../../runtime/draw/box"
import { BLEND_MODES } from "../../../../runtime/draw/layer/blend"
import type { SceneNode } from "../../../../runtime/scene/node"
import { alsoCalled, bothScales, edgeRule, SCALE_RULE, type Side, sideRule } from "../../elements/params/prop-rules"
import { drawnPlace } from "./drawn-place"
import { placed } from "./placed"
import { animated, choice, color, data, flag, lines, list, number, type Prop, percent, src, text, time } from "./prop"

/**
 * For fractions of a whole: a step of 1 would jump from one end to the other.
 */
const share = { min: 0, max: 1, step: 0.01 }
const atLeast0 = { min: 0 }

export const HIDDEN = flag("hidden", "Hidden")

/**
 * A function and not a number, because the place depends on the node and is worked out when asked
 * for. Apart from captions in a scene, drawnPlace gives 0 for x and y, while width and height come
 * from the drawn box.
 */
const asDrawn = (name: keyof Rect) => (node: SceneNode) => drawnPlace(node)[name]
export const X = animated("x", "X", { usual: asDrawn("x") })
export const Y = animated("y", "Y", { usual: asDrawn("y") })
export const WIDTH = animated("width", "W", { usual: asDrawn("width"), placeholder: "", ...atLeast0 })
export const HEIGHT = animated("height", "H", { usual: asDrawn("height"), placeholder: "", ...atLeast0 })
export const ROTATION = animated("rotation", "Rot", { usual: 0, unit: "°" })

/**
 * The rule reads and writes both sides together and keeps a flip: sides of -2 and 2 show as 2, and
 * typing 3 writes -3 and 3. Sides that differ, such as 2 and nothing, show no common value.
 */
export const SCALE = animated("scale", "Scale", { usual: ({ props }) => bothScales(props), step: 0.01, ...SCALE_RULE })
/**
 * Setting one side has to take a common scale apart, since that would win over it. With a scale of
 * 2, typing 3 for scaleX writes scaleX 3 and scaleY 2 and removes scale.
 */
const oneScale = (name: Side, label: string) => animated(name, label, { usual: 1, step: 0.01, ...sideRule(name) })
export const SCALE_X = oneScale("scaleX", "Scale X")
export const SCALE_Y = oneScale("scaleY", "Scale Y")
export const OFFSETS = [animated("offsetX", "Offset X", { usual: 0 }), animated("offsetY", "Offset Y", { usual: 0 })]

export const OPACITY = animated("opacity", "Opacity", { usual: 1, ...share })
/**
 * The choices follow the order of the map's keys, so a mode added there shows up here too.
 */
export const BLEND = choice("blendMode", "Blend", Array.from(BLEND_MODES.keys(), String))
export const BLUR = animated("blur", "Blur", { usual: 0, ...atLeast0 })
export const RADIUS = animated("cornerRadius", "Radius", { usual: 0, ...atLeast0 })
/**
 * A corner that says nothing has the radius of the whole element: with a cornerRadius of 8 its
 * usual value is 8, and without one it is 0.
 */
const corner = (place: string, label: string) =>
  animated(`cornerRadius${place}`, label, { usual: ({ props }: SceneNode) => props.cornerRadius ?? 0, ...atLeast0 })
export const CORNERS = [
  corner("TopLeft", "Rad. ↖"),
  corner("TopRight", "Rad. ↗"),
  corner("BottomLeft", "Rad. ↙"),
  corner("BottomRight", "Rad. ↘"),
]
export const CROP = [
  percent("cropLeft", "Left"),
  percent("cropTop", "Top"),
  percent("cropRight", "Right"),
  percent("cropBottom", "Bottom"),
]

/**
 * Shows the value of color when there is no fill, but writes to fill. It has no usual colour, so a
 * first keyframe on an unfilled element starts out transparent.
 */
export const FILL = color("fill", "Fill", alsoCalled("fill", "color"))
export const KEEP_RATIO = flag("keepAspectRatio", "Keep ratio")

/**
 * The usual edge is where the element is placed at the moment, which only the project's picture
 * can tell. The rule keeps start before end by moving the other edge along: for a clip from 4 to
 * 6, a start of 7 gives 7 to 9.
 */
const edge = (name: "start" | "end", label: string) =>
  time(name, label, { usual: (node, project) => placed(node, name, project.picture), ...edgeRule(name) })
export const START = edge("start", "Start")
export const END = edge("end", "End")
export const SOURCE_IN = time("sourceIn", "In")
export const SOURCE_OUT = time("sourceOut", "Out")
/**
 * The lower limit keeps the speed above zero.
 */
export const SPEED = number("playbackRate", "Speed", { usual: 1, step: 0.05, min: 0.05, unit: "×" })

const FITS = ["cover", "contain", "fill", "none"]
export const SRC = src("src", "Src")
/**
 * Only lottie elements are fitted inside their box by default; the others fill it and may be cut
 * off.
 */
export const FIT = choice("objectFit", "Fit", FITS, {
  usual: ({ tag }: SceneNode) => (tag === "lottie" ? "contain" : "cover"),
})
export const LOOP = flag("loop", "Loop")
/**
 * In decibels, where 0 leaves the sound as it is and negative values make it quieter.
 */
export const VOLUME = animated("volume", "Vol", { usual: 0, step: 0.5, unit: "dB" })
export const PAN = animated("pan", "Pan", { usual: 0, min: -100, max: 100 })
export const MUTED = flag("muted", "Muted")
export const SYNC_TO = text("syncTo", "Sync to", { placeholder: "Id of another recording" })
export const FRAME_RATE = number("frameRate", "Frame rate", { usual: 30, min: 0, unit: "fps" })

/** What captions have of their preset unless they say otherwise. */
const ofPreset =
  <Usual>(usual: Usual, read: (preset: CaptionPreset) => unknown) =>
  ({ tag, props }: SceneNode) =>
    tag === "captions" ? read(CAPTION_PRESETS[presetName(props)]) : usual

/**
 * The two names swap roles compared with FILL: color is the one written, and fill is what it may
 * be called as well.
 */
export const TEXT_COLOR = color("color", "Color", {
  usual: "#ffffff",
  placeholder: "",
  ...alsoCalled("color", "fill"),
})
/** One preset takes the opposite of what is behind its words. */
export const CAPTION_COLOR = color("fill", "Color", {
  usual: ({ props }) => (presetName(props) === "stark" ? undefined : "#ffffff"),
  ...alsoCalled("fill", "color"),
})
/**
 * Captions take their size from the preset they name, and other text falls back to 16. The other
 * props that use ofPreset work the same way.
 */
export const FONT_SIZE = animated("fontSize", "Size", { usual: ofPreset(16, ({ font }) => font.fontSize), min: 1 })
export const TEXT_ALIGN = choice("textAlign", "Align", ["left", "center", "right"], {
  usual: ofPreset("left", ({ textAlign }) => textAlign),
})
export const TEXT_BASELINE = choice("textBaseline", "V-align", ["top", "middle", "bottom", "alphabetic"], {
  usual: ofPreset("top", ({ textBaseline }) => textBaseline),
})
export const TRACKING = animated("letterSpacing", "Tracking", { usual: 0, step: 0.5 })
export const LEADING = animated("leading", "Leading", { usual: ofPreset(1, ({ leading }) => leading), step: 0.05 })
export const TEXT_CASE = choice("textCase", "Case", ["original", "upper", "lower"], {
  usual: ofPreset("original", ({ textCase }) => textCase),
})

export const BACKGROUND = color("background", "Color")
export const BACKGROUND_LOOK = [
  animated("backgroundOpacity", "Opacity", { usual: 1, ...share }),
  animated("backgroundPadding", "Padding", { usual: 0, ...atLeast0 }),
  animated("backgroundRadius", "Radius", { usual: 0, ...atLeast0 }),
]

/**
 * Taken from the table of presets, so a new preset needs no change here.
 */
export const PRESET = choice("preset", "Preset", Object.keys(CAPTION_PRESETS))
export const VERTICAL_ALIGN = choice("verticalAlign", "V-align", ["top", "center", "bottom"], {
  // Looks the preset up without checking the tag, unlike ofPreset, so it fits captions only. The
  // preset keeps this value under a shorter name than the prop has.
  usual: ({ props }: SceneNode) => CAPTION_PRESETS[presetName(props)].valign,
})
export const PUNCTUATION = choice("punctuation", "Punctuation", ["hide", "show"])
export const TRANSCRIPT = src("src", "Source", { placeholder: "(transcribe the scene)" })
export const SEED = number("seed", "Seed")
export const FOLLOW = text("follow", "Follow", { placeholder: "Id of a clip beside it" })
export const WORD_COLORS = list("colors", "Word colors", { placeholder: "#24D5FF, #FFD166" })

/**
 * Strokes, shadows and paints share the prop name but may each bring their own default colour.
 */
const atColor = (usual: string) => color("color", "Color", { usual, placeholder: "" })
/**
 * Plain lengths of time from 0 up, without the edge rule that ties start and end together.
 */
const seconds = (name: string, label: string, usual: number): Prop =>
  time(name, label, { usual, step: 0.05, min: 0, unit: "s" })

/** A pixel or a degree is a step; of a share it would be everything. */
export const EFFECT_AMOUNT = animated("value", "Amount", {
  // Worked out from the node's type, so it changes with the effect: 1 for blur, 0.05 for contrast.
  step: ({ props: { type } }) => (type === "blur" || type === "hueRotate" ? 1 : 0.05),
})
/**
 * The width here is that of the line, with a usual value of 1. WIDTH wouldn't do, as it falls back
 * to the size of the drawn box.
 */
export const STROKE_LOOK = [
  atColor("#000000"),
  animated("width", "Width", { usual: 1, ...atLeast0 }),
  animated("opacity", "Opacity", { usual: 1, ...share }),
]
export const STROKE_LINE = [
  choice("join", "Join", ["miter", "round", "bevel"]),
  choice("cap", "Cap", ["butt", "round", "square"]),
  number("miterLimit", "Miter limit", { usual: 10, min: 0 }),
  BLEND,
]
/**
 * The offsets are the same objects that elements use, so a change to them counts in both places.
 */
export const SHADOW_LOOK = [
  atColor("#000000"),
  animated("opacity", "Opacity", { usual: 1, ...share }),
  animated("blur", "Blur", { usual: 0, ...atLeast0 }),
  ...OFFSETS,
]
export const PHASE = choice("phase", "Phase", ["in", "out"])
export const ANIMATION_TIMES = [seconds("delay", "Delay", 0), seconds("duration", "Duration", 1)]

export const PAINT_MIX = [OPACITY, BLEND, HIDDEN]
export const PAINT_COLOR = atColor("#000000")
/**
 * Has its own x and y because these start from 0.5 and move in hundredths, while X and Y start
 * from the drawn place. No limits are set, so a value below 0 or above 1 can be entered.
 */
export const GRADIENT_PLACE = [
  animated("x", "X", { usual: 0.5, step: 0.01 }),
  animated("y", "Y", { usual: 0.5, step: 0.01 }),
  ROTATION,
  SCALE,
  SCALE_X,
  SCALE_Y,
]
export const STOP_OFFSET = animated("offset", "Offset", { usual: 0, ...share })
/**
 * Named like the edges of a clip, but plain numbers: changing one doesn't move the other, and the
 * end has no usual value.
 */
export const RANGE_ENDS = [number("start", "From", { usual: 0, min: 0 }), number("end", "To", { min: 0 })]
/**
 * The label says Strength, but what gets written is the mask's opacity.
 */
export const MASK_LOOK = [
  animated("opacity", "Strength", { usual: 1, ...share }),
  BLUR,
  number("smoothing", "Smoothing", { usual: 0.25, ...share }),
  flag("inverted", "Inverted"),
]
export const SHADER_CODE = lines("wgsl", "WGSL")
export const SHADER_VALUES = data("uniforms", "Uniforms", { placeholder: '{ "amount": 1 }' })
