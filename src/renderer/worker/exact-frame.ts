// A project mounted for one job, and its scenes drawn exactly: the road to every picture that leaves the worker.

import { hideMaskViews } from "../../runtime/draw/draw-film"
import { drawScene } from "../../runtime/draw/draw-scene"
import type { SceneNode } from "../../runtime/scene/node"
import { tagged } from "../../runtime/scene/world"
import { sceneRate } from "../../runtime/timing/frame-rate"
import type { Spans } from "../../runtime/timing/spans"
import { Failure } from "../../shared/failure"
import { exactRate } from "../../shared/frame-rate"
import { within } from "../../shared/within"
import { workArea } from "../../shared/work-area"
import type { FilmOrder } from "../../shared/worker/films"
import { BrowserMedia } from "../host/media/browser-media"
import type { ExactFrame } from "../host/media/exact/prepare"
import { freshMount, type Mount, type MountOptions, type OpenMedia } from "../host/mount"
import { filmAlone } from "./film-alone"

export type ExactMount = Mount<BrowserMedia>

/** Does the work on a mount of its own, which ends with it. */
export async function withMount<Result>(
  { projectId, reader }: FilmOrder,
  work: (mount: ExactMount) => Promise<Result>,
  { hasWords, ...options }: Pick<MountOptions<BrowserMedia>, "inspect" | "isLong"> & { hasWords?: boolean } = {},
): Promise<Result> {
  const openMedia: OpenMedia<BrowserMedia> = (...means) => new BrowserMedia(...means, { reader, hasWords })
  const mount = await freshMount({ projectId, openMedia, ...options })
  try {
    await mount.media.settle(mount.world.root)
    await document.fonts.ready
    return await work(mount)
  } finally {
    mount.destroy()
  }
}

/** How long the scene lasts, in seconds. */
export const lengthOf = (scene: SceneNode, spans: Spans) => spans.sceneDuration.get(scene) ?? 0

export const workAreaOf = (scene: SceneNode, spans: Spans) =>
  workArea(scene.props.workarea, lengthOf(scene, spans), scene.fps)

/** The scene's exact rate: 30000/1001, not 29.97. */
export function rateOf({ media }: ExactMount, scene: SceneNode, spans: Spans): number {
  return exactRate(sceneRate(scene, spans, media).fps).value
}

/** Whoever only asks about a film waits this long for captions that are being made. What stands in their way is known by then. */
export const SOON_MS = 3000

/** Waits for the data that the composition loads before it is drawn, and for what it then shows. */
export async function settleData(mount: ExactMount, patienceMs: number): Promise<void> {
  await within(patienceMs, mount.settleHolds())
  await mount.media.settle(mount.world.root)
}

/**
 * Waits until the captions below have their transcripts. Those made from the scene's own sound take minutes the first
 * time: `patienceMs` says how long to wait for them.
 */
export async function settleCaptions({ media }: ExactMount, root: SceneNode, patienceMs: number): Promise<void> {
  const captions = tagged(root, "captions").filter(({ props }) => !props.hidden && (patienceMs > 0 || props.src))
  for (const node of captions) media.transcript(node)
  const settled = (isMade: boolean) =>
    Promise.all(captions.filter(({ props }) => !props.src === isMade).map((node) => media.transcriptSettled(node)))
  await Promise.all([settled(false), within(patienceMs, settled(true))])
}

/** Stops a job whose scene has a clip that could not be lined up with the one that it names. */
export function requireSynced(scene: SceneNode, spans: Spans): void {
  const [failure] = issuesIn(scene, spans)
  if (failure) throw new Failure("failed", `${nameOf(failure.node)}: ${failure.message}`)
}

export const issuesIn = (root: SceneNode, { issues }: Spans) => issues.filter(({ node }) => isWithin(node, root))

/** Whether the node is `root` or stands below it. */
export function isWithin(node: SceneNode, root: SceneNode): boolean {
  return node === root || (node.parent !== undefined && isWithin(node.parent, root))
}

const nameOf = ({ source, tag }: SceneNode) => source ?? `<${tag}>`

