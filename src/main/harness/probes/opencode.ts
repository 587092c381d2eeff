import { runOnce } from "../../programs/run-program"
import { guardedOpencode } from "../drivers/opencode/guard"
import { type Probe, versionOf } from "./probe"

const AUTH_TIMEOUT_MS = 10_000
const MODELS_TIMEOUT_MS = 20_000
const ONLY_FREE = "Only OpenCode's free models are available until you run `opencode auth login`."

export const probeOpencode: Probe = async (program) => {
  const { bin } = program
  const env = { ...program.env, env: { ...program.env.env, ...(await guardedOpencode(bin, program.env)) } }
  const version = await versionOf(program)
  const signIns = (await runOnce(bin, ["auth", "list"], env, AUTH_TIMEOUT_MS)) ?? ""
  const listed = (await runOnce(bin, ["models"], env, MODELS_TIMEOUT_MS)) ?? ""
  const isSignedOut = /no authenticated|\b0 credentials/i.test(signIns)
  return { status: "ready", version, models: opencodeModels(listed), ...(isSignedOut && { detail: ONLY_FREE }) }
}

/** The lines that name a provider and its model. */
export function opencodeModels(listed: string) {
  const ids = listed.split("\n").map((line) => line.trim())
  return ids.filter((id) => /^[\w.-]+\/[\w.:@#-]+$/.test(id)).map((id) => ({ id, label: id }))
}
