// The real agent programs, from the npm registry: over a gigabyte. `PELMOR_AGENT_PROGRAMS` names another place for them, which
// is no scratch folder: those are open to every agent.
import { execFileSync } from "node:child_process"
import { existsSync } from "node:fs"
import { homedir } from "node:os"
import { join } from "node:path"
import type { HarnessId } from "../../src/shared/chat/transcript"
import { programs } from "./programs"

/** Nobody else may enter root's home. */
const store =
  process.env.PELMOR_AGENT_PROGRAMS ?? join(process.getuid?.() === 0 ? "/opt" : homedir(), ".pelmor-agent-programs")

/** Gives a program's path, and installs it first where it isn't there yet. */
export function installed(name: HarnessId): string {
  const bin = join(store, "node_modules/.bin", name)
  if (existsSync(bin)) return bin
  const { package: from } = programs[name]!
  console.log(`Installing ${from} …`)
  execFileSync("npm", ["install", "--prefix", store, "--no-audit", "--no-fund", from], { stdio: "ignore" })
  // The last step of their own, which puts the program in its place.
  execFileSync("npm", ["rebuild", "--prefix", store, from], { stdio: "ignore" })
  return bin
}
