// Draws a scene frame by frame for the main process, which encodes what it gets.

import { frameSize } from "../../../runtime/scene/frame-size"
import type { SceneNode } from "../../../runtime/scene/node"
import { type FrameReply, FrameWindow } from "../../../shared/export/frame-window"
import { type MadeFrom, sourceText } from "../../../shared/export/made-from"
import { offlineFiles } from "../../../shared/export/offline"
import { outputSize, placement } from "../../../shared/export/picture"
import type { ExportOrder, ExportPlan } from "../../../shared/export/plan"
import type { PixelFormat } from "../../../shared/export/planar"
import { Failure } from "../../../shared/failure"
import { exactRate } from "../../../shared/frame-rate"
import { frameTime } from "../../../shared/time"
import { bridge } from "../../host/bridge"
import { audioPlan } from "../../plan/audio-plan"
import { lostData } from "../../plan/offline-media"
import type { Window } from "../../plan/scene-clips"
import { drawExactly, type ExactMount, rateOf, settleCaptions, settleData, withMount } from "../exact-frame"
import { missingIn, requiredSpan } from "./covered"
import { type PictureReader, pictureReader } from "./picture-reader"

/**
 * Holds a job from the start of `exportScene` until it has ended in whatever way, so that
 * `cancelExport` can reach it by its id.
 */
const running = new Map<string, AbortController>()

export async function exportScene(order: ExportOrder): Promise<void> {
  const { jobId } = order
  const stop = new AbortController()
  // Registered before the mount is made: a cancel that comes while mounting is kept by the signal
  // and thrown at the top of `exportFrom`.
  running.set(jobId, stop)
  try {
    await withMount(order, (mount) => exportFrom(mount, order, stop.signal), { isLong: true })
  } finally {
    running.delete(jobId)
    // Sent after success, failure and cancel alike. Nobody waits for it, and its own failure must
    // not hide how the export ended.
    bridge.invoke("media:frames-close", jobId).catch(() => {})
  }
}

/** The export ends before its next frame. */
export function cancelExport(jobId: string): void {
  // The `Failure` is what `throwIfAborted` throws later on. A job that is unknown or has ended is
  // passed over.
  running.get(jobId)?.abort(new Failure("canceled", "Export canceled"))
}

/**
 * The waits come first because window and plan are read off the tree and the media, which they can
 * still change. Both waits have no limit, so captions made from the scene's own sound are waited
 * for too.
 */
async function exportFrom(mount: ExactMount, order: ExportOrder, signal: AbortSignal): Promise<void> {
  signal.throwIfAborted()
  await settleData(mount, Infinity)
  const scene = mount.scene(order.id)
  await settleCaptions(mount, scene, Infinity)
  await mount.media.inspect(scene)
  signal.throwIfAborted()
  const window = requiredSpan(mount, scene, order.id, order.range)
  const plan = planExport(mount, scene, window, order)
  const reader = order.video === false ? undefined : pictureReader(plan)
  // Not awaited yet, so that `standBy` can load the first frame at the same time.
  const begun = bridge.invoke("export:begin", order.jobId, plan)
  let isWhole = false
  const loading = reader && standBy(mount, scene, window[0], plan, order.jobId)
  try {
    const { ok, pixels = "rgba" } = await begun
    // Why it can't start stands on the job, unless it was canceled meanwhile.
    signal.throwIfAborted()
    if (!ok) throw new Error("The export could not start")
    if (reader) await drawFrames(mount, scene, window[0], plan, { reader, pixels, jobId: order.jobId }, signal)
    // Reached only when the last frame has been answered for; after a failure or a cancel the
    // reader is closed with false.
    isWhole = true
  } finally {
    reader?.close(isWhole)
    // Also awaited after a failure, since `withMount` destroys the mount next and the loading
    // still uses its media.
    await loading
  }
  await bridge.invoke("export:end", order.jobId, await madeFrom(mount))
}

async function madeFrom({ code, overrides, media }: ExactMount): Promise<MadeFrom> {
  const digest = await crypto.subtle.digest("SHA-256", new TextEncoder().encode(sourceText(code, overrides)))
  // Each byte becomes two hex digits, 10 as `0a`, so the digest has 64 characters.
  return {
    source: Array.from(new Uint8Array(digest), (byte) => byte.toString(16).padStart(2, "0")).join(""),
    files: media.usedFiles(),
  }
}

