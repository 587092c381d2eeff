// What a composition is written in. Sizes and positions are pixels of the scene, angles degrees, times seconds.
// Pelmor writes this file anew whenever it opens the project.

import type { JSX } from "./jsx-runtime"

/** The composition's clock; call it in a component's body. */
export function useTicker(): Ticker

/** Output pixels per scene pixel: 1 in the preview, more where an export is larger than the scene. */
export function useResolution(): () => number

export interface Ticker {
  /** Seconds on the composition's time line. */
  time: () => number
  /** The whole frame at the current time, at 30 a second. */
  frame: () => number
  /** Seconds since the clock's last step. */
  delta: () => number
  /** Whether the preview is playing. */
  playing: () => boolean
  /** Has captures and exports wait for this work, 30 seconds at most, before they take the frame. */
  hold(work: Promise<unknown> | (() => unknown)): void
}

/** Every element of a composition. */
export interface CompositionElements {
  /** The root of a composition; it holds the scenes. */
  stage: StageProps
  /** One cut, with a timeline of its own. It lasts until its last child ends. */
  scene: SceneProps
  /** Clips that move, fade and play together, on a clock of their own that starts with the group. */
  group: GroupProps
  /** A box of colour, gradients, pictures or shaders; with `clipPath` the shape that its parent shows through. */
  rect: RectProps
  /** A clip of a video file, with its sound; inside a box or a text it is only a picture. */
  video: VideoProps
  /** A still picture, or a folder of numbered ones. */
  image: ImageProps
  /** A Lottie animation. */
  lottie: LottieProps
  /** A clip of sound. */
  audio: AudioProps
  /** Words on screen. Their box is as large as they are unless it has a size. */
  text: TextProps
  /** A stretch of a text's characters with a style of its own. */
  textRange: TextRangeProps
  /** Clips one after another, with transitions between those that meet. Each keeps its own `start`. */
  sequence: SequenceProps
  /** Spoken words, shown as they are said. */
  captions: CaptionsProps
  /** Moves, turns and scales the clip right before it while this one lasts. */
  adjustmentLayer: AdjustmentLayerProps
  /** A note on the timeline. It draws nothing. */
  marker: MarkerProps

  /** Fills the parent with one colour. */
  solidPaint: SolidPaintProps
  /** Fills the parent with a gradient along a line; its colours are `<colorStop>` children. */
  linearGradientPaint: GradientPaintProps
  /** Fills the parent with a gradient around a point; its colours are `<colorStop>` children. */
  radialGradientPaint: GradientPaintProps
  /** Fills the parent with a picture. */
  imagePaint: MediaPaintProps
  /** Fills the parent with a video's picture, without its sound. */
  videoPaint: MediaPaintProps
  /** A colour of a gradient. */
  colorStop: ColorStopProps
  /** A line along the parent's edge or glyphs. */
  stroke: StrokeProps
  /** A shadow of the parent. */
  shadow: ShadowProps
  /** Changes how the parent looks as a whole. */
  effect: EffectProps
  /** Lets the effect around it show in a shape only. */
  mask: MaskProps
  /** Brings the parent in or takes it out. */
  animation: AnimationProps
  /** Changes one prop of the parent over time; its values are `<keyframe>` children. */
  keyframeTrack: KeyframeTrackProps
  /** A prop's value at one time. */
  keyframe: KeyframeProps

  /** Fills the parent with HTML. */
  htmlPaint: HtmlPaintProps
  /** A box of HTML. Its markup has styles of its own and runs no scripts. */
  html: HtmlProps
  /** Runs a WGSL shader over what the parent has drawn so far. */
  shaderPaint: ShaderPaintProps
  /** Grades the colours that the parent has drawn so far. */
  colorGrade: ColorGradeProps
  /** Fills the parent with a canvas that the project draws into. */
  surfacePaint: SurfacePaintProps
  /** A canvas that the project draws into. */
  surface: SurfaceProps
}

