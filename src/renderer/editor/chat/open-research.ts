import { createSignal } from "solid-js"
import { setRoute } from "../project/route"

/** What the Research page is to show or do once it is there. */
export interface ResearchAsk {
  workspace?: string
  /** The run whose topics show. */
  runId?: string
  chatId?: string
  task?: "research" | "setup"
}

const [researchAsk, setResearchAsk] = createSignal<ResearchAsk | null>(null)

export { researchAsk }

export function openResearch(ask?: ResearchAsk): void {
  setResearchAsk(ask ?? null)
  setRoute({ name: "research" })
}

/** The page has done it. What was asked for meanwhile stays. */
export const takeResearchAsk = (ask: ResearchAsk) => void setResearchAsk((now) => (now === ask ? null : now))
