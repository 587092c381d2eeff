import type { Address } from "../../../../shared/source/edits"
import type { Build } from "../picture/build"

/** A build that can't be shown never comes. */
const LONGEST_BUILD_MS = 5000
/** Each change of the source brings about a build by then. */
const SETTLED_MS = 400

/**
 * What adds, removes or moves elements shows only once it is built. Whoever plans the next edit by what is on show waits
 * for that, or quick keys would work on clips as they were.
 */
export function createCatchUp({ onMounted, asked }: Pick<Build, "onMounted" | "asked">) {
  let latest: Promise<unknown> = Promise.resolve()
  let awaited = 0

  /** The first build that was asked for after a write has it, and one that was on its way already may have it. */
  const nextBuild = (added: readonly Address[]) =>
    new Promise<void>((resolve) => {
      const before = asked()
      const end = () => {
        stop()
        clearTimeout(waiting)
        resolve()
      }
      const stop = onMounted(({ world }) => {
        const hasIt = asked() > before || (added.length > 0 && added.every((source) => world.bySource(source)))
        clearTimeout(waiting)
        if (hasIt) end()
        else waiting = setTimeout(end, SETTLED_MS)
      })
      let waiting = setTimeout(end, LONGEST_BUILD_MS)
    })

  return {
    /**
     * Waits for a write, and then for the build that shows it; `added` are its new elements, if it takes a build. Whoever
     * writes hears what went wrong, this never fails.
     */
    follow(added: Promise<readonly Address[] | undefined>): Promise<void> {
      awaited++
      const shown = added
        .then((sources) => sources && nextBuild(sources))
        .catch(() => {})
        .finally(() => awaited--)
      latest = Promise.all([latest, shown])
      return shown
    },
    isCaughtUp: () => awaited === 0,
    caughtUp: async (): Promise<void> => void (await latest),
  }
}
