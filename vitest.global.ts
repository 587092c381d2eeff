import { execFile } from "node:child_process"
import { rmSync } from "node:fs"
import { mkdir, mkdtemp, rm, statfs, writeFile } from "node:fs/promises"
import { freemem, tmpdir } from "node:os"
import { join } from "node:path"
import { promisify } from "node:util"
import { offerSharedBrowsers } from "./src/shell/loopback/test-shared-browser"

/** Far more than a run has in its folder at once. */
const ROOM_IN_MEMORY = 4 * 2 ** 30

/** Gives a run the browsers for its pages, and a temporary folder of its own, so that nothing stays of what the app means to leave there for agents. */
export default async function setup(): Promise<() => Promise<void>> {
  const folder = (await folderInMemory()) ?? (await mkdtemp(join(tmpdir(), "pelmor-run-")))
  process.env.TMPDIR = folder
  // What a test makes is no business of the person's own profile.
  process.env.PELMOR_USER_DATA ??= join(folder, "profile")
  process.env.PELMOR_TEST_MEDIA = join(folder, "media")
  await mkdir(process.env.PELMOR_TEST_MEDIA)
  // Also where somebody calls the run off: memory would hold it until the machine starts anew.
  process.once("exit", () => rmSync(folder, { recursive: true, force: true, maxRetries: 5 }))
  return offerSharedBrowsers()
}

/** Where a machine has the room: tests write and remove much, and a busy disk holds them up. */
async function folderInMemory(): Promise<string | undefined> {
  const room = await statfs("/dev/shm").then(
    ({ bavail, bsize }) => bavail * bsize,
    () => 0,
  )
  if (Math.min(room, freemem()) < ROOM_IN_MEMORY) return
  const folder = await mkdtemp("/dev/shm/pelmor-run-")
  const program = join(folder, "try")
  try {
    await writeFile(program, "#!/bin/sh\n", { mode: 0o755 })
    await promisify(execFile)(program)
    return folder
  } catch {
    // Some machines run no programs from there, and tests write some.
    await rm(folder, { recursive: true })
  }
}
