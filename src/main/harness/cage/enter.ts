import { homedir } from "node:os"
import type { HarnessId } from "../../../shared/chat/transcript"
import type { HostEnv } from "../../programs/host-env"
import type { AgentStart } from "../agent-process"
import type { Place } from "../folder-rule/gate"
import type { Roots } from "../folder-rule/host-folders"
import { realPath } from "../folder-rule/paths"
import { belongings } from "./belongings"
import { Cage } from "./cage"
import { keptFolder, ownPlaces } from "./places"
import { findCage } from "./trial"

export interface CageEntry {
  harness: HarnessId
  /** None for a look at a program, in which no model works. */
  cageDir?: string
  env: HostEnv
  keptFor?: string
}

/** Whether a program lives in a cage on this machine. */
export async function isCageable({ harness, cageDir, env }: CageEntry): Promise<boolean> {
  return Boolean(cageDir && belongings[harness] && "tools" in (await findCage(env, cageDir)))
}

/** The same start in a cage with these folders, where there can be one. */
export async function inCage(start: AgentStart, entry: CageEntry, roots: Roots): Promise<AgentStart> {
  const { harness, cageDir, env, keptFor } = entry
  const found = cageDir && belongings[harness] ? await findCage(env, cageDir) : undefined
  if (!cageDir || !found || !("tools" in found)) return start
  return { ...start, cage: await Cage.build(start, { harness, cageDir, roots, keptFor }, found.tools) }
}

/** What a program has of its own there when it works in this folder; none without a cage. */
export async function placesIn(entry: CageEntry, cwd: string): Promise<Place[] | undefined> {
  const { harness, cageDir, env } = entry
  if (!cageDir || !(await isCageable(entry))) return undefined
  const home = await realPath(env.env.HOME ?? homedir())
  return ownPlaces(keptFolder(cageDir, harness, await realPath(cwd)), home)
}
