import type { LaneHints } from "./tracks"

const WAIT_MS = 1000

/** Writes the lanes of each scene down once they have settled, so that a project opens again as it was. */
export class KeptLanes {
  readonly #written = new Map<string, string>()
  readonly #waiting = new Map<string, ReturnType<typeof setTimeout>>()

  keep(scene: string, lanes: LaneHints, write: (lanes: LaneHints) => void): void {
    clearTimeout(this.#waiting.get(scene))
    const settled = () => {
      const text = JSON.stringify(lanes)
      if (text === this.#written.get(scene)) return
      this.#written.set(scene, text)
      write(lanes)
    }
    this.#waiting.set(scene, setTimeout(settled, WAIT_MS))
  }
}
