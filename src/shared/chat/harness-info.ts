import type { HarnessId } from "./transcript"

/** How people know the agent programs, in the order in which every list shows them. */
export const HARNESS_LABELS: Readonly<Record<HarnessId, string>> = {
  claude: "Claude Code",
  opencode: "OpenCode",
  codex: "Codex",
  cursor: "Cursor",
  gemini: "Gemini CLI",
}

export type ProbeStatus = "ready" | "signed-out" | "not-installed" | "error" | "checking"

/** What is known of an agent program on this machine. */
export interface HarnessInfo {
  id: HarnessId
  label: string
  /** The program, where it is installed. */
  path?: string
  status: ProbeStatus
  /** What to do, or why it is as it is. */
  detail?: string
  version?: string
  account?: string
  /** What a chat can pick; may be empty. */
  models: { id: string; label: string }[]
  defaultModel?: string
  /** Whether it can ask questions and take messages during a turn. */
  mode: "two-way" | "one-shot"
  /** What doesn't hold it to a project on this machine, as a sentence; none where it lives in a cage. */
  gap?: string
  /** Its support is new and may misbehave. */
  unverified: boolean
  /** When the last probe ended, in milliseconds since the Unix epoch; 0 once that is known to be out of date. */
  checkedAt?: number
}
