import { HARNESS_LABELS } from "../../../shared/chat/harness-info"
import type { HarnessId } from "../../../shared/chat/transcript"
import { exists } from "../../files/paths"
import { belongings } from "../cage/belongings"
import type { CageEntry } from "../cage/enter"
import { findCage } from "../cage/trial"

// What holds an agent program to its project on this computer: a cage, or less.

export const SANDBOX_EXEC = "/usr/bin/sandbox-exec"

/** On macOS commands run in a sandbox, and the rest of a program by its own rules. */
export const hasCommandSandbox = async (platform = process.platform) =>
  platform === "darwin" && (await exists(SANDBOX_EXEC))

export interface Hold {
  isCaged: boolean
  /** No command reaches what the person has not allowed. */
  commands: boolean
  /** What doesn't hold it, in one sentence for people. */
  gap?: string
}

export async function holdOf(harness: HarnessId, { env, cageDir }: Omit<CageEntry, "harness">): Promise<Hold> {
  const found = cageDir ? await findCage(env, cageDir) : { trouble: "there is no place for that" }
  const isKnown = belongings[harness] !== undefined
  const label = HARNESS_LABELS[harness]
  if (isKnown && "tools" in found) {
    const { noNetwork } = found
    const gap = `${label} is kept to the files of the project on this computer, but it can reach other services that run here (${noNetwork}).`
    return { isCaged: true, commands: true, ...(noNetwork && { gap }) }
  }
  const why = "trouble" in found ? found.trouble : "Pelmor doesn't know yet what it needs for that"
  // Codex brings a sandbox wherever it runs.
  const commands = harness === "codex" || (isKnown && (await hasCommandSandbox()))
  const gap = commands
    ? `Only ${label}'s commands are kept in the project on this computer (${why}): its other tools can reach all your files, and Pelmor asks you about those that they name.`
    : `Nothing keeps ${label} in the project on this computer (${why}): it can read and change all your files, and Pelmor asks you only about those that it names.`
  return { isCaged: false, commands, gap }
}
