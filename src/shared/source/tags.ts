// The vocabulary of composition source: which element names mean something, and what each kind of element is.

export const COMPOSITION_TAGS = [
  "stage",
  "scene",
  "group",
  "rect",
  "video",
  "image",
  "lottie",
  "audio",
  "text",
  "textRange",
  "sequence",
  "captions",
  "adjustmentLayer",
  "marker",
  "solidPaint",
  "linearGradientPaint",
  "radialGradientPaint",
  "imagePaint",
  "videoPaint",
  "colorStop",
  "stroke",
  "shadow",
  "effect",
  "mask",
  "animation",
  "keyframeTrack",
  "keyframe",
  "htmlPaint",
  "html",
  "shaderPaint",
  "colorGrade",
  "surfacePaint",
  "surface",
] as const

export type CompositionTag = (typeof COMPOSITION_TAGS)[number]

const tags = (...names: CompositionTag[]): ReadonlySet<string> => new Set(names)

/** Fills of the parent's box. */
export const PAINT_TAGS = tags(
  "solidPaint",
  "linearGradientPaint",
  "radialGradientPaint",
  "imagePaint",
  "videoPaint",
  "htmlPaint",
  "surfacePaint",
  "shaderPaint",
  "colorGrade",
)

/** Styles, effects and animation of the parent. */
export const STYLE_TAGS = tags(
  "stroke",
  "shadow",
  "effect",
  "mask",
  "animation",
  "keyframeTrack",
  "keyframe",
  "colorStop",
  "textRange",
)

/** Clips that put a picture on screen. */
export const VISUAL_TAGS = tags("rect", "video", "image", "lottie", "text", "html", "surface", "captions")

/** Clips with sound to compare and ranges to keep. */
export const MEDIA_TAGS = tags("video", "audio")

/** Elements that play a file along its own time: their `sourceIn` picks what of it. */
export const SLIP_TAGS = tags("video", "audio", "lottie", "captions")

/** Elements that hold clips on a clock of their own. */
export const CONTAINER_TAGS = tags("group", "sequence")

/** Notes about the timeline: in the tree for tools to read, never painted. */
export const NOTE_TAGS = tags("marker")

/** A `rect`, `text`, `image`, `mask` or `marker` inside one of these is SVG content, no composition element. */
export const SVG_CONTAINERS: ReadonlySet<string> = new Set([
  "svg",
  "g",
  "defs",
  "symbol",
  "marker",
  "mask",
  "clipPath",
  "pattern",
  "filter",
  "linearGradient",
  "radialGradient",
  "textPath",
  "tspan",
  "switch",
])

/** Elements that show a page of the web: what stands in them is HTML, but for what a composition hangs on any element. */
const PAGE_TAGS = tags("html", "htmlPaint")
export const DECORATION_TAGS = tags("keyframeTrack", "animation", "effect", "shadow", "stroke", "solidPaint", "mask")

/**
 * Whether an element belongs to a page, by what holds it besides control flow. Its id is the page's own then, whose styles and
 * drawings go by it.
 */
export function isInPage(tag: string, holder: string, isHolderInPage: boolean): boolean {
  return PAGE_TAGS.has(holder) ? !DECORATION_TAGS.has(tag) : isHolderInPage
}

/** Modules that the app provides at run time: bundles import them and never contain them. */
export const HOST_MODULES = ["@pelmor/jsx"] as const

/** The one prop in which compiled code gives an element all props that its source writes out: names and values in turn. */
export const WRITTEN_PROPS = "$"

/** The prop by which compiled code says of an element that uses a component which one it is. */
export const USE_PROP = "__use"

/** An element that never changes, as compiled code holds it: its props are names and values in turn. */
export type Inert = readonly [tag: string, props: readonly unknown[], inside?: readonly (Inert | string)[]]

/**
 * Makes such elements from their JSON. No module declares the function: the realm provides it. Another name would have all
 * exports count as older than their films, which are known by their code.
 */
export const MAKE_INERTS = "$stills"

/** Components of the reactive framework that do nothing without their import. */
export const CONTROL_FLOW: ReadonlySet<string> = new Set([
  "For",
  "Index",
  "Show",
  "Switch",
  "Match",
  "Dynamic",
  "Portal",
  "ErrorBoundary",
  "Suspense",
])

function pascal(name: string): string {
  if (!name) throw new Error("pascal() needs a non-empty tag name.")
  return name.charAt(0).toUpperCase() + name.slice(1)
}

/** From a tag written like a component to the tag that was meant. */
export const PASCAL_TO_TAG: ReadonlyMap<string, CompositionTag> = new Map(
  COMPOSITION_TAGS.map((tag) => [pascal(tag), tag]),
)
