// What Properties shows of each element: sections in their order, and the props that each holds.

import { isCut, type SceneNode } from "../../../../runtime/scene/node"
import { DEFAULT_MARKER_COLOR, MARKER_COLORS } from "../../../../runtime/timing/markers"
import { fpsLabel } from "../../../../shared/frame-rate"
import { MEDIA_TAGS, PAINT_TAGS } from "../../../../shared/source/tags"
import { ANIMATION_NAMES, EFFECT_NAMES } from "../../elements/effects/effect-types"
import { alsoCalled } from "../../elements/params/prop-rules"
import * as has from "../props/element-props"
import { choice, flag, list, number, type Prop, text, time, usualOf } from "../props/prop"
import { GRADE_PARTS } from "./grade-props"
import { shapeTimes } from "./shape-times"

/**
 * Decides from the node whether a row or section shows. Tags settle what an element can have at
 * all; this is for what may change while it stays selected, such as being cut.
 */
type Test = (node: SceneNode) => boolean

/**
 * Each name needs its entry in VIEWS, where the panel looks up rows and heading actions alike.
 */
export type ViewName =
  | "format"
  | "activeScene"
  | "turn"
  | "start"
  | "cut"
  | "follow"
  | "transition"
  | "content"
  | "transcript"
  | "fonts"
  | "background"
  | "shadowAngle"

/** Fields for several props that belong together, or for one that needs more than a control. */
export interface PropsView {
  view: ViewName
  /**
   * The props that this view counts as the field of. A prop may have only one row for an element,
   * so a view that works on props with rows of their own leaves this empty.
   */
  sets: readonly string[]
  isShown?: Test
}

export type Row = Prop | PropsView

export interface SectionDef {
  title: string
  tags: ReadonlySet<string>
  /**
   * Gets the tag of the shown element, so that one section can serve several tags with different
   * rows. The panel asks once, so the answer must not depend on anything that changes.
   */
  rows: (tag: string) => readonly Row[]
  isShown?: Test
  /** A button in its heading. */
  action?: ViewName
  /** Closed until somebody wants it. */
  isFolded?: boolean
  hasLongLabels?: boolean
}

const tags = (...names: string[]): ReadonlySet<string> => new Set(names)
const view = (view: ViewName, sets: string[] = [], isShown?: Test): PropsView => ({ view, sets, isShown })
/**
 * Makes a copy, so that the shared prop stays without the condition wherever else it is used.
 */
const showIf = (isShown: Test, prop: Prop): Prop => ({ ...prop, isShown })

/**
 * These sets build on each other: a tag added to FILLED is in CROPPED, BOXES and CLIPS too, and so
 * gets Fill, Crop, Transform and Timing at once.
 */
const FILLED = tags("rect", "html", "surface")
const PICTURES = tags("video", "image", "lottie")
const CROPPED = tags(...FILLED, ...PICTURES)
const BOXES = tags(...CROPPED, "adjustmentLayer", "text", "group")
/**
 * Not the same as the imported MEDIA_TAGS, which settles within the Media section who has volume,
 * pan and muted.
 */
const MEDIA = tags(...PICTURES, "audio")
const CLIPS = tags(...BOXES, "audio", "captions", "sequence")

const isTranscribed: Test = ({ props }) => !props.src
/**
 * The loose comparison takes null and undefined alike as following nothing.
 */
const follows: Test = ({ tag, props }) => tag === "captions" && props.follow != null
/**
 * Neither cut nor following. Only then do the end and the source range show as plain fields;
 * otherwise the cut or follow view stands in their place.
 */
const isWhole: Test = (node) => !isCut(node) && !follows(node)
const isWithBackground: Test = ({ props }) => props.background != null

/**
 * One view for three props, shared by texts, captions and text ranges.
 */
const FONTS = view("fonts", ["fontFamily", "fontWeight", "fontStyle"])

/** How words are set, be they written or spoken. */
const SETTING = [has.FONT_SIZE, has.TRACKING, has.LEADING, has.TEXT_ALIGN, has.TEXT_BASELINE, has.TEXT_CASE]

/** What a range of a text doesn't say itself is as in the text around it. */
const asAround = (prop: Prop): Prop => ({
  ...prop,
  // Asks for the parent's live value first and then for what is usual for the parent. Only null
  // and undefined fall through, so a tracking of 0 on the text is what its range shows too.
  // Without a parent nothing is usual.
  usual: ({ parent }: SceneNode, project) =>
    parent && (project.edits.liveProps(parent)[prop.name] ?? usualOf(prop, parent, project)),
})

/**
 * Each of these three lists is the one before with more added. Groups, texts and captions stop at
 * the second, as only the third has the kept ratio.
 */
const MORE_OF_PLACE = [...has.OFFSETS, has.SCALE_X, has.SCALE_Y]
const MORE_OF_BOX = [...MORE_OF_PLACE, ...has.CORNERS, has.BLUR]
const MORE_OF_SIZED = [...MORE_OF_BOX, has.KEEP_RATIO]

