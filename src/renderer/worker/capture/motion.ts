/*
 * Renders one element's motion as a series of pictures of its scene. A first mount finds the
 * element, its scene and its motion windows, and turns these into moments to look at; capture then
 * renders the scene at those moments. Reported times are in scene seconds, but the moments handed
 * to capture count from the start of the work area.
 */
import { invalidInput } from "../../../shared/failure"
import { round } from "../../../shared/numbers"
import { EDGE } from "../../../shared/time"
import type { FilmOrder } from "../../../shared/worker/films"
import type { Motion, MotionWindow } from "../../../shared/worker/pictures"
import { enclosingScene } from "../../host/mount"
import { type ExactMount, stopIfCanceled, withMount, workAreaOf } from "../exact-frame"
import { capture } from "./capture"
import { motionOf } from "./motion-windows"

const MOTION_FPS = 12
/** Longer motion is looked at in larger steps. */
const MOTION_FRAMES = 24

/** Shows how one element moves, frame by frame. */
export async function motion({ id, ...film }: FilmOrder & { id: string }, signal: AbortSignal): Promise<Motion> {
  const { times, address, ...found } = await withMount(film, async (mount) => findMotion(mount, id))
  // Times come back empty when every moment of the windows falls outside the work area.
  if (times.length === 0) {
    throw invalidInput(`"${id}" moves outside the scene's work area, so there is nothing to render`)
  }
  stopIfCanceled(signal)
  const { images } = await capture({ ...film, id: address, times }, signal)
  return { ...found, images }
}

function findMotion(mount: ExactMount, id: string) {
  const node = mount.world.find(id)
  const scene = enclosingScene(node)
  if (!scene) throw invalidInput(`"${id}" is not an element inside a scene. Pass the id of the element that moves.`)
  const spans = mount.spans()
  const { start, end, windows } = motionOf(node, spans)
  const name = scene.id ?? scene.source
  if (!name) throw invalidInput(`The scene holding "${id}" has no id, so it cannot be rendered`)
  return {
    source: node.source ?? null,
    scene: name,
    // Two files may each have a scene of that id.
    address: scene.source ?? name,
    start: round(start),
    end: round(end),
    windows: windows.map(({ what, start, end }) => ({ what, start: round(start), end: round(end) })),
    times: timesIn(windows, workAreaOf(scene, spans)),
  }
}

/** The moments to look at, counted from the work area's start. */
function timesIn(windows: readonly MotionWindow[], [first, last]: readonly [number, number]): number[] {
  const length = windows.reduce((sum, { start, end }) => sum + end - start, 0)
  // Up to 2 s of motion in all is looked at 12 times a second; 4 s give a step of 4/24, a sixth of
  // a second.
  const step = Math.max(1 / MOTION_FPS, length / MOTION_FRAMES)
  const times = new Set<number>()
  for (const { start, end } of windows) {
    // The tolerance keeps a window's last moment when rounding errors push it slightly past the
    // end. Overlapping windows may yield the same moment, which the set holds once.
    for (let i = 0; start + i * step <= end + EDGE; i++) {
      const time = start + i * step
      // The scene is over at its end, and shows nothing.
      if (time >= first && time < last - EDGE) times.add(round(time - first, 4))
    }
  }
  return [...times].sort((a, b) => a - b)
}