/**
 * Seconds (`1.5`, `"1.5s"`), milliseconds (`"200ms"`), frames at 30 a second (`"45f"`) or a clock (`"01:30"`). The
 * timeline puts it on the nearest frame.
 */
export type Time =
  | number
  | `${number}`
  | `${number}s`
  | `${number}ms`
  | `${number}f`
  | `${number}:${number}`
  | `${number}:${number}:${number}`

/** A CSS colour. Its own alpha does not count: `opacity` props make things translucent. */
export type Color = string

/** A file's path in the project (`"assets/take.mp4"`), a library's address (`"shared:logo.png"`), or a URL. */
export type Source = string

export type BlendMode =
  | "sourceOver"
  | "multiply"
  | "screen"
  | "overlay"
  | "darken"
  | "lighten"
  | "colorDodge"
  | "colorBurn"
  | "hardLight"
  | "softLight"
  | "difference"
  | "exclusion"
  | "hue"
  | "saturation"
  | "color"
  | "luminosity"

/** How a picture fits its box: all of the box is covered, all of the picture shows, it is stretched, or neither. */
export type ObjectFit = "cover" | "contain" | "fill" | "none"

/** What every element may have. */
interface ElementProps {
  /** Names the element in its file. Pelmor writes one where there is none; in a loop, compute it from the item. */
  id?: string | number
  /** What the editor calls the element. */
  name?: string
  /** Takes the element out of the picture and the sound. */
  hidden?: boolean
  children?: JSX.Element

  // How the editor shows the element. These never reach the composition.
  selected?: boolean
  camera?: readonly number[]
  expanded?: boolean
  clipHeight?: number
  timeline?: unknown
  playhead?: number
}

/** When a clip plays, on the clock of what holds it. */
interface ClipProps extends ElementProps {
  /** When it begins: 0 unless set. */
  start?: Time
  /** When it ends, on the same clock as `start`. Without one, its media ends it, or it lasts 16 seconds. */
  end?: Time
  /** How fast it runs: 2 is twice as fast. */
  playbackRate?: number
  /** In a `<sequence>`: how the clip gives way to the one that starts where it ends. */
  transition?: Transition
}

export interface Transition {
  /** `"dissolve"` unless set. */
  type?: "dissolve" | "fadeToBlack" | "fadeToWhite" | "slideFromLeft" | "slideFromRight"
  /** How long both clips show, half of it before the cut: 1 second unless set. */
  duration?: Time
}

/** Which part of its file a clip plays. */
interface TrimProps {
  /** Where in the file it begins. */
  sourceIn?: Time
  /** Where in the file it ends. */
  sourceOut?: Time
}

/** Where a clip is. It turns and scales about its middle. */
interface PlaceProps {
  /** Pixels from the parent's left edge. */
  x?: number
  /** Pixels from the parent's top edge. */
  y?: number
  /** Pixels added to `x`. */
  offsetX?: number
  /** Pixels added to `y`. */
  offsetY?: number
  /** Degrees clockwise. */
  rotation?: number
  /** Both scales at once: 2 is twice as large. */
  scale?: number
  scaleX?: number
  scaleY?: number
}

interface SizeProps {
  /** Pixels. */
  width?: number
  /** Pixels. */
  height?: number
}

interface CornerProps {
  /** Radius of the corners, in pixels. */
  cornerRadius?: number
  cornerRadiusTopLeft?: number
  cornerRadiusTopRight?: number
  cornerRadiusBottomRight?: number
  cornerRadiusBottomLeft?: number
}

interface CropProps {
  /** Share of the width cut off at the left, from 0 to 1. */
  cropLeft?: number
  /** Share of the height cut off at the top, from 0 to 1. */
  cropTop?: number
  /** Share of the width cut off at the right, from 0 to 1. */
  cropRight?: number
  /** Share of the height cut off at the bottom, from 0 to 1. */
  cropBottom?: number
}

interface BlendProps {
  /** From 0 to 1. */
  opacity?: number
  /** How its colours mix with those beneath it. */
  blendMode?: BlendMode
}