/** What few people need, and nothing else shows. */
const MORE: Readonly<Record<string, readonly Prop[]>> = {
  scene: [
    has.X,
    has.Y,
    has.RADIUS,
    has.BLUR,
    ...has.CORNERS,
    ...has.CROP,
    list("workarea", "Work area", { placeholder: "0, 10" }),
    has.HIDDEN,
  ],
  group: [...MORE_OF_BOX, ...has.CROP],
  rect: [
    ...MORE_OF_SIZED,
    has.SOURCE_IN,
    has.SOURCE_OUT,
    flag("clipPath", "Clips its parent", {
      ...alsoCalled("clipPath", "mask"),
      // When a rect begins or ends to clip, the edits from shapeTimes go along with the flag.
      // Boolean makes a missing value a plain false.
      along: (picture, rect, isShape) => shapeTimes(picture, rect, Boolean(isShape)),
    }),
  ],
  html: MORE_OF_SIZED,
  surface: MORE_OF_SIZED,
  video: [...MORE_OF_SIZED, has.FILL, has.FRAME_RATE, has.SYNC_TO],
  image: [...MORE_OF_SIZED, has.FILL, has.FRAME_RATE],
  lottie: [...MORE_OF_SIZED, has.FILL],
  text: [...MORE_OF_BOX, ...has.CROP],
  captions: [
    has.X,
    has.Y,
    has.WIDTH,
    has.HEIGHT,
    has.ROTATION,
    has.SCALE,
    has.OPACITY,
    has.RADIUS,
    has.BLEND,
    ...MORE_OF_BOX,
    ...has.CROP,
    has.FOLLOW,
  ],
  audio: [has.SYNC_TO],
  adjustmentLayer: MORE_OF_PLACE,
}

/**
 * What differs between the kinds of paint. PAINT_MIX follows for all of them, and a paint tag
 * without an entry here shows just that.
 */
const PAINTS: Readonly<Record<string, readonly Prop[]>> = {
  solidPaint: [has.PAINT_COLOR],
  linearGradientPaint: has.GRADIENT_PLACE,
  radialGradientPaint: has.GRADIENT_PLACE,
  imagePaint: [has.SRC, has.FIT],
  videoPaint: [has.SRC, has.FIT],
  shaderPaint: [has.SHADER_CODE, has.SHADER_VALUES],
}

/**
 * A choice of types from a table of names, whose keys are the values and whose values are the
 * labels. Animations and effects differ only in the table.
 */
const typeOf = (names: Readonly<Record<string, string>>): Prop => ({
  name: "type",
  label: "Type",
  control: "choice",
  options: Object.entries(names).map(([value, label]) => ({ value, label })),
})

/**
 * The order here is the order in the panel, which filters by tag and never sorts. An element can
 * be in many sections: a text has Transform, Timing, Text and Background among others. No two of
 * them may set the same prop, and neither may More.
 */
