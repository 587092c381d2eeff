// What can be set of a clip over time: blocks of parameters, first the clip's own and then those of its effects.

import { BLEND_MODES } from "../../../../runtime/draw/layer/blend"
import type { SceneNode } from "../../../../runtime/scene/node"
import { MEDIA_TAGS, PAINT_TAGS, STYLE_TAGS } from "../../../../shared/source/tags"
import { animationName, effectDefault, effectName } from "../effects/effect-types"
import type { ParamDef } from "./param"
import { alsoCalled, bothScales, SCALE_RULE, sideRule } from "./prop-rules"

/**
 * One block of rows in the panel. Fixed sections are owned by the clip itself, added ones by the
 * child that they were made from, so a change has to go to `owner` and not to the clip.
 */
export interface Section {
  /** Stays the same from build to build: a name, or the address of the effect. */
  id: string
  title: string
  side: "video" | "audio"
  /** Holds the props and their keyframes. */
  owner: SceneNode
  /** Belongs to the clip: nothing can switch it off or take it away. */
  isFixed: boolean
  /**
   * Many of these lists are constants shared by all clips, so nobody may change one in place.
   */
  params: readonly ParamDef[]
}

/** The clip that a selected element is a part of, such as a keyframe, an effect or a paint; or the element itself. */
export function clipOf(node: SceneNode | undefined): SceneNode | undefined {
  // Climbs through as many layers as there are: from a keyframe to its track and on to the video.
  // It gives undefined where no clip is above.
  let at = node
  while (at && (STYLE_TAGS.has(at.tag) || PAINT_TAGS.has(at.tag))) at = at.parent
  return at
}

/**
 * Tells rows apart within one clip only: fixed ids such as "motion" are the same for every clip.
 */
export const rowKey = (section: Pick<Section, "id">, { prop }: ParamDef) => `${section.id}|${prop}`

/**
 * The order of the result is the order shown: the clip's own picture sections, its effects, then
 * the sound. The tag picks the fixed ones, and a tag that is in none of the sets, such as a
 * marker, gets an empty list unless its children add something.
 */
export function sectionsOf(clip: SceneNode): Section[] {
  const { tag } = clip
  const fixed = (id: string, title: string, side: Section["side"], params: readonly ParamDef[]): Section => ({
    id,
    title,
    side,
    owner: clip,
    isFixed: true,
    params,
  })
  // Children that have no section turn into an empty list here and vanish; the others keep their
  // order in the source.
  const added = clip.children.flatMap((child) => addedSection(child) ?? [])
  const has = (...tags: string[]) => tags.includes(tag)
  const isMedia = MEDIA_TAGS.has(tag)
  // The speed of an audio clip stands on the audio side, since it has no picture side at all: the
  // effects that would belong there are dropped.
  return [
    ...(BOX_TAGS.has(tag) ? [fixed("motion", "Motion", "video", motionParams(clip))] : []),
    ...(BOX_TAGS.has(tag) && tag !== "adjustmentLayer" ? [fixed("opacity", "Opacity", "video", OPACITY)] : []),
    ...(has("video", "sequence") ? [fixed("speed", "Time Remapping", "video", SPEED)] : []),
    ...(has("text") ? [fixed("text", "Text", "video", textParams(clip))] : []),
    ...(has("rect") ? [fixed("shape", "Shape", "video", shapeParams(clip))] : []),
    ...(CROP_TAGS.has(tag) ? [fixed("crop", "Crop", "video", CROP)] : []),
    ...(has("audio") ? [] : added.filter(({ side }) => side === "video")),
    ...(has("audio") ? [fixed("speed", "Time Remapping", "audio", SPEED)] : []),
    ...(isMedia ? [fixed("volume", "Volume", "audio", VOLUME), fixed("panner", "Panner", "audio", PANNER)] : []),
    ...added.filter(({ side }) => side === "audio"),
  ]
}

const CROP_TAGS: ReadonlySet<string> = new Set(["video", "image", "lottie", "rect", "html", "surface"])
/**
 * Takes in the croppable tags, so a tag added to those gets Motion and Opacity as well.
 */
