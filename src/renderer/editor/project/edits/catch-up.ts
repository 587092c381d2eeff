import type { Build } from "../picture/build"

/** A build that fails never comes on show. */
const LONGEST_BUILD_MS = 5000

/**
 * What adds, removes or moves elements shows only once it is built. Whoever plans the next edit by what is on show waits
 * for that, or quick keys would work on clips as they were.
 */
export function createCatchUp({ onMounted }: Pick<Build, "onMounted">) {
  let latest: Promise<unknown> = Promise.resolve()

  const nextBuild = () =>
    new Promise<void>((resolve) => {
      const end = () => {
        stop()
        clearTimeout(waiting)
        resolve()
      }
      const stop = onMounted(end)
      const waiting = setTimeout(end, LONGEST_BUILD_MS)
    })

  return {
    /** Waits for a write, and for the next build when that is to show what was written. */
    follow(needsBuild: Promise<boolean>): void {
      const shown = needsBuild.then((isBehind) => (isBehind ? nextBuild() : undefined))
      // Whoever writes hears what went wrong.
      latest = Promise.all([latest, shown.catch(() => {})])
    },
    caughtUp: async (): Promise<void> => void (await latest),
  }
}
