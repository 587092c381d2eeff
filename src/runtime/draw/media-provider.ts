import type { Transcript } from "../captions/transcript"
import type { Props, SceneNode } from "../scene/node"
import type { ShaderInput } from "../shader/prelude"
import type { UniformValues } from "../shader/uniforms"
import type { MediaLookup } from "../timing/media-lookup"
import type { Size } from "./box"
import type { DrawnSize } from "./drawn-box"

/**
 * What drawing asks of its host for pictures. Drawing never waits: a provider answers from what it has prepared
 * and gives null for what isn't ready. One that promises exact frames throws instead, which ends the draw.
 */
export interface MediaProvider extends MediaLookup {
  /** A still, or the frame of an image sequence at `time`. Image elements are the ones that shrink well. */
  image(src: string, node: SceneNode, time?: number): CanvasImageSource | null
  /** The frame of a video at `time`, in seconds of its source. `size` is the box that it is drawn in, and how much larger. */
  frame(src: string, node: SceneNode, time: number, size?: DrawnSize): CanvasImageSource | null
  /** As `frame`, behind a colour grade with these values, where that is known already and has just that many pixels. */
  gradedFrame?(
    src: string,
    node: SceneNode,
    time: number,
    grade: Readonly<Props>,
    pixels: Size,
  ): CanvasImageSource | undefined
  /** The animation at that source time, drawn at that size in device pixels. Good until the next call only. */
  lottie?(src: string, node: SceneNode, time: number, width: number, height: number): CanvasImageSource | null
  transcript(node: SceneNode): Transcript | null
  /**
   * The node's HTML content, laid out in a box of that size, as it is `time` seconds after its element's start. `scale` is
   * how many device pixels one pixel of the box is drawn on.
   */
  html(node: SceneNode, width: number, height: number, time: number, scale: number): CanvasImageSource | null
  /** What a `<mask>` covers at `time`, in seconds into its frames: a picture whose alpha is the mask, or an outline. */
  mask?(src: string, mask: SceneNode, time: number): CanvasImageSource | MaskOutline | null
  /** What a GPU paint makes of the frame, good until the current task ends; null while its program compiles. */
  shader?(paint: SceneNode, frame: ShaderFrame): ShaderOutput | null
  /** Why a GPU paint can't draw, as a sentence. */
  shaderError?(paint: SceneNode): string | null
  /** Whether the file was found but couldn't be decoded. */
  failed?(src: string, node: SceneNode): boolean
}

export interface MaskOutline {
  path: Path2D
  /** The space that the path is drawn in. It has the footage's proportions, which the grid of a mask file may not have. */
  width: number
  height: number
}

export type ShaderOutput = CanvasImageSource | ImageData

/** One run of a GPU paint over the pixels that its holder has drawn so far. */
export interface ShaderFrame extends ShaderInput {
  /** Those pixels, as large as the frame. */
  source: HTMLCanvasElement | OffscreenCanvas
  /** The picture that they are, pixel for pixel, where nothing else was drawn. */
  picture?: CanvasImageSource
  uniforms: UniformValues
}
