import { stat } from "node:fs/promises"
import { availableParallelism } from "node:os"
import pLimit from "p-limit"
import { Failure } from "../../shared/failure"
import type { ProbeResult } from "../../shared/media/probe"
import { canceled, ffprobePath, lastLines, PROBE_TIMEOUT_MS, run } from "./ffmpeg"
import { probeFile } from "./probe-file"
import type { ProbeStore } from "./probe-store"

const known = new Map<string, { key: string; result: Promise<ProbeResult> }>()
let store: ProbeStore | null = null

/** Many at once only make each other wait; in turns the first answers come at once and the last no later. */
const slot = pLimit(Math.max(2, Math.min(8, availableParallelism())))

/** Where probes are kept from run to run; null keeps them for this run only. */
export function keepProbes(kept: ProbeStore | null): void {
  store = kept
}

/** What a media file is. One that has not changed is read once. */
export async function probe(path: string, signal?: AbortSignal): Promise<ProbeResult> {
  const { size, mtimeMs } = await stat(path)
  const key = `${size}:${mtimeMs}`
  const seen = known.get(path)
  if (seen?.key === key) return unlessAborted(seen.result, signal)
  const result = keptOrRead(path, size, key)
  known.set(path, { key, result })
  result.catch(() => {
    if (known.get(path)?.result === result) known.delete(path)
  })
  return unlessAborted(result, signal)
}

async function keptOrRead(path: string, size: number, key: string): Promise<ProbeResult> {
  const kept = await store?.get(path, key)
  if (kept) return kept
  const result = await slot(() => probeFile(path, size))
  // What could not be read is tried again after the next start.
  if (result.type !== "other") await store?.set(path, key, result)
  return result
}

/** Several callers may wait for one reading, so one that gives up leaves it running. */
function unlessAborted<T>(result: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return result
  return new Promise((resolve, reject) => {
    const abort = () => reject(canceled())
    if (signal.aborted) abort()
    signal.addEventListener("abort", abort)
    result.then(resolve, reject).finally(() => signal.removeEventListener("abort", abort))
  })
}

/**
 * When a video's last frame begins, for files that state no length, such as a browser's recordings. Reads the whole
 * file, but decodes nothing.
 */
export async function lastFrameTime(path: string, signal?: AbortSignal): Promise<number> {
  const args = ["-v", "error", "-select_streams", "v:0", "-show_entries", "packet=pts_time", "-of", "csv=p=0", path]
  const { stdout, stderr, code } = await run(ffprobePath(), args, { signal, timeoutMs: 5 * PROBE_TIMEOUT_MS })
  if (code !== 0) throw new Failure("failed", `could not measure it: ${lastLines(stderr, 1) || `exit ${code}`}`)
  return stdout
    .toString()
    .split("\n")
    .reduce((latest, line) => Math.max(latest, Number.parseFloat(line) || 0), 0)
}
