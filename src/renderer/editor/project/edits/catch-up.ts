import type { Main } from "../main"
import type { createBuild } from "../picture/build"
import { endOf } from "./patience"

/**
 * What adds, removes or moves elements shows only once it is built. Whoever plans the next edit by what is on show waits
 * for that, or quick keys would work on clips as they were.
 */
export function createCatchUp(id: string, main: Main, build: Pick<ReturnType<typeof createBuild>, "reached">) {
  let latest: Promise<unknown> = Promise.resolve()
  let awaited = 0

  async function shows(takesBuild: Promise<boolean>): Promise<void> {
    if (!(await takesBuild)) return
    const number = await main.invoke("project:current-build", id)
    await build.reached(number)
  }

  return {
    /**
     * Waits for a write, and if it takes a build, until that is on show. Whoever writes hears what went wrong, this never
     * fails.
     */
    follow(takesBuild: Promise<boolean>): Promise<void> {
      awaited++
      const shown = endOf(shows(takesBuild)).finally(() => awaited--)
      latest = Promise.all([latest, shown])
      return shown
    },
    isCaughtUp: () => awaited === 0,
    caughtUp: async (): Promise<void> => void (await latest),
  }
}
