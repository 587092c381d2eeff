import { rmdir } from "node:fs/promises"
import { join } from "node:path"

// Where Codex's sandbox closes a name to commands, an empty folder stands in the project as long as one runs. It takes them
// away itself, unless the command is stopped.

const CLOSED_NAMES = [".git", ".codex", ".agents", ".aws"]

/** How many sessions are open in each folder. */
const open = new Map<string, number>()

/** Keeps what stands in the folder until the session there has ended, which the given function is told. */
export function keepClosedNames(folder: string): () => Promise<void> {
  open.set(folder, (open.get(folder) ?? 0) + 1)
  return async () => {
    open.set(folder, open.get(folder)! - 1)
    await sweepLeftovers(folder)
  }
}

/** Takes away what Codex left in a folder, unless a session is at work there. Whatever holds something stays. */
export async function sweepLeftovers(folder: string): Promise<void> {
  if (open.get(folder)) return
  await Promise.all(CLOSED_NAMES.map((name) => rmdir(join(folder, name)).catch(() => {})))
}
