import { readdir, readFile } from "node:fs/promises"
import { freemem, totalmem } from "node:os"
import { run } from "../ffmpeg"
import { readersHeld } from "../frames/frame-readers"

// Exports are where memory runs out, so their log says who holds it.

/** " (app memory 800 MB, ...)"; what can't be read is left out. */
export async function memoryNote(encoder: number | undefined): Promise<string> {
  const { bytes, pids } = readersHeld()
  const programs = [...pids, ...(encoder ? [encoder] : [])]
  const processes = await runningProcesses()
  const parts = [
    processes && `app memory ${megabytes(appMemory(processes, programs))} MB`,
    `${pids.length} frame reader(s) open holding ${megabytes(bytes)} MB`,
    processes && `ffmpeg ${megabytes(sum(processes.filter(({ pid }) => programs.includes(pid))))} MB`,
    `system free ${megabytes(freemem())} MB of ${megabytes(totalmem())} MB`,
  ]
  return ` (${parts.filter(Boolean).join(", ")})`
}

interface Process {
  pid: number
  parent: number
  bytes: number
}

async function runningProcesses(): Promise<Process[] | undefined> {
  if (process.platform === "win32") return
  // To start a program halts an app that holds much memory for a moment.
  if (process.platform === "linux") return listedByKernel()
  const listed = await run("ps", ["-A", "-o", "pid=,ppid=,rss="], { timeoutMs: 1000 }).catch(() => undefined)
  return listed?.stdout
    .toString()
    .trim()
    .split("\n")
    .map((line) => line.trim().split(/\s+/).map(Number))
    .map(([pid = 0, parent = 0, kilobytes = 0]) => ({ pid, parent, bytes: kilobytes * 1024 }))
}

async function listedByKernel(): Promise<Process[]> {
  const pids = (await readdir("/proc")).map(Number).filter(Boolean)
  return Promise.all(
    pids.map(async (pid) => {
      // A process may have ended since.
      const status = await readFile(`/proc/${pid}/status`, "utf8").catch(() => "")
      const field = (name: string) => Number(new RegExp(`^${name}:\\s*(\\d+)`, "m").exec(status)?.[1] ?? 0)
      return { pid, parent: field("PPid"), bytes: field("VmRSS") * 1024 }
    }),
  )
}

/** This process and all below it, windows included, without the ffmpegs. */
function appMemory(processes: readonly Process[], programs: readonly number[]): number {
  const family = new Set([process.pid])
  // A parent is listed before its children, except after the ids have wrapped around.
  for (const { pid, parent } of processes) if (family.has(parent) && !programs.includes(pid)) family.add(pid)
  return sum(processes.filter(({ pid }) => family.has(pid)))
}

const sum = (processes: readonly Process[]) => processes.reduce((total, { bytes }) => total + bytes, 0)
const megabytes = (bytes: number) => Math.round(bytes / 2 ** 20)
