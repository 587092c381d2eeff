import { writtenTime } from "./time"

/**
 * The part of a scene, in seconds, that plays and is exported unless another is asked for. `written` is the scene's
 * `workarea`: without a usable end it goes on to the end of the scene.
 */
export function workArea(written: unknown, length: number): [start: number, end: number] {
  const [from, to] = Array.isArray(written) && written.length === 2 ? written : []
  const start = Math.max(0, writtenTime(from) ?? 0)
  return [start, Math.max(start, writtenTime(to) || length)]
}
