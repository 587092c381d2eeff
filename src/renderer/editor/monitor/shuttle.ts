import type { EditorProject } from "../project/editor-project"

const FASTEST = 4

/** J and L: each further press in one direction doubles the speed. */
export function shuttle({ playing, rate, play, pause }: EditorProject, direction: 1 | -1): void {
  const isSameWay = playing() && Math.sign(rate()) === direction
  if (playing() && !isSameWay) pause()
  play(isSameWay ? direction * Math.min(FASTEST, Math.abs(rate()) * 2) : direction)
}
