import { readFileSync, statSync, watch } from "node:fs"
import { basename, dirname, join } from "node:path"
import { nextDist } from "../integrations/launch"
import { log } from "../log/log"

/**
 * Tells when another build lies where the app starts from: an update of the system or a new build from source puts it
 * there at any time. `dist` is the folder of the scripts that run.
 */
export function watchOwnFiles(dist: string, replaced: (version: string) => void): void {
  const next = nextDist(dist)
  // An installed copy starts through a link to the folder of its version; others have just their build.
  const entry = next === dist ? dist : dirname(next)
  const first = stampOf(next)
  let last = first
  try {
    watch(dirname(entry), { persistent: false }, (_event, name) => {
      if (name !== basename(entry)) return
      const now = stampOf(next)
      if (!now || now === last) return
      last = now
      if (now !== first) replaced(versionOf(next))
    }).on("error", () => {})
  } catch (error) {
    log("warn", `[updates] cannot notice a new version: ${(error as Error).message}`)
  }
}

/** Nothing while a build is being put in place. */
function stampOf(dist: string): string | undefined {
  const main = statSync(join(dist, "main.js"), { throwIfNoEntry: false })
  return main && `${main.ino} ${main.mtimeMs}`
}

const versionOf = (dist: string): string => JSON.parse(readFileSync(join(dist, "..", "package.json"), "utf8")).version
