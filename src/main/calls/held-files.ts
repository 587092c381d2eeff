// While a tool runs for an agent of the app's own, that agent may put a link in the place of a file that it has named, and
// the tool would follow it out of the project. So a file is opened once: what was opened is looked at, and read by whoever
// reads on. The tools keep to its name, and only those that read go by `held`:
//
//   await copyFile(held(source), copy)

import { AsyncLocalStorage } from "node:async_hooks"
import { closeSync, constants, fstatSync, mkdtempSync, openSync, readlinkSync, rmSync, symlinkSync } from "node:fs"
import { tmpdir } from "node:os"
import { extname, isAbsolute, join } from "node:path"
import { Failure } from "../../shared/failure"
import type { Access } from "./named-files"

export interface Holder {
  /** Whether the agent could put something else at this path. */
  isItsOwn(path: string): boolean
  /** Whether it may reach what really lies here. */
  may(access: Access, real: string): boolean
}

interface Call extends Holder {
  /** Made for the first file. */
  folder?: string
  isOver: boolean
  /** The call itself, and what goes on behind it, such as an export. */
  uses: number
  /** By the names that they were opened by. */
  opened: Map<string, { file: number; alias: string }>
}

/** What was begun in a call may still be about to open a file when it ends. */
const RELEASE_MS = 10_000

const calls = new AsyncLocalStorage<Call>()

/** Runs a tool for an agent that is held to its folders. Only Linux hands on what was opened. */
export async function holdingFiles<Result>(holder: Holder | undefined, work: () => Promise<Result>): Promise<Result> {
  if (!holder || process.platform !== "linux") return work()
  return calls.run({ ...holder, isOver: false, uses: 0, opened: new Map() }, () => keepingHeld(work))
}

/** Keeps what is held until this is done, too. */
export async function keepingHeld<Result>(work: () => Promise<Result>): Promise<Result> {
  const call = calls.getStore()
  if (!call) return work()
  call.uses++
  try {
    return await work()
  } finally {
    call.uses--
    setTimeout(() => release(call), RELEASE_MS).unref()
  }
}

/** `held` for whoever is asked by somebody else while the call lasts, such as by a window that draws for it. */
export function heldElsewhere(): typeof held {
  const call = calls.getStore()
  return (path) => (call ? calls.run(call, () => held(path)) : path)
}

function release(call: Call): void {
  if (call.uses > 0) return
  call.isOver = true
  for (const { file } of call.opened.values()) closeSync(file)
  call.opened.clear()
  if (call.folder) rmSync(call.folder, { recursive: true, force: true })
}

/** The path to read from what is at this one. Fails where a link has led out of what the agent may read. */
export function held(path: string): string {
  const call = calls.getStore()
  if (!call || call.isOver || !isAbsolute(path) || !call.isItsOwn(path)) return path
  const known = call.opened.get(path)
  if (known) return known.alias
  const file = openJudged(call, "read", path)
  if (file === undefined) return path
  if (!fstatSync(file).isFile()) {
    closeSync(file)
    return path
  }
  // Programs know many formats by their endings.
  call.folder ??= mkdtempSync(join(tmpdir(), "pelmor-held-"))
  const alias = join(call.folder, `${call.opened.size}${extname(path)}`)
  symlinkSync(`/proc/${process.pid}/fd/${file}`, alias)
  call.opened.set(path, { file, alias })
  return alias
}

/** The path by which to write into this folder, whatever lies at its place meanwhile. */
export function heldFolder(path: string): string {
  const call = calls.getStore()
  if (!call || call.isOver || !call.isItsOwn(path)) return path
  const known = call.opened.get(path)
  if (known) return known.alias
  const file = openJudged(call, "write", path)
  if (file === undefined) return path
  const alias = `/proc/${process.pid}/fd/${file}`
  call.opened.set(path, { file, alias })
  return alias
}

/** None where nothing is to be opened: whoever wants it says why. */
function openJudged(call: Call, access: Access, path: string): number | undefined {
  let file: number
  try {
    file = openSync(path, constants.O_RDONLY | constants.O_NONBLOCK)
  } catch {
    return undefined
  }
  if (call.may(access, readlinkSync(`/proc/self/fd/${file}`))) return file
  closeSync(file)
  throw new Failure("blocked", `${path} led out of the project by the time that it was opened, so it was left alone.`)
}
