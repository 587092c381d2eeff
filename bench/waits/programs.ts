import type { ChildProcess } from "node:child_process"
import { subscribe } from "node:diagnostics_channel"
import { readFile } from "node:fs/promises"
import { setTimeout as sleep } from "node:timers/promises"

/** What ffmpeg and ffprobe did for this process, on Linux: other work on the machine changes neither. */
export interface ProgramWork {
  starts: number
  cpuS: number
}

let starts = 0
let running = 0

subscribe("child_process", (message) => {
  const { process: child } = message as { process: ChildProcess }
  child.once("spawn", () => {
    if (!/ff(mpeg|probe)$/.test(child.spawnfile)) return
    starts++
    running++
    child.once("exit", () => running--)
  })
})

/** Nothing was started for so long: all is done. */
const QUIET_MS = 4000

/** What the work brings about, until no program is at work any more. */
export async function programWork(work: () => Promise<unknown>): Promise<ProgramWork> {
  const before = { starts, cpuS: await endedCpuS() }
  await work()
  for (let seen = -1; seen !== starts || running > 0; ) {
    seen = starts
    await sleep(QUIET_MS)
  }
  return { starts: starts - before.starts, cpuS: (await endedCpuS()) - before.cpuS }
}

/** The processor time of all programs that have ended, which Linux counts in hundredths. */
async function endedCpuS(): Promise<number> {
  const fields = (await readFile("/proc/self/stat", "utf8")).split(") ")[1]!.split(" ")
  return (Number(fields[13]) + Number(fields[14])) / 100
}
