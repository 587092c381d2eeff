import { mkdtemp, rm } from "node:fs/promises"
import { homedir } from "node:os"
import { delimiter, join } from "node:path"
import { fileURLToPath } from "node:url"
import { makeFolder } from "../../files/paths"
import { type HostEnv, which } from "../../programs/host-env"
import { runToEnd } from "../../programs/run-program"
import { SYSTEM_FOLDERS } from "../folder-rule/host-folders"
import { isWithin, realPath } from "../folder-rule/paths"
import { Cage, type CageTools, type Cell } from "./cage"

// Whether there can be a cage on this machine. Installed is not enough: some systems forbid what it needs. So a first one
// is built as for a chat, and a command runs in it.

const TRIAL_MS = 15_000
const AGAIN_MS = 30_000
/** Debian's package has copies where the system lets only programs that it names do this. */
const PACKAGED = fileURLToPath(new URL("../../cage", import.meta.url))
const PACKAGES = { unshare: "util-linux", bwrap: "bubblewrap" }

/** `noNetwork` says why a cage has no network of its own. */
export type Found = { tools: CageTools; noNetwork?: string } | { trouble: string }

let known: Promise<Found> | undefined

/** The tools that make cages, or why there are none. What was found once holds; what failed is tried again after a while. */
export function findCage(host: HostEnv, cageDir: string): Promise<Found> {
  known ??= look(host, cageDir).then((found) => {
    if ("trouble" in found) setTimeout(forget, AGAIN_MS).unref()
    return found
  })
  return known
}

function forget(): void {
  known = undefined
}

async function look(host: HostEnv, cageDir: string): Promise<Found> {
  if (process.platform !== "linux") return { trouble: "only Linux can do that" }
  const home = await realPath(host.env.HOME ?? homedir())
  if (SYSTEM_FOLDERS.some((folder) => isWithin(folder, home))) return { trouble: `${home} lies in a system folder` }
  const path = [PACKAGED, host.env.PATH].join(delimiter)
  const find = (name: string) => which(name, { ...host, env: { ...host.env, PATH: path } })
  const [unshare, bwrap, pasta] = await Promise.all(["unshare", "bwrap", "pasta"].map(find))
  if (!unshare || !bwrap) {
    const name = unshare ? "bwrap" : "unshare"
    return { trouble: `${name} is missing, which Debian's package ${PACKAGES[name]} brings` }
  }
  if (pasta && !(await troubleWith({ unshare, bwrap, pasta }, host, cageDir))) {
    return { tools: { unshare, bwrap, pasta } }
  }
  const noNetwork = pasta
    ? "the system gives it no network of its own"
    : "pasta is missing, which Debian's package passt brings"
  const trouble = await troubleWith({ unshare, bwrap }, host, cageDir)
  return trouble ? { trouble } : { tools: { unshare, bwrap }, noNetwork }
}

async function troubleWith(tools: CageTools, host: HostEnv, cageDir: string): Promise<string | undefined> {
  await makeFolder(cageDir)
  const trial = await mkdtemp(join(cageDir, "trial-"))
  const program = { bin: "/bin/sh", args: ["-c", "exec bash -c 'echo held'"], cwd: trial, env: host.env }
  try {
    const cell: Cell = { harness: "codex", cageDir: join(trial, "cages"), roots: { write: [trial], read: [] } }
    const cage = await Cage.build(program, cell, tools)
    const { bin, args, env } = cage.start
    const { output } = await runToEnd(bin, args, { env, extraDirs: [] }, TRIAL_MS)
    await cage.leave()
    return output.trim() === "held" ? undefined : reasonOf(output)
  } catch (error) {
    return reasonOf((error as Error).message)
  } finally {
    await rm(trial, { recursive: true, force: true })
  }
}

/** In plain words where that is known. */
function reasonOf(output: string): string {
  if (/unshare failed|namespace|uid.?map/i.test(output)) return "the system forbids it"
  return output.trim().split("\n").at(-1) || "it does not say why"
}
