// The frame rate of a scene: its own, or that of the footage that it is cut from, so that no frame is repeated or lost.

import { exactRate, fpsLabel, standardRate } from "../../shared/frame-rate"
import { CONTAINER_TAGS } from "../../shared/source/tags"
import { writtenNumber } from "../prop-numbers"
import type { SceneNode } from "../scene/node"
import type { MediaLookup } from "./media-lookup"
import type { Spans } from "./spans"

const DEFAULT_FPS = 30

/** The fastest rate that a scene follows: more frames cost time and memory, and platforms take no more. */
const MAX_FOLLOW = 60

/** `src` is the file that plays longest at that rate. */
export type FootageRate = { fps: number; src: string }

export type SceneRate = { fps: number; from: "scene" | "footage" | "default"; footage?: FootageRate }

/** Without spans and media the footage is not looked at. */
export function sceneRate(scene: SceneNode, spans?: Spans, media?: MediaLookup): SceneRate {
  const stated = statedRate(scene)
  const footage = footageRate(scene, spans, media)
  if (stated) return { fps: stated, from: "scene", footage }
  return footage ? { fps: footage.fps, from: "footage", footage } : { fps: DEFAULT_FPS, from: "default" }
}

export function statedRate({ props }: SceneNode): number | undefined {
  const stated = writtenNumber(props.fps ?? props.frameRate)
  return stated !== undefined && stated > 0 && stated <= 240 ? stated : undefined
}

/** A sentence when the scene states another rate than its footage has. */
export function rateMismatch(scene: SceneNode, spans: Spans, media: MediaLookup): string | null {
  const { fps, from, footage } = sceneRate(scene, spans, media)
  if (from !== "scene" || !footage) return null
  const difference = exactRate(fps).value - exactRate(footage.fps).value
  if (Math.abs(difference) < 0.001) return null
  const [rate, follow] = [fpsLabel(fps), fpsLabel(footage.fps)]
  return (
    `The scene runs at ${rate} fps but its footage (${footage.src}) is ${follow} fps, so the export ` +
    `${difference > 0 ? "repeats" : "drops"} frames to fit and its timing drifts from the source. Set fps={${follow}} ` +
    `on the scene (or remove fps, and the scene follows its footage), unless the user asked for ${rate} fps.`
  )
}

/** Asked on every frame, so it is worked out once for each resolution. */
const followed = new WeakMap<Spans, Map<SceneNode, FootageRate | undefined>>()

/** The rate of the footage that fills most of the scene. */
function footageRate(scene: SceneNode, spans?: Spans, media?: MediaLookup): FootageRate | undefined {
  if (!spans || !media) return undefined
  const known = followed.get(spans) ?? new Map<SceneNode, FootageRate | undefined>()
  followed.set(spans, known)
  if (!known.has(scene)) known.set(scene, mostFootage(scene, spans, media))
  return known.get(scene)
}

function mostFootage(scene: SceneNode, spans: Spans, media: MediaLookup): FootageRate | undefined {
  /** Scene seconds by rate, and by file within each rate. */
  const seconds = new Map<number, number>()
  const files = new Map<number, Map<string, number>>()
  const add = (holder: SceneNode, scale: number) => {
    for (const node of holder.nodeChildren()) {
      const span = spans.get(node)
      if (!span || node.props.hidden) continue
      if (CONTAINER_TAGS.has(node.tag)) add(node, scale / span.rate)
      const { src } = node.props
      if (node.tag !== "video" || typeof src !== "string" || span.end <= span.start) continue
      const info = media.info(src, node)
      const fps = info && !info.error && info.hasVideo !== false && footageFps(info.fps, info.nominalFps)
      if (!fps) continue
      const length = (span.end - span.start) * scale
      const within = files.get(fps) ?? new Map<string, number>()
      files.set(fps, within.set(src, (within.get(src) ?? 0) + length))
      seconds.set(fps, (seconds.get(fps) ?? 0) + length)
    }
  }
  add(scene, 1)
  const fps = longest(seconds)
  return fps === undefined ? undefined : { fps, src: longest(files.get(fps)!)! }
}

/** The one with the most seconds; the first of equals, which the frames that cuts land on make differ by a few. */
function longest<T>(seconds: ReadonlyMap<T, number>): T | undefined {
  let most = 0
  let found: T | undefined
  for (const [each, length] of seconds) {
    if (found !== undefined && length < most + 0.1) continue
    most = length
    found = each
  }
  return found
}

/** The rate to follow for a file of that average and nominal rate. */
export function footageFps(average?: number, nominal?: number): number | undefined {
  let fps = standardRate(average) ?? standardRate(nominal)
  // Every second or fourth frame of fast footage is enough.
  while (fps && fps > MAX_FOLLOW) fps = standardRate(fps / 2) ?? DEFAULT_FPS
  return fps ?? ((average ?? 0) > 0 || (nominal ?? 0) > 0 ? DEFAULT_FPS : undefined)
}
