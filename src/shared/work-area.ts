import { timeProp } from "./time"

/**
 * The part of a scene, in seconds, that plays and is exported unless another is asked for. `written` is the scene's
 * `workarea`: without a usable end, or with 0, it goes on to the end of the scene.
 */
export function workArea(written: unknown, length: number, fps: number): [start: number, end: number] {
  const [from, to] = Array.isArray(written) && written.length === 2 ? written : []
  const start = Math.max(0, timeProp(from, fps) ?? 0)
  return [start, Math.max(start, timeProp(to, fps) || length)]
}
