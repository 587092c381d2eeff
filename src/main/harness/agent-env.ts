import type { HostEnv } from "../programs/host-env"

// The environment of agent programs, and what of it the commands that they run don't get.

const SECRET = /KEY|TOKEN|SECRET|PASSW|CREDENTIAL/i
/** Git reads these by number and fails when one is missing. */
const GIT_SETTING = /^GIT_CONFIG_KEY_\d+$/

/** What every agent program starts with, and `own` over it. */
export function agentEnv({ env }: HostEnv, own: Record<string, string> = {}): Record<string, string> {
  // A folder's git settings may name a program that every `git status` runs, and agent programs ask git by themselves.
  const gitSettings = [env.GIT_CONFIG_PARAMETERS, "'core.fsmonitor=false'"].filter(Boolean).join(" ")
  return { ...env, GIT_CONFIG_PARAMETERS: gitSettings, PELMOR_CHAT: "1", ...own }
}

/** The variables that hold keys of the person or of the app. */
export function secretNames(env: Record<string, string>): string[] {
  return Object.keys(env).filter((name) => SECRET.test(name) && !GIT_SETTING.test(name))
}
