import { type Accessor, createEffect, createMemo, createSignal, on, onCleanup, untrack } from "solid-js"
import type { ChatPatch, PublicChat } from "../../../../shared/chat/chat"
import { HARNESS_LABELS, type HarnessInfo } from "../../../../shared/chat/harness-info"
import type { HarnessId } from "../../../../shared/chat/transcript"
import type { TerminalAgent } from "../../../../shared/terminal/agents"
import type { Main } from "../../project/main"
import { createStored } from "../../ui/stored"
import { attempt, notify } from "../../ui/toast"
import { cliAgents } from "../welcome/cli-agents"
import type { ChatList } from "./chat-list"

const isHarness = (value: unknown): value is HarnessId => Object.keys(HARNESS_LABELS).some((id) => id === value)
const isFlag = (value: unknown): value is boolean => typeof value === "boolean"

/** What a new chat begins with: what was picked last. */
const [lastHarness, setLastHarness] = createStored<HarnessId>("pelmor:harness", "claude", isHarness)
const [lastAuto, setLastAuto] = createStored("pelmor:auto", false, isFlag)

/** Who answers in the chat on show, and how freely. A chat has its own choice, which is what the main process holds. */
export interface AgentChoice {
  harnesses: Accessor<readonly HarnessInfo[]>
  harness: Accessor<HarnessId>
  /** How people know that agent. */
  label: Accessor<string>
  /** Empty for the agent's own choice. */
  model: Accessor<string>
  autoApprove: Accessor<boolean>
  current: Accessor<HarnessInfo | undefined>
  /** What doesn't hold it to the project, while that matters: before the first message, and where nobody is asked. */
  gap(): string | undefined
  probing: Accessor<boolean>
  /** No agent program is installed. */
  hasNone(): boolean
  /** Another that can answer, where this one isn't installed. */
  standIn(): HarnessInfo | undefined
  /** Why no message can go to the agent now, as a sentence. */
  blocker(): string | null
  pickHarness(id: HarnessId): Promise<void>
  pickModel(id: string): Promise<void>
  setAuto(isOn: boolean): Promise<void>
  /** Looks for the agent programs again. */
  recheck(): Promise<void>
  /** Looks again for the one that answers, if it could not: it may have been installed or signed in elsewhere. */
  lookAgain(): void
}

export function createAgentChoice(main: Main, list: ChatList, chat: Accessor<PublicChat | undefined>): AgentChoice {
  const { invoke } = main
  const [harnesses, setHarnesses] = createSignal<readonly HarnessInfo[]>([])
  const [probing, setProbing] = createSignal(false)
  /** The model picked last, which only its own agent knows. */
  const [lastModel, setLastModel] = createSignal<{ id: string; of: HarnessId }>()
  const harness = () => chat()?.harness ?? lastHarness()
  const current = createMemo(() => harnesses().find(({ id }) => id === harness()))
  onCleanup(main.on("chat:harnesses", setHarnesses))
  void invoke("chat:harnesses").then(setHarnesses, () => {})

  const isMissing = (asked: HarnessId) => untrack(harnesses).find(({ id }) => id === asked)?.status === "not-installed"

  function lookAgain(): void {
    const { id, status = "ready" } = untrack(current) ?? {}
    if (id && status !== "ready" && status !== "checking") void invoke("chat:probe", id).catch(() => {})
  }
  // The terminal looks for agents, too, while one is being installed there.
  createEffect(
    on(
      cliAgents,
      (agents = []) => {
        lookAgain()
        const isNew = ({ installed, target }: TerminalAgent) => installed && isMissing(target)
        const found = agents.find(isNew)
        if (!found) return
        void invoke("chat:probe", found.target).catch(() => {})
        // Whoever had nobody to ask, and installs one, means to ask that one.
        if (isMissing(untrack(harness)) && !untrack(hasSpoken)) void choice.pickHarness(found.target)
      },
      { defer: true },
    ),
  )

  /** Of the chat on show; true where there is none yet. */
  async function change(patch: ChatPatch): Promise<boolean> {
    const open = chat()
    return !open || attempt(async () => list.put(await invoke("chat:update", open.id, patch)))
  }

  const hasSpoken = () => (chat()?.turns ?? 0) > 0
  const autoApprove = () => {
    const open = chat()
    return open ? open.autoApprove === true : lastAuto()
  }

  const choice: AgentChoice = {
    harnesses,
    harness,
    label: () => HARNESS_LABELS[harness()],
    model: () => {
      const open = chat()
      if (open) return open.model ?? ""
      return lastModel()?.of === harness() ? lastModel()!.id : ""
    },
    autoApprove,
    hasNone: () => harnesses().length > 0 && harnesses().every(({ status }) => status === "not-installed"),
    standIn: () =>
      current()?.status === "not-installed" ? harnesses().find(({ status }) => status === "ready") : undefined,
    gap: () => (autoApprove() || !hasSpoken() ? current()?.gap : undefined),
    current,
    probing,
    lookAgain,

    blocker() {
      const agent = current()
      if (!agent) return null
      const { label, status, detail = "" } = agent
      if (status === "not-installed")
        return `${label} is not installed on this machine. Install it, or pick another agent.`
      return status === "signed-out" ? `${label} is signed out. ${detail}`.trim() : null
    },

    async pickHarness(id) {
      if (id === harness()) return
      const isUnderWay = hasSpoken()
      if (!(await change({ harness: id, model: "" }))) return
      setLastHarness(id)
      setLastModel(undefined)
      if (isUnderWay)
        notify(`Switched to ${HARNESS_LABELS[id]}. The conversation so far goes along with the next message.`)
    },

    async pickModel(id) {
      const of = harness()
      if (await change({ model: id })) setLastModel({ id, of })
    },

    async setAuto(isOn) {
      if (await change({ autoApprove: isOn })) setLastAuto(isOn)
    },

    async recheck() {
      setProbing(true)
      await invoke("chat:probe").catch(() => {})
      setProbing(false)
    },
  }
  return choice
}
