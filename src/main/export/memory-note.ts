import { readdir, readFile } from "node:fs/promises"
import { freemem, totalmem } from "node:os"
import { run } from "../media/ffmpeg"
import { readersHeld } from "../media/frames/frame-readers"

// Exports are where memory runs out, so their log says who holds it.

/** " (app memory 800 MB, ...)"; what can't be read is left out. */
export async function memoryNote(encoder: number | undefined): Promise<string> {
  const { bytes, pids } = readersHeld()
  const programs = [...pids, ...(encoder ? [encoder] : [])]
  const own = await ownProcesses()
  const isProgram = ({ pid }: Process) => programs.includes(pid)
  const parts = [
    own && `app memory ${megabytes(sum(own.filter((process) => !isProgram(process))))} MB`,
    `${pids.length} frame reader(s) open holding ${megabytes(bytes)} MB`,
    own && `ffmpeg ${megabytes(sum(own.filter(isProgram)))} MB`,
    `system free ${megabytes(freemem())} MB of ${megabytes(totalmem())} MB`,
  ]
  return ` (${parts.filter(Boolean).join(", ")})`
}

interface Process {
  pid: number
  parent: number
  bytes: number
}

/** This process and all below it, windows and ffmpegs included. */
async function ownProcesses(): Promise<Process[] | undefined> {
  if (process.platform === "win32") return
  // To start a program halts an app that holds much memory for a moment.
  if (process.platform === "linux") return listedByKernel()
  const listed = await run("ps", ["-A", "-o", "pid=,ppid=,rss="], { timeoutMs: 1000 }).catch(() => undefined)
  const all = listed?.stdout
    .toString()
    .trim()
    .split("\n")
    .map((line) => line.trim().split(/\s+/).map(Number))
    .map(([pid = 0, parent = 0, kilobytes = 0]) => ({ pid, parent, bytes: kilobytes * 1024 }))
  return all && familyIn(all)
}

/** Other people's processes. They are looked at once: hundreds of them with every note would hold the frames up. */
let strangers = new Set<number>()

async function listedByKernel(): Promise<Process[]> {
  const pids = (await readdir("/proc")).map(Number).filter(Boolean)
  const family = familyIn(await Promise.all(pids.filter((pid) => !strangers.has(pid)).map(readProcess)))
  const own = new Set(family.map(({ pid }) => pid))
  strangers = new Set(pids.filter((pid) => !own.has(pid)))
  return family
}

const hasEnded = () => ""

async function readProcess(pid: number): Promise<Process> {
  const status = await readFile(`/proc/${pid}/status`, "utf8").catch(hasEnded)
  const field = (name: string) => Number(new RegExp(`^${name}:\\s*(\\d+)`, "m").exec(status)?.[1] ?? 0)
  return { pid, parent: field("PPid"), bytes: field("VmRSS") * 1024 }
}

function familyIn(processes: readonly Process[]): Process[] {
  const family = new Set([process.pid])
  // A child can be listed before its parent.
  for (let known = 0; known < family.size; ) {
    known = family.size
    for (const { pid, parent } of processes) if (family.has(parent)) family.add(pid)
  }
  return processes.filter(({ pid }) => family.has(pid))
}

const sum = (processes: readonly Process[]) => processes.reduce((total, { bytes }) => total + bytes, 0)
const megabytes = (bytes: number) => Math.round(bytes / 2 ** 20)
