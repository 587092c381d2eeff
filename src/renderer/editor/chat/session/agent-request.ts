import { createSignal } from "solid-js"
import { showAgent } from "../../layout/shell"

/** A text that another part of the editor proposes to send to a project's agent. */
export interface AgentRequest {
  projectId: string
  text: string
}

const [agentRequest, setAgentRequest] = createSignal<AgentRequest | null>(null)

export { agentRequest }

/** Puts a text into a new chat. The person sends it: a turn is paid from their account. */
export function askAgent(projectId: string, text: string): void {
  setAgentRequest({ projectId, text })
  showAgent("chat")
}

/** Empties the place, unless something newer lies there by now. */
export const takeRequest = (taken: AgentRequest) => void setAgentRequest((now) => (now === taken ? null : now))