const ahead = new WeakMap<ExactMount, { time: number; synced: Promise<void> }>()

/** Brings the composition on its way to that second, where the next frame is drawn. */
function syncAhead(mount: ExactMount, time: number): void {
  mount.host.setTime(time)
  const synced = mount.sync()
  // Whoever draws the frame hears of a failure.
  synced.catch(() => {})
  ahead.set(mount, { time, synced })
}

/** Brings the composition and all that it shows to that second of the scene. */
async function settleFrame(
  mount: ExactMount,
  scene: SceneNode,
  time: number,
  following?: number,
  findAlone?: () => ExactFrame["alone"],
): Promise<Uint8Array | undefined> {
  const { media } = mount
  const next = ahead.get(mount)
  ahead.delete(mount)
  if (next?.time === time) await next.synced
  else {
    mount.host.setTime(time)
    await mount.sync()
  }
  await mount.settleHolds()
  if (media.exportKey !== undefined) hideMaskViews(scene)
  if (following !== undefined && mount.mayGoOn) {
    mount.keepTree()
    syncAhead(mount, following)
  }
  // What the composition shows from now on is new to the media: a clip may have to be measured before it has a place.
  await media.settle(mount.world.root)
  mount.spans()
  await media.syncsSettled()
  requireSynced(scene, mount.spans())
  const alone = findAlone?.()
  await media.prepare(scene, time, mount.spans(), alone)
  return alone && media.planes(alone.clip)
}

/** Where the scene lands in a picture, and what is behind it; without a backdrop the picture is cleared. */
export interface Placing {
  scale: number
  x?: number
  y?: number
  backdrop?: string
}

/**
 * Draws the scene at that second, whatever the picture held before. The project computes the one of the `following` frame
 * meanwhile. Where the picture would be nothing but a film's frame, that one may be the answer instead of a drawing, in the
 * form that encoders take. It is good until the next call.
 */
export async function drawExactly(
  picture: CanvasRenderingContext2D,
  mount: ExactMount,
  scene: SceneNode,
  time: number,
  placing: Placing,
  following?: number,
  mayBeFilm = false,
): Promise<Uint8Array | undefined> {
  mount.host.setResolution(placing.scale)
  mount.media.exportScale = placing.scale
  const findAlone = mayBeFilm ? () => aloneIn(picture, mount, scene, time, placing) : undefined
  const planes = await settleFrame(mount, scene, time, following, findAlone)
  if (!planes) {
    draw(picture, mount, scene, time, placing)
    if (mount.hasSizedSurfaces) {
      // Only the draw could tell how large they are, and the project has yet to draw into them at that size.
      await settleFrame(mount, scene, time)
      draw(picture, mount, scene, time, placing)
    }
    await mount.media.shadersFinished()
  }
  mount.followAgain()
  if (following !== undefined && !ahead.has(mount)) syncAhead(mount, following)
  return planes
}

function aloneIn(
  { canvas: { width, height } }: CanvasRenderingContext2D,
  mount: ExactMount,
  scene: SceneNode,
  time: number,
  { scale, x = 0, y = 0 }: Placing,
): ExactFrame["alone"] {
  const size = { width, height }
  const clip = filmAlone(scene, time, { media: mount.media, spans: mount.spans(), scale }, { x, y }, size)
  return clip && { clip, size }
}

function draw(
  picture: CanvasRenderingContext2D,
  mount: ExactMount,
  scene: SceneNode,
  time: number,
  { scale, x = 0, y = 0, backdrop }: Placing,
): void {
  const { width, height } = picture.canvas
  if (backdrop) {
    picture.fillStyle = backdrop
    picture.fillRect(0, 0, width, height)
  } else {
    picture.clearRect(0, 0, width, height)
  }
  picture.save()
  picture.translate(x, y)
  try {
    drawScene(picture, scene, time, { media: mount.media, spans: mount.spans(), scale })
  } finally {
    picture.restore()
  }
}

export function stopIfCanceled(signal: AbortSignal): void {
  if (signal.aborted) throw new Failure("canceled", "The call was canceled.")
}
