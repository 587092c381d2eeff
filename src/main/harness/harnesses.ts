import { HARNESS_LABELS } from "../../shared/chat/harness-info"
import type { HarnessId } from "../../shared/chat/transcript"
import { appEnv } from "../../shared/env"
import { acpConfigs } from "./drivers/acp/config"
import { acpDriver } from "./drivers/acp/session"
import { claudeDriver } from "./drivers/claude/session"
import { codexDriver } from "./drivers/codex/session"
import { oneshotDriver } from "./drivers/oneshot/session"
import { probeClaude } from "./probes/claude"
import { probeCodexHarness } from "./probes/codex"
import { probeCursor } from "./probes/cursor"
import { probeGemini } from "./probes/gemini"
import { probeOpencode } from "./probes/opencode"
import type { Probe } from "./probes/probe"
import type { Driver } from "./session"

// The agent programs that chats can run, in the order in which every list shows them.

export interface Harness {
  id: HarnessId
  label: string
  /** The program's names, to be looked for in turn. */
  bins: string[]
  /** In the order to try: the last resort can't ask anything. */
  drivers: Driver[]
  /** Its support is new and may misbehave. */
  unverified: boolean
  signIn: string
  probe: Probe
}

export const harnesses: readonly Harness[] = [
  {
    id: "claude",
    label: HARNESS_LABELS.claude,
    bins: ["claude"],
    drivers: [claudeDriver, oneshotDriver("claude")],
    unverified: false,
    signIn: "Run `claude auth login` in a terminal",
    probe: probeClaude,
  },
  {
    id: "opencode",
    label: HARNESS_LABELS.opencode,
    bins: ["opencode"],
    drivers: [acpDriver(acpConfigs.opencode), oneshotDriver("opencode")],
    unverified: false,
    signIn: "Run `opencode auth login` in a terminal",
    probe: probeOpencode,
  },
  {
    id: "codex",
    label: HARNESS_LABELS.codex,
    bins: ["codex"],
    drivers: [codexDriver, oneshotDriver("codex")],
    unverified: false,
    signIn: "Run `codex login` in a terminal",
    probe: probeCodexHarness,
  },
  {
    id: "cursor",
    label: HARNESS_LABELS.cursor,
    bins: ["cursor-agent"],
    drivers: [acpDriver(acpConfigs.cursor)],
    unverified: true,
    signIn: "Run `cursor-agent login` in a terminal",
    probe: probeCursor,
  },
  {
    id: "gemini",
    label: HARNESS_LABELS.gemini,
    bins: ["gemini"],
    drivers: [acpDriver(acpConfigs.gemini)],
    unverified: true,
    signIn: "Run `gemini` in a terminal and sign in",
    probe: probeGemini,
  },
]

/** The name of an agent program, or the id itself where there is none. */
export const harnessLabel = (id: string) => harnesses.find((harness) => harness.id === id)?.label ?? id

export function harnessOf(id: string): Harness {
  const harness = harnesses.find((one) => one.id === id)
  if (!harness) throw new Error(`Unknown agent ${id}`)
  return harness
}

/** The drivers to try, in order; `PELMOR_AGENT_DRIVER=oneshot` leaves only those that can't ask, where there are any. */
export function driversOf({ drivers }: Harness): Driver[] {
  const oneshot = drivers.filter(({ id }) => id.startsWith("oneshot"))
  return appEnv("AGENT_DRIVER") === "oneshot" && oneshot.length > 0 ? oneshot : drivers
}