export const SECTIONS: readonly SectionDef[] = [
  {
    title: "Frame",
    tags: tags("scene"),
    rows: () => [
      view("format"),
      number("width", "W"),
      number("height", "H"),
      has.FILL,
      { ...has.VOLUME, placeholder: "" },
      number("fps", "FPS", {
        // Without a value of its own the field shows the rate that the picture has for the scene.
        // The label is made a number again, as this is a number field.
        usual: (scene, project) => Number(fpsLabel(project.picture.sceneFps(scene))),
        ...alsoCalled("fps", "frameRate"),
      }),
      view("activeScene", ["active"]),
    ],
  },
  {
    title: "Transform",
    tags: BOXES,
    // The left-out rows follow the declared types: sections.test.ts fails for a row whose prop the
    // tag doesn't have.
    rows: (tag) => [
      has.X,
      has.Y,
      ...(tag === "group" ? [] : [has.WIDTH, has.HEIGHT]),
      has.ROTATION,
      has.SCALE,
      ...(tag === "adjustmentLayer" ? [] : [has.OPACITY, has.RADIUS, has.BLEND]),
      view("turn"),
    ],
  },
  { title: "Crop", tags: CROPPED, rows: () => has.CROP },
  {
    title: "Timing",
    tags: CLIPS,
    // Direct children of the stage have no timing here. A node without a parent does pass the
    // test, as undefined is not "stage".
    isShown: ({ parent }) => parent?.tag !== "stage",
    // The rows cover three states. A whole clip has start and end, and media and captions also
    // their source range. A cut one keeps start but has the cut view in place of the end and the
    // range. Captions that follow give up start, end, range and speed, and get the follow view.
    rows: (tag) => [
      view("follow", [], follows),
      view("start", ["start"], (node) => !follows(node)),
      showIf(isWhole, has.END),
      ...(MEDIA.has(tag) || tag === "captions"
        ? [showIf(isWhole, has.SOURCE_IN), showIf(isWhole, has.SOURCE_OUT)]
        : []),
      view("cut", [], isCut),
      showIf((node) => !follows(node), has.SPEED),
      has.HIDDEN,
    ],
  },
  {
    title: "Transition into next clip",
    tags: CLIPS,
    isShown: ({ parent }) => parent?.tag === "sequence",
    rows: () => [view("transition", ["transition"])],
  },
  {
    title: "Media",
    tags: MEDIA,
    rows: (tag) => [
      has.SRC,
      ...(tag === "audio" ? [] : [has.FIT]),
      ...(tag === "lottie" ? [has.LOOP] : []),
      ...(MEDIA_TAGS.has(tag) ? [has.VOLUME, has.PAN, has.MUTED] : []),
    ],
  },
  { title: "Fill", tags: FILLED, rows: () => [has.FILL] },
  {
    title: "Text",
    tags: tags("text"),
    rows: () => [view("content"), has.TEXT_COLOR, FONTS, ...SETTING],
  },
  {
    title: "Background",
    tags: tags("text"),
    action: "background",
    // Without a background all rows are hidden, but the section stays for the action in its
    // heading. The rows come once a background is set.
    rows: () => [has.BACKGROUND, ...has.BACKGROUND_LOOK].map((prop) => showIf(isWithBackground, prop)),
  },
  {
    title: "Captions",
    tags: tags("captions"),
    hasLongLabels: true,
    rows: () => [
      has.PRESET,
      has.VERTICAL_ALIGN,
      has.PUNCTUATION,
      FONTS,
      has.TRANSCRIPT,
      view("transcript", [], isTranscribed),
      has.SEED,
    ],
  },
  {
    title: "Words",
    tags: tags("captions"),
    isFolded: true,
    hasLongLabels: true,
    // Unlike in the section for a text, the background's own row shows even when none is set, as
    // there is no action in this heading to add one. Only its look waits for it.
    rows: () => [
      has.CAPTION_COLOR,
      has.WORD_COLORS,
      ...SETTING,
      { ...has.BACKGROUND, label: "Behind" },
      ...has.BACKGROUND_LOOK.map((prop) => showIf(isWithBackground, prop)),
    ],
  },
  {
    title: "Animation",
    tags: tags("animation"),
    rows: () => [typeOf(ANIMATION_NAMES), has.PHASE, ...has.ANIMATION_TIMES, has.HIDDEN],
  },

  { title: "Effect", tags: tags("effect"), rows: () => [typeOf(EFFECT_NAMES), has.EFFECT_AMOUNT, has.HIDDEN] },
  { title: "Stroke", tags: tags("stroke"), rows: () => [...has.STROKE_LOOK, ...has.STROKE_LINE, has.HIDDEN] },
  { title: "Shadow", tags: tags("shadow"), rows: () => [...has.SHADOW_LOOK, view("shadowAngle"), has.HIDDEN] },
  { title: "Mask", tags: tags("mask"), rows: () => [has.SRC, has.SOURCE_IN, ...has.MASK_LOOK, has.HIDDEN] },
  { title: "Paint", tags: PAINT_TAGS, rows: (tag) => [...(PAINTS[tag] ?? []), ...has.PAINT_MIX] },
  ...GRADE_PARTS.map(({ title, props }, i) => ({
    title,
    tags: tags("colorGrade"),
    // Each part of the grade is a section of its own with the same rows whatever the tag, and all
    // but the first start folded.
    rows: () => props,
    isFolded: i > 0,
    hasLongLabels: true,
  })),
  {
    title: "Color stop",
    tags: tags("colorStop"),
    rows: () => [has.PAINT_COLOR, has.STOP_OFFSET, has.OPACITY, has.HIDDEN],
  },
  {
    title: "Text range",
    tags: tags("textRange"),
    // The color, size, tracking and case show the surrounding text's values where the range has
    // none. FONTS is a view and not a Prop, so asAround can't wrap it.
    rows: () => [
      ...has.RANGE_ENDS,
      asAround(has.TEXT_COLOR),
      FONTS,
      ...[has.FONT_SIZE, has.TRACKING, has.TEXT_CASE].map(asAround),
      has.HIDDEN,
    ],
  },
  {
    title: "Marker",
    tags: tags("marker"),
    rows: () => [
      time("time", "Time", { min: 0, unit: "s" }),
      time("duration", "Duration", { usual: 0, min: 0, unit: "s" }),
      choice("color", "Color", [...MARKER_COLORS.keys()], { usual: DEFAULT_MARKER_COLOR }),
      text("comment", "Comment"),
      has.HIDDEN,
    ],
  },
  { title: "Keyframes", tags: tags("keyframeTrack"), rows: () => [text("property", "Property")] },
]

/**
 * Kept apart from SECTIONS, since the panel puts it after the effects, children and keyframes and
 * not among the other sections.
 */
export const MORE_SECTION: SectionDef = {
  title: "More",
  tags: tags(...Object.keys(MORE)),
  isFolded: true,
  // The assertion holds because the section's tags are the keys of MORE. For any other tag this
  // gives undefined, so check the tags before calling it.
  rows: (tag) => MORE[tag]!,
}
