import { type Accessor, createSignal } from "solid-js"
import { type TerminalAgent, terminalAgents } from "../../../../shared/terminal/agents"
import { bridge } from "../../../host/bridge"

const [agents, setAgents] = createSignal<readonly TerminalAgent[]>()

/** The agents that people run in a terminal; none until they were looked for. */
export const cliAgents: Accessor<readonly TerminalAgent[] | undefined> = agents

/** Looks for them again. */
export async function recheckAgents(): Promise<readonly TerminalAgent[]> {
  const [found, integrations] = await Promise.all([
    bridge.invoke("terminal:agents").catch(() => []),
    bridge.invoke("app:integrations").catch(() => undefined),
  ])
  const installed = Object.fromEntries(found.map(({ target, installed }) => [target, installed]))
  return setAgents(terminalAgents(installed, integrations?.installed ?? {}))
}