/** What every clip with a picture may have. */
interface VisualProps extends ClipProps, PlaceProps, CornerProps, CropProps, BlendProps {
  /** Pixels that it is blurred by. */
  blur?: number
}

interface BoxProps extends VisualProps, SizeProps {
  /** With only a width or a height given, the other one follows from it. */
  keepAspectRatio?: boolean
  /** Colour behind what the box holds. */
  fill?: Color
  /** Another name for `fill`. */
  color?: Color
}

interface SoundProps {
  /** Decibels: 0 as recorded, -6 half of that. */
  volume?: number
  /** From -100, all left, to 100, all right. */
  pan?: number
  muted?: boolean
  /** The ranges of the file that play, back to back: pairs of seconds in the file. They take the place of trimming. */
  keep?: readonly (readonly [sourceIn: number, sourceOut: number])[]
  /** The id of another recording of the same moment in this scene: the clip is placed by comparing their sound. */
  syncTo?: string
}

interface FontProps {
  /** A family that the project's machine has: "Inter" unless set. */
  fontFamily?: string
  /** Pixels: 16 unless set. */
  fontSize?: number
  /** From 100 to 900: 400 unless set. */
  fontWeight?: number | `${number}` | "normal" | "bold"
  fontStyle?: "normal" | "italic" | "oblique"
  /** Pixels added between letters. */
  letterSpacing?: number
  textCase?: "original" | "upper" | "lower"
  color?: Color
  /** Another name for `color`. */
  fill?: Color
}

interface TextBoxProps extends FontProps, SizeProps {
  textAlign?: "left" | "center" | "right"
  /** Where the lines stand in the box; `"alphabetic"` sets them by their baseline. */
  textBaseline?: "top" | "middle" | "bottom" | "alphabetic"
  /** Line spacing, as a multiple of the line's height. */
  leading?: number
  /** Colour of a box behind the words. */
  background?: Color
  /** From 0 to 1. */
  backgroundOpacity?: number
  /** Pixels between the words and the edge of their background. */
  backgroundPadding?: number
  /** Pixels. */
  backgroundRadius?: number
}

export interface StageProps extends ElementProps {
  /** Colour around the scenes in the editor. */
  background?: Color
}

export interface SceneProps extends ElementProps, SizeProps, CornerProps, CropProps {
  /** Where the editor's canvas has the scene: pixels. */
  x?: number
  y?: number
  /** Colour of the frame. Without one, exports are transparent where their format can be. */
  fill?: Color
  /** Another name for `fill`. */
  color?: Color
  /** Frames per second; without it the scene follows its footage. */
  fps?: number
  /** Another name for `fps`. */
  frameRate?: number
  /** Decibels added to everything in the scene. */
  volume?: number
  /** The scene that the editor opens with. */
  active?: boolean
  /** The part that is captured and exported, in seconds of the scene. */
  workarea?: readonly [start: Time, end: Time]
  /** Pixels that the whole frame is blurred by. */
  blur?: number
}

export interface GroupProps extends VisualProps {}

export interface SequenceProps extends ClipProps {}

export interface RectProps extends BoxProps, TrimProps {
  /** Draws nothing: the parent shows only inside this shape, while the shape lasts. */
  clipPath?: boolean
  /** Another name for `clipPath`. */
  mask?: boolean
}

export interface VideoProps extends BoxProps, TrimProps, SoundProps {
  src: Source
  /** `"cover"` unless set. */
  objectFit?: ObjectFit
  /** Pictures per second of a folder of numbered pictures: 30 unless set. */
  frameRate?: number
}

export interface ImageProps extends BoxProps, TrimProps {
  src: Source
  /** `"cover"` unless set. */
  objectFit?: ObjectFit
  /** Pictures per second of a folder of numbered pictures: 30 unless set. */
  frameRate?: number
}

export interface LottieProps extends BoxProps, TrimProps {
  src: Source
  /** `"contain"` unless set. */
  objectFit?: ObjectFit
  /** Starts over at its end, until `end` or until what holds it ends. */
  loop?: boolean
}

