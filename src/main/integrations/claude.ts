// Claude Code may be running and keeps its configuration in memory, so it is asked to change that itself.

import { hostEnv, which } from "../programs/host-env"
import { runToEnd } from "../programs/run-program"

const WITHIN_MS = 20_000

/** Whether Claude Code took the command over; without the program it did not. */
export async function addToClaude(shim: string): Promise<boolean> {
  await removeFromClaude()
  return claude("mcp", "add", "--scope", "user", "pelmor", "--", shim, "mcp")
}

export function removeFromClaude(): Promise<boolean> {
  return claude("mcp", "remove", "--scope", "user", "pelmor")
}

async function claude(...args: string[]): Promise<boolean> {
  const host = await hostEnv()
  const program = await which("claude", host)
  return program !== undefined && (await runToEnd(program, args, host, WITHIN_MS)).code === 0
}
