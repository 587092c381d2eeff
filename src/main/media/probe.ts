import { stat } from "node:fs/promises"
import { availableParallelism } from "node:os"
import pLimit from "p-limit"
import type { ProbeResult } from "../../shared/media/probe"
import { remember } from "../../shared/remember"
import { type FileVersion, fileVersion } from "../files/content/file-version"
import { untilAborted } from "../processes/until-aborted"
import { readAlike } from "./alike/alike"
import { noFile, probeFile } from "./probe-file"
import type { ProbeStore } from "./probe-store"

let store: ProbeStore | null = null

/** Many at once only make each other wait; in turns the first answers come at once and the last no later. */
const slot = pLimit(Math.max(2, Math.min(8, availableParallelism())))

/** Counts the changes of what a probe tells: what an older version kept is read anew. */
const FACTS = 6

/** Where probes are kept from run to run; null keeps them for this run only. */
export function keepProbes(kept: ProbeStore | null): void {
  store = kept
}

/** What a media file is. One that has not changed is read once, for all who ask: one who gives up leaves that running. */
export async function probe(path: string, signal?: AbortSignal): Promise<ProbeResult> {
  const found = await stat(path)
  // Whoever reads a pipe waits for it, and a device never ends.
  if (!found.isFile()) return noFile(path, found.isDirectory())
  return untilAborted(keptOrRead(await fileVersion(path, found)), signal)
}

const keptOrRead = remember(
  async ({ path, size, version }: FileVersion): Promise<ProbeResult> => {
    const key = `${version}:${FACTS}`
    const kept = await store?.get(path, key)
    if (kept) return kept
    const result = await readAlike(path, size, () => slot(() => probeFile(path, size)))
    // What could not be read is tried again after the next start.
    if (result.type !== "other") await store?.set(path, key, result)
    return result
  },
  { most: 20_000 },
)
