import { stat } from "node:fs/promises"
import { dirname } from "node:path"
import type { Question, RequestResponse } from "../../../shared/chat/transcript"
import { PERMISSION_ID } from "../permission-card"
import type { QuestionBox } from "../question-box"
import type { FolderGate, OutsideReach } from "./gate"
import { isWithin, realHome, shown } from "./paths"

// The card that asks whether an agent may reach something outside its project, and what the answer opens.

/** How long a card waits before it denies itself. */
export const OUTSIDE_ANSWER_MS = 300_000
const OPTIONS = { once: "Allow once", chat: "Allow for this chat", deny: "Deny" } as const
const TIMED_OUT = "Denied (no answer)"
const UNNAMED_FILES = "(the agent did not say which files)"

export type OutsideChoice = "once" | "chat" | "deny" | "cancel"

export interface AskOutside {
  box: QuestionBox
  gate: FolderGate
  reaches: OutsideReach[]
  /** The command that would run, or that ran. */
  command?: string
  /** It ran already, and a sandbox stopped it. */
  refused?: boolean
  /** It changes files though it names none. */
  writes?: boolean
  /** "Allow once" opens the paths until the turn ends, because a sandbox has to let the command through. */
  onceForTurn?: boolean
  timeoutMs?: number
  signal?: AbortSignal
}

/** Asks the person; what the answer opens is in the gate when the choice is given. */
export async function askOutside(ask: AskOutside): Promise<OutsideChoice> {
  const { box, gate, reaches, timeoutMs = OUTSIDE_ANSWER_MS, signal } = ask
  const roots = [...new Set(await Promise.all(reaches.map(({ real }) => grantRoot(real))))]
  const response = await box.ask([outsideQuestion(ask, roots)], {
    type: "permission",
    signal,
    timeout: { ms: timeoutMs, response: { answers: { [PERMISSION_ID]: [TIMED_OUT] } } },
  })
  const choice = outsideChoice(response)
  const real = (access: string) => reaches.filter((reach) => reach.access === access).map((reach) => reach.real)
  if (choice === "chat") await gate.grant(roots, real("write").length > 0 ? "write" : "read")
  if (choice === "once" && ask.onceForTurn) {
    await gate.grant(real("read"), "read", { turn: true })
    await gate.grant(real("write"), "write", { turn: true })
  }
  return choice
}

/** What the agent is told of a no. */
export function outsideRefusal(choice: OutsideChoice): string {
  return choice === "cancel"
    ? "The user stopped the turn, so this did not run. Wait for their next message."
    : "The user did not allow access outside the project folder. Work with the files inside it, or ask the user to bring in what you need."
}

/** What "Allow for this chat" opens for a path: its folder, but never the home folder, a drive or what is above them. */
export async function grantRoot(real: string): Promise<string> {
  const isFolder = await stat(real).then(
    (found) => found.isDirectory(),
    () => false,
  )
  const folder = isFolder ? real : dirname(real)
  return dirname(folder) === folder || isWithin(folder, await realHome()) ? real : folder
}

export function outsideQuestion(
  { reaches, command, refused = false, writes = false }: Pick<AskOutside, "reaches" | "command" | "refused" | "writes">,
  roots: readonly string[],
): Question {
  const isWriting = writes || reaches.some(({ access }) => access === "write")
  const isMixed = isWriting && reaches.some(({ access }) => access === "read")
  const paths = reaches.map(({ real, access }) => {
    const verb = access === "write" ? "changes " : "reads "
    return (isMixed ? verb : "") + shown(real)
  })
  const lines = [...(command ? [`$ ${command}`] : []), ...paths]
  const scope = roots.map((root) => shown(root)).join(", ")
  return {
    id: PERMISSION_ID,
    header: "Permission",
    question: [titleOf(), ...(lines.length > 0 ? lines : [UNNAMED_FILES])].join("\n"),
    options: [
      { label: OPTIONS.once },
      ...(scope ? [{ label: OPTIONS.chat, description: `Stop asking about ${scope} in this chat.`, scope }] : []),
      { label: OPTIONS.deny },
    ],
    plainDetail: true,
    allowOther: false,
  }

  function titleOf(): string {
    if (refused) return "A command was stopped from reaching outside this project"
    if (!command) return `${isWriting ? "Change" : "Read"} files outside this project`
    if (isWriting) return "Run a command that changes files outside this project"
    return `Run a command that ${reaches.length > 0 ? "reads files" : "reaches"} outside this project`
  }
}

function outsideChoice(response: RequestResponse): OutsideChoice {
  if (response === "cancel") return "cancel"
  const answer = response === "skip" ? undefined : response.answers[PERMISSION_ID]?.[0]
  if (answer === OPTIONS.once) return "once"
  return answer === OPTIONS.chat ? "chat" : "deny"
}
