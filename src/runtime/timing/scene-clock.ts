// How the clocks of containers run against that of their scene.

import type { Span } from "./spans"

/** A time of this clock is `offset + time * scale` seconds of the scene. */
export interface SceneClock {
  offset: number
  scale: number
}

export const SCENE_CLOCK: SceneClock = { offset: 0, scale: 1 }

export const sceneTime = ({ offset, scale }: SceneClock, time: number) => offset + time * scale

/** The clock of a container's children, given the one that the container's own span is on. */
export function clockInside(clock: SceneClock, { origin, rate }: Pick<Span, "origin" | "rate">): SceneClock {
  return { offset: sceneTime(clock, origin), scale: clock.scale / rate }
}
