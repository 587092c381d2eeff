import type { HarnessInfo } from "../../../shared/chat/harness-info"
import type { HostEnv } from "../../programs/host-env"
import { parseVersion, runOnce } from "../../programs/run-program"

export interface Probed {
  bin: string
  env: HostEnv
  /** What a person does who is signed out. */
  signIn: string
}

/** Finds out what a program can do here, as far as it tells without working. */
export type Probe = (program: Probed) => Promise<Partial<HarnessInfo>>

export const SIGN_IN_TIMEOUT_MS = 8000

export const versionOf = async ({ bin, env }: Probed) => parseVersion(await runOnce(bin, ["--version"], env))
