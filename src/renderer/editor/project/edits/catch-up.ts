import type { Address } from "../../../../shared/source/edits"
import type { Build } from "../picture/build"

/** A build that fails never comes on show. */
const LONGEST_BUILD_MS = 5000

/**
 * What adds, removes or moves elements shows only once it is built. Whoever plans the next edit by what is on show waits
 * for that, or quick keys would work on clips as they were.
 */
export function createCatchUp({ onMounted }: Pick<Build, "onMounted">) {
  let latest: Promise<unknown> = Promise.resolve()

  /** A build that was on its way already comes first, without what was added. */
  const nextBuild = (added: readonly Address[]) =>
    new Promise<void>((resolve) => {
      let builds = 0
      const end = () => {
        stop()
        clearTimeout(waiting)
        resolve()
      }
      const stop = onMounted(({ world }) => {
        builds++
        if (builds === 2 || added.every((source) => world.bySource(source))) end()
      })
      const waiting = setTimeout(end, LONGEST_BUILD_MS)
    })

  return {
    /** Waits for a write, and then for the build that shows it; `added` are its new elements, if it takes a build. */
    follow(added: Promise<readonly Address[] | undefined>): void {
      const shown = added.then((sources) => sources && nextBuild(sources))
      // Whoever writes hears what went wrong.
      latest = Promise.all([latest, shown.catch(() => {})])
    },
    caughtUp: async (): Promise<void> => void (await latest),
  }
}
