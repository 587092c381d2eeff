import { readdir, rm, stat } from "node:fs/promises"
import { join } from "node:path"
import { ifUnreadable } from "../../files/if-missing"

const DAY_MS = 24 * 60 * 60_000
/** After so many days without a start there, a project's scratch space and caches go, and then its agents' conversations. */
const [SCRATCH_DAYS, ALL_DAYS] = [10, 180]

/** Takes away what cages left that a crash ended, and what belongs to projects on which no agent works any more. */
export async function sweepCages(cageDir: string): Promise<void> {
  await rm(join(cageDir, "open"), { recursive: true, force: true })
  for (const harness of await readdir(cageDir).catch(ifUnreadable([]))) {
    for (const project of await readdir(join(cageDir, harness)).catch(ifUnreadable([]))) {
      const kept = join(cageDir, harness, project)
      const { mtimeMs } = await stat(kept)
      const days = (Date.now() - mtimeMs) / DAY_MS
      const old = days > ALL_DAYS ? [kept] : days > SCRATCH_DAYS ? [join(kept, "tmp"), join(kept, "caches")] : []
      for (const folder of old) await rm(folder, { recursive: true, force: true })
    }
  }
}