export interface AudioProps extends ClipProps, TrimProps, SoundProps {
  src: Source
}

export interface TextProps extends VisualProps, TextBoxProps {}

export interface TextRangeProps extends ElementProps, FontProps {
  /** The first character, counted from 0. */
  start?: number
  /** The character after the last one. */
  end?: number
}

export interface CaptionsProps extends VisualProps, TextBoxProps, TrimProps {
  /** A transcript, or an .srt or .vtt file. Without one, the scene's own sound is transcribed. */
  src?: Source
  /** The id of a `<video>` or `<audio>` beside the captions: they show the words that it plays, when it plays them. */
  follow?: string
  /** `"classic"` unless set. */
  preset?: "classic" | "whisper" | "cascade" | "spotlight" | "paper" | "punch" | "stark"
  verticalAlign?: "top" | "center" | "bottom"
  /** Whether punctuation at the edges of words shows: hidden unless set. */
  punctuation?: "hide" | "show"
  /** Colours of the words that stand out: up to three. */
  colors?: readonly Color[]
  /** Another number transcribes the scene's sound anew. */
  seed?: number
}

export interface AdjustmentLayerProps extends ClipProps, PlaceProps, SizeProps {}

export interface MarkerProps extends ElementProps {
  /** In the scene, wherever the marker stands. */
  time: Time
  /** Without one, the marker is a point. */
  duration?: Time
  comment?: string
  /** One of the markers' colours, or `#` and 3 or 6 hex digits. */
  color?: MarkerColor | Lowercase<MarkerColor> | `#${string}`
}

export type MarkerColor =
  | "Red"
  | "Orange"
  | "Amber"
  | "Yellow"
  | "Lime"
  | "Green"
  | "Mint"
  | "Cyan"
  | "Sky"
  | "Blue"
  | "Indigo"
  | "Violet"
  | "Purple"
  | "Magenta"
  | "Pink"
  | "Gray"

interface PaintProps extends ElementProps, BlendProps {}

export interface SolidPaintProps extends PaintProps {
  color: Color
}

export interface GradientPaintProps extends PaintProps {
  /** The middle, as a share of the parent's width: 0.5 unless set. */
  x?: number
  /** The middle, as a share of the parent's height: 0.5 unless set. */
  y?: number
  /** Degrees clockwise. */
  rotation?: number
  /** Its length, as a share of the parent: 1 unless set. */
  scale?: number
  scaleX?: number
  scaleY?: number
}

export interface ColorStopProps extends ElementProps {
  color: Color
  /** From 0, where the gradient begins, to 1, where it ends. */
  offset?: number
  /** From 0 to 1. */
  opacity?: number
}

export interface MediaPaintProps extends PaintProps {
  src: Source
  /** `"cover"` unless set. */
  objectFit?: ObjectFit
}

export interface StrokeProps extends ElementProps, BlendProps {
  color: Color
  /** Pixels: 1 unless set. */
  width?: number
  join?: "miter" | "round" | "bevel"
  cap?: "butt" | "round" | "square"
  /** How far a sharp corner may reach, as a multiple of the width: 10 unless set. */
  miterLimit?: number
}

export interface ShadowProps extends ElementProps {
  color: Color
  /** From 0 to 1. */
  opacity?: number
  /** Pixels. */
  blur?: number
  /** Pixels to the right. */
  offsetX?: number
  /** Pixels down. */
  offsetY?: number
}

export interface EffectProps extends ElementProps {
  type: "blur" | "hueRotate" | "brightness" | "contrast" | "saturate" | "grayscale" | "invert" | "sepia" | "opacity"
  /** Pixels for `"blur"`, degrees for `"hueRotate"`, from 0 to 1 for the others. */
  value?: number
}