const BOX_TAGS: ReadonlySet<string> = new Set([...CROP_TAGS, "adjustmentLayer", "text", "captions", "group"])

type Rest = Partial<Omit<ParamDef, "prop" | "label" | "kind">>

/**
 * `rest` is spread last, so whatever it names wins over the defaults here.
 */
const number = (prop: string, label: string, rest: Rest = {}): ParamDef => ({
  prop,
  label,
  kind: "number",
  isAnimatable: true,
  fallback: 0,
  decimals: 1,
  ...rest,
})
/**
 * The source holds 1 where people see 100. Limits and steps are in the units shown, so a `max` of
 * 100 allows 1 in the source.
 */
const percent = (prop: string, label: string, rest: Rest = {}) =>
  number(prop, label, { fallback: 1, factor: 100, ...rest })
const color = (prop: string, label: string, fallback: string, rest: Rest = {}): ParamDef => ({
  prop,
  label,
  kind: "color",
  isAnimatable: true,
  fallback,
  ...rest,
})

const WHOLE = { decimals: 0, min: 0 }
const SHARE = { unit: "%", step: 0.5, min: 0, max: 100 }

const OPACITY: readonly ParamDef[] = [
  percent("opacity", "Opacity", SHARE),
  {
    prop: "blendMode",
    label: "Blend Mode",
    kind: "select",
    isAnimatable: false,
    fallback: "sourceOver",
    options: Array.from(BLEND_MODES.keys(), String),
  },
]

/**
 * A rate from 0.05 to 10 in the source.
 */
const SPEED = [
  percent("playbackRate", "Speed", { isAnimatable: false, decimals: 2, unit: "%", min: 5, max: 1000 }),
] as const

/**
 * The fallback of `percent` is 1, which would show a side that nobody cropped as cropped by 100%.
 */
const CROP = [
  percent("cropLeft", "Left", { ...SHARE, fallback: 0 }),
  percent("cropTop", "Top", { ...SHARE, fallback: 0 }),
  percent("cropRight", "Right", { ...SHARE, fallback: 0 }),
  percent("cropBottom", "Bottom", { ...SHARE, fallback: 0 }),
] as const

const VOLUME = [number("volume", "Level", { unit: " dB", step: 0.1, min: -96, max: 15 })] as const
const PANNER = [number("pan", "Balance", { decimals: 0, step: 0.5, min: -100, max: 100 })] as const

/** Whether the source says something of a prop: a row for any other would show what the picture hasn't. */
const isUsed = ({ props, children }: SceneNode, prop: string) =>
  props[prop] != null || children.some(({ tag, props }) => tag === "keyframeTrack" && props.property === prop)

/**
 * Builds all the rows and then drops those that the clip has no use for, so the order stays the
 * same whichever remain.
 */
function motionParams(clip: SceneNode): ParamDef[] {
  const { tag } = clip
  const fillsFrame = tag === "video" || tag === "image" || tag === "lottie"
  const hasSize = tag !== "group" && tag !== "adjustmentLayer"
  const isListed = (prop: string): boolean => {
    // Captions stand where their preset puts them until the source does.
    if (prop === "x" || prop === "y") return tag !== "captions" || isUsed(clip, prop)
    // Footage and stills show their size even where the source has none; other boxes only once it
    // is written or has keyframes.
    if (prop === "width" || prop === "height") return hasSize && (fillsFrame || isUsed(clip, prop))
    return prop === "scale" || prop === "rotation" || isUsed(clip, prop)
  }
  // The `read` of the scale has to follow the spread rule to replace it. It also finds a scale
  // written side by side: 2 and 2 show as 200, while 2 and 1 have no common scale and show the
  // fallback, 100.
  return [
    number("x", "Position X"),
    number("y", "Position Y"),
    percent("scale", "Scale", { min: 0, ...SCALE_RULE, read: (props) => SCALE_RULE.read(props) ?? bothScales(props) }),
    percent("scaleX", "Scale Width", sideRule("scaleX")),
    percent("scaleY", "Scale Height", sideRule("scaleY")),
    number("rotation", "Rotation", { unit: "°", step: 0.5 }),
    number("width", "Width", { ...WHOLE, fallback: fillsFrame ? 1920 : 0 }),
    number("height", "Height", { ...WHOLE, fallback: fillsFrame ? 1080 : 0 }),
  ].filter(({ prop }) => isListed(prop))
}

