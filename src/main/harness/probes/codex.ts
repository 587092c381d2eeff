import { tmpdir } from "node:os"
import { runOnce } from "../../programs/run-program"
import { startRpc } from "../agent-process"
import { greet } from "../drivers/codex/launch"
import { type CodexModels, labelOf, modelSwapNote, readCodexModels } from "../drivers/codex/models"
import { type Probe, type Probed, SIGN_IN_TIMEOUT_MS, versionOf } from "./probe"

const GREETING_TIMEOUT_MS = 10_000
const LOOKUP_TIMEOUT_MS = 8000

export const probeCodexHarness: Probe = async (program) => {
  const version = await versionOf(program)
  const found = await lookUp(program)
  const isSignedIn = found ? found.signedIn !== false : await saysSignedIn(program)
  if (!isSignedIn) return { status: "signed-out", detail: program.signIn, version }
  if (!found) return { status: "ready", version }
  const { models, account, configured, accountDefault, unavailable } = found
  const swap = unavailable && models.some(({ id }) => id === accountDefault) ? accountDefault : undefined
  return {
    ...{ status: "ready", version, account, models },
    defaultModel: swap ?? configured ?? accountDefault,
    ...(unavailable && swap && { detail: modelSwapNote(unavailable, labelOf(found, swap)) }),
  }
}

/** None where Codex doesn't answer. */
async function lookUp({ bin, env }: Probed): Promise<CodexModels | undefined> {
  const { program, peer } = startRpc({ bin, args: ["app-server"], cwd: tmpdir(), env: env.env })
  try {
    await greet(peer, GREETING_TIMEOUT_MS)
    return await readCodexModels(peer, LOOKUP_TIMEOUT_MS)
  } catch {
    return undefined
  } finally {
    program.killNow()
  }
}

async function saysSignedIn({ bin, env }: Probed): Promise<boolean> {
  const said = await runOnce(bin, ["login", "status"], env, SIGN_IN_TIMEOUT_MS)
  return !/not logged in|logged out/i.test(said ?? "")
}
