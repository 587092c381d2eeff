import type { EditorProject } from "../project/editor-project"

const FASTEST = 4

/** J (-1) and L (1) play in their direction, and each further press doubles the speed. */
export function shuttle({ playhead, playback }: EditorProject, direction: 1 | -1): void {
  const speed = playhead.playing() ? playback.rate() : 0
  if (speed * direction < 0) playback.pause()
  playback.play(shuttleRate(speed, direction))
}

/** 0 is standing still. */
export function shuttleRate(rate: number, direction: 1 | -1): number {
  return rate * direction > 0 ? Math.min(FASTEST, Math.abs(rate) * 2) * direction : direction
}
