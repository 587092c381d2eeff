// Whether the agent that started the command is still there. Its end closes the command's input, unless another process
// that the agent started holds that as well.

import { execFile } from "node:child_process"
import { promisify } from "node:util"

export interface Watched {
  /** The parent with which the command started. */
  parent: number
  /** The process whose end means that the agent is gone. */
  agent: number
}

export function parentAlive(
  { parent, agent }: Watched,
  parentNow = process.ppid,
  signal: (pid: number, signal: 0) => unknown = process.kill,
): boolean {
  // An orphan gets another parent; on Windows it keeps the old id, so the process itself is asked for.
  if (parentNow !== parent) return false
  try {
    signal(agent, 0)
    return true
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === "EPERM"
  }
}

/** A process's program and its parent's id, if there is such a process. */
export type ProcessQuery = (pid: number) => Promise<{ name: string; parent: number } | null>

/** The parent itself, but for Windows, where the agent's child is the interpreter that runs the command's script. */
export async function agentProcess(
  parent: number,
  platform = process.platform,
  query: ProcessQuery = windowsProcess,
): Promise<number> {
  if (platform !== "win32") return parent
  const found = await query(parent).catch(() => null)
  return found && /^cmd(\.exe)?$/i.test(found.name) && found.parent > 0 ? found.parent : parent
}

const windowsProcess: ProcessQuery = async (pid) => {
  const script =
    `Get-CimInstance Win32_Process -Filter 'ProcessId=${Math.trunc(pid)}' | ` +
    "Select-Object Name,ParentProcessId | ConvertTo-Json -Compress"
  const options = { timeout: 15_000, windowsHide: true }
  const { stdout } = await promisify(execFile)(
    "powershell",
    ["-NoProfile", "-NonInteractive", "-Command", script],
    options,
  )
  const { Name: name, ParentProcessId: parent } = JSON.parse(stdout || "{}")
  return typeof name === "string" ? { name, parent: Number(parent) || 0 } : null
}
