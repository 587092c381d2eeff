import { stripVTControlCharacters } from "node:util"
import { runOnce } from "../../programs/run-program"
import { acpConfigs } from "../drivers/acp/config"
import { probeAcp } from "./acp"
import { type Probe, SIGN_IN_TIMEOUT_MS, versionOf } from "./probe"

export const probeCursor: Probe = async (program) => {
  const version = await versionOf(program)
  const own: Record<string, string> = { ...program.env.env, ...(await acpConfigs.cursor.env()) }
  const status = await runOnce(program.bin, ["status"], { ...program.env, env: own }, SIGN_IN_TIMEOUT_MS)
  const said = stripVTControlCharacters(status ?? "")
  const isSignedOut = /not logged in|not authenticated|login required/i.test(said)
  if (isSignedOut && !own.CURSOR_API_KEY) return { status: "signed-out", detail: program.signIn, version }
  const { models, current } = await probeAcp(acpConfigs.cursor, program).catch(() => ({
    models: [],
    current: undefined,
  }))
  return { status: "ready", version, models, defaultModel: current }
}
