import { rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { sessionFolder } from "../../folder-rule/session-folder"
import type { SessionOptions } from "../../session"

/**
 * Hands over what the agent is told as a file that only the person can read, and that is gone afterwards: it holds what is
 * remembered of them, and every user of the machine sees command lines. Claude Code reads it as it starts.
 */
export async function withInstructionsFile<Result>(
  options: SessionOptions,
  start: (path: string) => Promise<Result>,
): Promise<Result> {
  const folder = await sessionFolder(options)
  const path = join(folder, "instructions.md")
  try {
    await writeFile(path, options.instructions, { mode: 0o600 })
    return await start(path)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}