function textParams(text: SceneNode): ParamDef[] {
  // These rows depend on `background` alone: a padding without it has no row.
  const background = [
    color("background", "Background", "#000000"),
    percent("backgroundOpacity", "Background Opacity", SHARE),
    number("backgroundPadding", "Background Padding", WHOLE),
    number("backgroundRadius", "Background Radius", WHOLE),
  ]
  return [
    number("fontSize", "Font Size", { fallback: 16, decimals: 0, min: 1 }),
    number("letterSpacing", "Tracking"),
    number("leading", "Leading", { fallback: 1, decimals: 2, step: 0.01, min: 0 }),
    color("color", "Color", "#ffffff", alsoCalled("color", "fill")),
    ...(isUsed(text, "background") ? background : []),
  ]
}

/**
 * Either name brings the row up. `fill` counts first, and taking the value off clears `color` too,
 * or that one would show through.
 */
const shapeParams = (rect: SceneNode): ParamDef[] => [
  ...(isUsed(rect, "fill") || isUsed(rect, "color")
    ? [color("fill", "Fill", "#000000", alsoCalled("fill", "color"))]
    : []),
  number("cornerRadius", "Corner Radius", WHOLE),
]

/**
 * A reset writes something other than what a missing prop counts as: a stroke without a width
 * shows 0, but a reset sets it to 4.
 */
const STROKE = [
  color("color", "Color", "#000000", { reset: "#000000" }),
  number("width", "Width", { isAnimatable: false, reset: 4, min: 0 }),
] as const

const SHADOW = [
  color("color", "Color", "#000000", { reset: "#000000" }),
  number("blur", "Blur", { reset: 20, min: 0 }),
  number("offsetX", "Offset X"),
  number("offsetY", "Offset Y", { reset: 6 }),
  percent("opacity", "Opacity", { ...SHARE, reset: 0.5 }),
] as const

/**
 * `isTime` lets a row read "15f" as well as plain seconds. A missing delay counts as 0, a missing
 * duration as 1 second.
 */
const SECONDS = { isAnimatable: false, isTime: true, decimals: 2, unit: " s", step: 0.05, min: 0 }
const ANIMATION = [
  number("delay", "Delay", SECONDS),
  number("duration", "Duration", { ...SECONDS, fallback: 1 }),
] as const

/**
 * Every effect keeps its strength in the prop `value`; the type decides only the unit, the step,
 * the decimals and what a reset writes.
 */
function amountParam(type: unknown): ParamDef {
  const look =
    type === "blur"
      ? { unit: " px", step: 0.5 }
      : type === "hueRotate"
        ? { unit: "°", step: 0.5 }
        : { decimals: 2, step: 0.01 }
  return number("value", "Amount", { reset: effectDefault(type), ...look })
}

/** The section of an effect, a style or an animation; none for other children, nor for what the source can't name. */
function addedSection(child: SceneNode): Section | undefined {
  const { tag, source, props } = child
  // The address serves as the section's id, so without one its rows would have no key.
  if (source === undefined) return undefined
  const section = (title: string, params: readonly ParamDef[], side: Section["side"] = "video"): Section => ({
    id: source,
    title,
    side,
    owner: child,
    isFixed: false,
    params,
  })
  if (tag === "effect") return section(effectName(props.type ?? "effect"), [amountParam(props.type)])
  if (tag === "stroke") return section("Stroke", STROKE)
  if (tag === "shadow") return section("Shadow", SHADOW)
  if (tag !== "animation") return undefined
  // Whatever isn't "out" counts as an entrance, a missing phase too.
  const phase = props.phase === "out" ? "Out" : "In"
  // Has to come before the general case, which would list the fade on the video side.
  if (props.type === "gain") return section(`Fade ${phase}`, ANIMATION, "audio")
  return section(`${animationName(props.type ?? "animation")} ${phase}`, ANIMATION)
}
