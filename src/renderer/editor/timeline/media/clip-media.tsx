/*
 * Draws the visible part of one clip on a canvas, as a waveform for the audio side and as a
 * filmstrip otherwise. `stripOf` gathers what the drawing needs into a flat record, and a memo
 * holds the last record while it compares equal, during a zoom, or while the clip's node has no
 * span. An effect repaints from that record alone. Peaks and pictures are asked for with a
 * `Sight`, which tells whether that part of the drawing is still wanted.
 */
import { createEffect, createMemo, untrack } from "solid-js"
import type { SceneNode } from "../../../../runtime/scene/node"
import { round } from "../../../../shared/numbers"
import type { Clip } from "../../lanes/tracks"
import { peaksOf, pictureAt, stillOf } from "../../project/media/clip-files"
import type { Sight } from "../../project/media/reading-order"
import { volumeTrack } from "../audio/volume-line"
import { waveformZone } from "../audio/waveform"
import type { Timeline } from "../timeline"
import { mediaSpeed } from "../view/media-speed"
import { NAME_H, THUMB_MIN_H } from "../view/sizes"
import styles from "./clip-media.module.css"
import { drawPictures, drawWaveform } from "./draw-media"
import { filmstripTiles, tileWidth } from "./filmstrip"

/** Narrower clips show nothing. */
const MIN_PICTURES_W = 20
const MIN_WAVEFORM_W = 3
/**
 * In device pixels, and a floor for the picture that is asked for, not for the space it is drawn
 * in.
 */
const LEAST_PICTURE_H = 24

/**
 * `start` and `end` are in seconds and `bodyH` is in pixels; the viewport's zoom, in pixels per
 * second, joins the two.
 */
interface ClipMediaProps {
  timeline: Timeline
  clip: Clip
  start: number
  end: number
  bodyH: number
  disabled: boolean
}

/** What the clip plays, in the part of it that is in view. */
export function ClipMedia(props: ClipMediaProps) {
  const { timeline } = props
  const { project } = timeline
  let canvas!: HTMLCanvasElement

  /** When somebody else changes the film under a drag, the lanes keep the clips from before until it ends. */
  const isGone = () => {
    const { node } = props.clip
    // Untracked, so that new spans alone do not run the memo again.
    return untrack(() => !project.picture.spans()?.get(node))
  }

  /**
   * All that the drawing depends on: moving the clip, most of its other changes, and every new build, change none of
   * it. While somebody zooms, what was drawn is stretched.
   */
  const strip = createMemo<Strip | undefined>(
    (last) => (last && (timeline.viewport.isZooming() || isGone()) ? last : stripOf(props)),
    undefined,
    { equals: isSame },
  )

  /** Somebody's look at a part of the drawing. */
  const sightOf = (drawn: Strip, x: number, width: number): Sight => ({
    by: canvas,
    where() {
      const { lanes, [drawn.isSound ? "audio" : "video"]: pane } = timeline.refs
      // Comparing by identity works because the memo keeps its old object when the new one is
      // equal; another object means that this drawing has been replaced.
      if (untrack(strip) !== drawn || !canvas.isConnected || !lanes || !pane) return "gone"
      const [place, across, down] = [canvas, lanes, pane].map((element) => element.getBoundingClientRect())
      // Sideways the part itself is tested against the lanes, but up and down the whole canvas
      // against its pane.
      const left = place!.left + x
      const isAcross = left < across!.right && left + width > across!.left
      return isAcross && place!.top < down!.bottom && place!.bottom > down!.top ? "seen" : "near"
    },
  })

  createEffect(() => {
    const drawn = strip()
    canvas.hidden = !drawn
    if (!drawn) return
    const { src, url, from, width, height, clipW, sourceIn, perPx, aspect, isStill, isSound, disabled } = drawn
    const ratio = devicePixelRatio
    // Setting the size also clears the canvas and resets its transform, so the `scale` below never
    // adds up from one drawing to the next.
    canvas.width = Math.max(1, Math.round(width * ratio))
    canvas.height = Math.max(1, Math.round(height * ratio))
    // Shares of the clip's width, so that a strip held during a zoom stretches with the clip: from
    // 200, 500 wide in a clip of 1000 gives 20% and 50%.
    Object.assign(canvas.style, {
      left: `${(from / clipW) * 100}%`,
      width: `${(width / clipW) * 100}%`,
      height: `${height}px`,
    })
    const context = canvas.getContext("2d")!
    context.scale(ratio, ratio)
    const file = { src, url }
    // Canvas pixels to seconds of the file: with `sourceIn` 4, `from` 200 and `perPx` 0.02, x = 50
    // gives 4 + 250 × 0.02 = 9.
    const sourceAt = (x: number) => sourceIn + (from + x) * perPx
    if (isSound) {
      const peaks = peaksOf(project, file, sightOf(drawn, 0, width))
      // Untracked, as a new clip object alone is no reason to redraw; changes of volume arrive
      // through `level` in the strip.
      const { node } = untrack(() => props.clip)
      if (peaks) drawWaveform(context, peaks, node, { width, height, sourceAt }, disabled)
      return
    }
    const tileW = tileWidth(height, aspect)
    const pixels = Math.max(LEAST_PICTURE_H, Math.round(height * ratio))
    drawPictures(context, filmstripTiles(clipW, tileW, [from, from + width]), [tileW, height], from, ({ x }) => {
      const sight = sightOf(drawn, x - from, tileW)
      if (isStill) return stillOf(project, file, sight)
      // `x` counts from the clip's head and `sourceAt` from the strip's, hence `x - from`. The
      // reach to either side is half a tile at most: with tiles of 100 and `perPx` 0.02 that is 1
      // second, but 0 before the first tile.
      const [time, half] = [Math.max(0, sourceAt(x - from)), (tileW / 2) * perPx]
      // Never from outside of the clip.
      return pictureAt(project, file, time, pixels, sight, [
        Math.min(half, x * perPx),
        Math.min(half, (clipW - x) * perPx),
      ])
    })
  })

  return <canvas ref={canvas} class={props.clip.side === "audio" ? styles.waveform : styles.pictures} hidden />
}

