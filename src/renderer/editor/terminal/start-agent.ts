import { installRun, type TerminalAgent } from "../../../shared/terminal/agents"
import { bridge } from "../../host/bridge"
import { recheckAgents } from "../chat/welcome/cli-agents"
import { agentsRunHere, recheckShells, shellChoice, shellKind } from "../chat/welcome/shells"
import { attempt, notify } from "../ui/toast"
import type { Terminal } from "./terminal"

const WSL_NOTE =
  "Agents start from the Terminal in a Windows shell. Pick Git Bash or PowerShell in its shell menu, or start one inside WSL yourself."

/** An installer takes minutes, and tells nobody but its reader that it is done. */
const LOOK_EVERY_MS = 5000
const LOOKS = 60

/** Runs the line with which the agent's maker installs it; tells whether it can here. */
export async function installAgent(terminal: Pick<Terminal, "run">, agent: TerminalAgent): Promise<boolean> {
  if (!(await canStart())) return false
  void terminal.run(installRun(agent, bridge.platform, shellKind()))
  watchFor(agent)
  return true
}

/** Starts an agent on the project, with the app's tools. */
export async function startAgent(terminal: Terminal, agent: TerminalAgent): Promise<void> {
  if (!agent.installed) {
    await installAgent(terminal, agent)
    return
  }
  if (!(await canStart())) return
  if (!agent.connected) {
    const isConnected = await attempt(async () => notify(await bridge.invoke("app:install-integration", agent.target)))
    if (!isConnected) return
    void recheckAgents()
  }
  // The shell is in the project's folder, and so the agent is.
  void terminal.run(agent.command)
}

async function canStart(): Promise<boolean> {
  if (!shellChoice()) await recheckShells()
  if (!agentsRunHere()) notify(WSL_NOTE, "error")
  return agentsRunHere()
}

let watch: ReturnType<typeof setInterval> | undefined

/** Offers the agent as soon as it is there. */
function watchFor({ target }: TerminalAgent): void {
  clearInterval(watch)
  let looks = 0
  watch = setInterval(async () => {
    if (++looks === LOOKS) clearInterval(watch)
    const own = watch
    const agents = await recheckAgents()
    if (agents.find((agent) => agent.target === target)?.installed) clearInterval(own)
  }, LOOK_EVERY_MS)
}