/** Loads what the first frame shows while the encoder starts. */
function standBy(mount: ExactMount, scene: SceneNode, start: number, plan: ExportPlan, jobId: string): Promise<void> {
  const { media } = mount
  const { width, height } = frameSize(scene)
  // These must stand before `prepare` and stay for the frames that follow: `settleFrame` hides the
  // mask views only while there is an export key.
  media.exportKey = jobId
  media.exportFps = plan.fps
  media.exportScale = placement(width, height, plan.width, plan.height).scale
  // Whoever draws it hears of a failure.
  return media.prepare(scene, start, mount.spans()).catch(() => {})
}

function planExport(mount: ExactMount, scene: SceneNode, window: Window, order: ExportOrder): ExportPlan {
  const { media } = mount
  const spans = mount.spans()
  const { width, height } = frameSize(scene)
  const offline = missingIn(mount, scene, window)
  const fps = order.fps ? exactRate(order.fps).value : rateOf(mount, scene, spans)
  // Rounds to whole frames, and to one at least. At 30 frames a second 2.02 s are 60.6, so 61
  // frames, and the plan's duration becomes 61 / 30 = 2.033 s.
  const frames = Math.max(1, Math.round((window[1] - window[0]) * fps))
  return {
    ...outputSize(width, height, order),
    fps,
    frames,
    duration: frames / fps,
    audio: audioPlan(media, scene, spans, window),
    alpha: !scene.props.fill,
    offline: order.video === false ? offlineFiles(offline) : offline,
    plays: media.playedFiles(),
  }
}

interface Sender {
  reader: PictureReader
  pixels: PixelFormat
  jobId: string
}

/** Draws each frame while the main process still writes the ones before it. */
async function drawFrames(
  mount: ExactMount,
  scene: SceneNode,
  start: number,
  { width, height, fps, frames, alpha }: ExportPlan,
  { reader, pixels, jobId }: Sender,
  signal: AbortSignal,
): Promise<void> {
  const frame = frameSize(scene)
  const place = placement(frame.width, frame.height, width, height)
  mount.host.setDelta(1 / fps)
  const { pictures } = reader
  // As many as there are pictures, because they are drawn into in turn: with three, frame 3 takes
  // the picture of frame 0 again.
  const inFlight = new FrameWindow(pictures.length)
  // The call copies them.
  const send = (bytes: Uint8Array, index: number) => bridge.invoke("export:frame", jobId, bytes, index)
  const sendRead = async (reading: Promise<Uint8Array>, index: number): Promise<FrameReply> => {
    const bytes = await reading
    const reply = send(bytes, index)
    // Handed back without waiting for the reply, as the bytes were copied when the call was made.
    reader.reuse(bytes)
    return reply
  }
  let reading: Promise<Uint8Array> | undefined
  // Starts from what the mount has lost by now, so only a change while drawing is sent.
  let { lostData: isTold } = mount
  // With 95 frames this is 10, so the films are checked after frames 10, 20 and so on to 90, and
  // after the last. With ten frames or fewer they are checked after each.
  const tenth = Math.ceil(frames / 10)
  for (let i = 0; i < frames; i++) {
    signal.throwIfAborted()
    const time = frameTime(start, i, fps)
    const picture = pictures[i % pictures.length]!
    const following = i + 1 < frames ? frameTime(start, i + 1, fps) : undefined
    const placing = { ...place, backdrop: alpha ? undefined : "#000" }
    // Planes can be the answer only if the encoder takes `yuv420p`; otherwise the frame is always
    // drawn.
    const planes = await drawExactly(picture, mount, scene, time, placing, following, pixels === "yuv420p")
    if (mount.lostData !== isTold) {
      isTold = mount.lostData
      await inFlight.push(bridge.invoke("export:lacks", jobId, lostData(isTold!, scene)))
    }
    // A failed reading is ignored here because `sendRead` awaits the same promise and passes the
    // failure on through the window.
    if (planes) {
      // The pictures before them go first, and the next frame takes their memory.
      await reading?.catch(() => {})
      await inFlight.push(send(planes, i))
    } else {
      reading = reader.read(picture, pixels)
      await inFlight.push(sendRead(reading, i))
    }
    if ((i + 1) % tenth === 0 || i + 1 === frames) await requireSameFilms(mount)
  }
  // Without this the export could be called whole while its last frames are still being written.
  await inFlight.drain()
}

/** Films and sounds are read until the last frame, and the file would show both what they were and what they are. */
async function requireSameFilms({ media }: ExactMount): Promise<void> {
  const [replaced] = await media.replacedFilms()
  if (replaced) throw new Failure("failed", `${replaced} was replaced while it was being exported. Export again.`)
}