/**
 * Gives undefined when there is nothing to draw. The fields must stay plain values, since `isSame`
 * compares them one by one and a fresh object or function would force a redraw each time.
 */
function stripOf({ timeline, clip, start, end, bodyH, disabled }: ClipMediaProps) {
  const { project } = timeline
  const { node, side } = clip
  timeline.lanes.followClip(clip)
  const zoom = timeline.viewport.zoom()
  // Rounded, because moving a clip can shift the last digits of `end - start`, and that would
  // count as a new width.
  const length = round(end - start, 6)
  const clipW = length * zoom
  const isSound = side === "audio"
  const height = Math.round(isSound ? waveformZone(bodyH) : bodyH - NAME_H - 1)
  // A disabled clip loses its pictures but keeps its waveform, which is drawn fainter.
  const isShown = isSound ? clipW > MIN_WAVEFORM_W : !disabled && bodyH > THUMB_MIN_H && clipW > MIN_PICTURES_W
  const info = timeline.lanes.mediaOf(node)
  const { src } = node.props
  if (!isShown || !info || typeof src !== "string") return undefined
  // The address and the span are read untracked: a new build alone does not run this again, and
  // their current values are picked up when something else does.
  const url = untrack(() => project.picture.mount()?.media.resolve(src)?.url)
  const span = untrack(() => project.picture.spans()?.get(node))
  const window = timeline.viewport.drawn()
  // At zoom 100, a clip from 2 to 12 in a window from 5 to 8 gives `from` 300 and `width` 600 -
  // 300 = 300. A clip outside the window gets a width of zero or less and is dropped below.
  const from = Math.max(0, Math.floor((window.from - start) * zoom))
  const width = Math.min(clipW, Math.ceil((window.to - start) * zoom)) - from
  if (url === undefined || !span || width <= 0) return undefined
  return {
    src,
    url,
    from,
    width,
    height,
    clipW,
    sourceIn: span.sourceIn,
    perPx: round(mediaSpeed(span, length), 6) / zoom,
    aspect: node.tag === "image" ? 1.6 : (info.width ?? 0) / (info.height ?? 0),
    isStill: node.tag === "image",
    isSound,
    disabled,
    level: isSound ? levelKey(node) : "",
  }
}

type Strip = NonNullable<ReturnType<typeof stripOf>>

function isSame(a: Strip | undefined, b: Strip | undefined): boolean {
  if (!a || !b) return a === b
  // `Object.is` takes NaN as equal to itself, so a film without known dimensions, whose aspect is
  // 0 / 0, does not redraw each time.
  return (Object.keys(a) as (keyof Strip)[]).every((key) => Object.is(a[key], b[key]))
}

/** Changes with the clip's level. */
function levelKey(node: SceneNode): string {
  // Joined into one string so that `isSame` can compare it by value; without a volume track it
  // holds just the clip's own volume.
  const keys = volumeTrack(node)?.childrenOf("keyframe") ?? []
  return [node.props.volume, ...keys.flatMap(({ props }) => [props.time, props.value, props.easing])].join(" ")
}