export interface MaskProps extends ElementProps {
  /** A mask file, or a folder of numbered pictures. */
  src: Source
  /** Where in the mask it begins. */
  sourceIn?: Time
  /** How much of the effect is kept off the rest: from 0 to 1. */
  opacity?: number
  /** The effect shows outside the shape only. */
  inverted?: boolean
  /** Pixels that the shape's edge is blurred by. */
  blur?: number
  /** How round the shape's outline is drawn, from 0 to 1: 0.25 unless set. */
  smoothing?: number
}

export interface AnimationProps extends ElementProps {
  /** `"gain"` fades the sound; `"appearWord"`, `"appearChar"` and `"scramble"` are for text. */
  type:
    | "fade"
    | "slideLeft"
    | "slideRight"
    | "slideUp"
    | "slideDown"
    | "grow"
    | "shrink"
    | "spin"
    | "twist"
    | "blur"
    | "appearWord"
    | "appearChar"
    | "scramble"
    | "gain"
  /** Whether it opens the clip or closes it: `"in"` unless set. */
  phase?: "in" | "out"
  /** 1 second unless set. */
  duration?: Time
  /** After the clip's start, or before its end. */
  delay?: Time
}

export interface KeyframeTrackProps extends ElementProps {
  /** The parent's prop that changes. */
  property: AnimatableProperty
}

/** What keyframes can change. */
export type AnimatableProperty =
  | keyof PlaceProps
  | keyof SizeProps
  | keyof CornerProps
  | keyof CropProps
  | keyof GradeNumbers
  | "opacity"
  | "volume"
  | "pan"
  | "color"
  | "fill"
  | "offset"
  | "blur"
  | "value"
  | "fontSize"
  | "letterSpacing"
  | "leading"
  | "background"
  | "backgroundOpacity"
  | "backgroundPadding"
  | "backgroundRadius"
  | `uniforms.${string}`

export interface KeyframeProps extends ElementProps {
  /** Seconds of the clip's file: with `sourceIn={5}` the clip begins at 5. */
  time: Time
  value: number | string | boolean
  /** How the value gets from here to the next keyframe: evenly unless set. */
  easing?: Easing
}

export type Easing =
  | "linear"
  | "easeIn"
  | "easeOut"
  | "easeInOut"
  | "gentle"
  | "snappy"
  | "bouncy"
  | "strong"
  /** The control points of a curve from 0, 0 to 1, 1. */
  | `cubicBezier(${string})`
  /** Bounce, from -1 to 1, and milliseconds. */
  | `spring(${number},${string})`
  | `steps(${string})`

export interface HtmlProps extends BoxProps {}

export interface HtmlPaintProps extends PaintProps {}

export interface ShaderPaintProps extends PaintProps {
  /** A WGSL module with `@fragment fn main(@location(0) uv: vec2f) -> @location(0) vec4f`. */
  wgsl: string
  /** Values of the uniforms that the shader declares in `@group(1)`; a vector of three or four may be a colour. */
  uniforms?: Readonly<Record<string, number | readonly number[] | Color>>
}

export interface SurfaceProps extends BoxProps {
  ref?: SurfaceNode | ((node: SurfaceNode) => void)
}

export interface SurfacePaintProps extends PaintProps {
  ref?: SurfaceNode | ((node: SurfaceNode) => void)
}

export interface SurfaceNode {
  /** The canvas to draw into. It has the size of its box. */
  readonly element: HTMLCanvasElement
}

/** Points of a curve, each `[x, y]` from 0 to 1. */
export type Curve = readonly (readonly [x: number, y: number])[]

export interface ColorGradeProps extends PaintProps, GradeNumbers {
  /** Whether the corrections from `temperature` to `blacks` count. */
  basic?: boolean
  /** Whether the look and its adjustments count. */
  creative?: boolean
  /** Whether the curves count. */
  curves?: boolean
  /** Whether the colours of shadows, midtones and highlights count. */
  wheels?: boolean
  /** Whether the colours that the `hsl` props pick out are corrected: not unless set. */
  hsl?: boolean
  /** Whether the vignette counts. */
  vignette?: boolean
  look?:
    | "none"
    | "tealOrange"
    | "warmFilm"
    | "coolBlue"
    | "bleachBypass"
    | "fadedMatte"
    | "monochrome"
    | "goldenHour"
    | "night"
  /** Shows what the `hsl` props pick out instead of the corrected picture. */
  hslShowMask?: "off" | "colorGray" | "colorBlack" | "whiteBlack"
  /** From each channel's value to its new one. */
  lumaCurve?: Curve
  redCurve?: Curve
  greenCurve?: Curve
  blueCurve?: Curve
  /** From a hue to its saturation: 0.5 changes nothing. */
  hueVsSat?: Curve
  /** From a hue to another hue: 0.5 changes nothing. */
  hueVsHue?: Curve
  /** From a hue to its lightness: 0.5 changes nothing. */
  hueVsLuma?: Curve
  /** From a lightness to its saturation: 0.5 changes nothing. */
  lumaVsSat?: Curve
  /** From a saturation to another one: 0.5 changes nothing. */
  satVsSat?: Curve
}

/** The numbers of a colour grade. */
interface GradeNumbers {
  /** From -100, cooler, to 100, warmer. */
  temperature?: number
  /** From -100, greener, to 100, more magenta. */
  tint?: number
  /** From 0 to 200: 100 changes nothing. */
  saturation?: number
  /** Stops, from -5 to 5. */
  exposure?: number
  /** From -100 to 100. */
  contrast?: number
  /** From -100 to 100. */
  highlights?: number
  /** From -100 to 100. */
  shadows?: number
  /** From -100 to 100. */
  whites?: number
  /** From -100 to 100. */
  blacks?: number
  /** How much of the `look` shows, from 0 to 200: 100 unless set. */
  lookIntensity?: number
  /** From 0 to 100. */
  fadedFilm?: number
  /** From -100 to 100. */
  sharpen?: number
  /** From -100 to 100; spares colours that are strong already. */
  vibrance?: number
  /** From 0 to 200: 100 changes nothing. */
  creativeSaturation?: number
  /** Degrees of the colour that shadows are tinted with. */
  shadowsHue?: number
  /** From 0 to 100. */
  shadowsAmount?: number
  /** How light the shadows are, from -100 to 100. */
  shadowsLevel?: number
  /** Degrees of the colour that midtones are tinted with. */
  midtonesHue?: number
  /** From 0 to 100. */
  midtonesAmount?: number
  /** How light the midtones are, from -100 to 100. */
  midtonesLevel?: number
  /** Degrees of the colour that highlights are tinted with. */
  highlightsHue?: number
  /** From 0 to 100. */
  highlightsAmount?: number
  /** How light the highlights are, from -100 to 100. */
  highlightsLevel?: number
  /** Degrees of the hue that is picked out. */
  hslHue?: number
  /** Degrees around that hue: 30 unless set. */
  hslHueRange?: number
  /** The least saturation that is picked out, from 0 to 100: 10 unless set. */
  hslSaturationMin?: number
  /** The least lightness that is picked out, from 0 to 100: 5 unless set. */
  hslLumaMin?: number
  /** The greatest lightness that is picked out, from 0 to 100: 95 unless set. */
  hslLumaMax?: number
  /** How soft the edge of what is picked out is, from 0 to 100: 20 unless set. */
  hslSoften?: number
  /** From -100 to 100, for what is picked out. */
  hslTemperature?: number
  /** From -100 to 100, for what is picked out. */
  hslTint?: number
  /** From 0 to 200, for what is picked out: 100 changes nothing. */
  hslSaturation?: number
  /** Degrees that what is picked out is turned by, from -180 to 180. */
  hslHueShift?: number
  /** From -5, dark edges, to 5, light ones. */
  vignetteAmount?: number
  /** How far from the middle it begins, from 0 to 100: 50 unless set. */
  vignetteMidpoint?: number
  /** From -100 to 100: 0 has the frame's shape, 100 is a circle. */
  vignetteRoundness?: number
  /** How soft it is, from 0 to 100: 50 unless set. */
  vignetteFeather?: number
}
