import { stat } from "node:fs/promises"
import { dirname, extname } from "node:path"
import type { Question, RequestResponse } from "../../../shared/chat/transcript"
import { ifUnreadable } from "../../files/if-missing"
import { PERMISSION_ID } from "../permission-card"
import type { QuestionBox } from "../question-box"
import type { FolderGate, OutsideReach } from "./gate"
import { isWithin, realHome, shown } from "./paths"

// The card that asks whether an agent may reach something outside its project, and what the answer opens.

const OPTIONS = { once: "Allow once", chat: "Allow for this chat", deny: "Deny" } as const

/**
 * Two are no answers: nobody is asked about what nothing opens ("never"), and a yes is none to what a path was made to lead
 * to meanwhile ("moved").
 */
export type OutsideChoice = "once" | "chat" | "deny" | "cancel" | "never" | "moved"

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
  signal?: AbortSignal
}

/** Asks the person; what the answer opens is in the gate when the choice is given. */
export async function askOutside(ask: AskOutside): Promise<OutsideChoice> {
  const { box, gate, reaches, command, refused, signal } = ask
  const home = await realHome()
  const isOpenable = reaches.filter(({ real }) => !isBroad(real, home))
  // A command may run all the same, but nothing opens these to whoever asks for them.
  if (isOpenable.length < reaches.length && (!command || refused)) return "never"
  const roots = [...new Set(await Promise.all(isOpenable.map(({ real }) => grantRoot(real, home))))]
  const choice = outsideChoice(await box.ask([outsideQuestion(ask, roots)], { type: "permission", signal }))
  if (isAllowed(choice) && (await isElsewhere(ask))) return "moved"
  const real = (access: string) => isOpenable.filter((reach) => reach.access === access).map((reach) => reach.real)
  if (choice === "chat") await gate.grant(roots, real("write").length > 0 ? "write" : "read")
  if (choice === "once" && ask.onceForTurn) {
    await gate.grant(real("read"), "read", { turn: true })
    await gate.grant(real("write"), "write", { turn: true })
  }
  return choice
}

export const isAllowed = (choice: OutsideChoice): choice is "once" | "chat" => choice === "once" || choice === "chat"

/** An agent can exchange a link or a folder in its project while the person reads the card. */
async function isElsewhere({ gate, reaches }: AskOutside): Promise<boolean> {
  const shown = new Set(reaches.map(({ real }) => real))
  const now = await Promise.all(reaches.map((reach) => gate.outside([reach], reach.cwd)))
  return now.flat().some(({ real }) => !shown.has(real))
}

/** What the agent is told of a no. */
export function outsideRefusal(choice: OutsideChoice): string {
  if (choice === "cancel") return "The user stopped the turn, so this did not run. Wait for their next message."
  if (choice === "moved") {
    return "A path led elsewhere by the time the user had answered, so this did not run. Try again: the user is asked about where it leads now."
  }
  return choice === "never"
    ? "A whole drive, the home folder and what holds it are never opened, and the user was not asked. Name the one file or folder in it that you need: the user is asked about that."
    : "The user did not allow access outside the project folder. Work with the files inside it, or ask the user to bring in what you need."
}

/** A whole drive, the home folder or what holds it. */
const isBroad = (folder: string, home: string) => dirname(folder) === folder || isWithin(folder, home)

/** What "Allow for this chat" opens for a path: its folder, unless that holds all that the person has. */
export async function grantRoot(real: string, home: string): Promise<string> {
  const isFolder = await stat(real).then(
    (found) => found.isDirectory(),
    // What is yet to be made is a folder where it has no ending.
    ifUnreadable(extname(real) === ""),
  )
  const folder = isFolder ? real : dirname(real)
  return isBroad(folder, home) ? real : folder
}

export function outsideQuestion(
  { reaches, command, refused = false, writes = false }: Pick<AskOutside, "reaches" | "command" | "refused" | "writes">,
  roots: readonly string[],
): Question {
  const isWriting = writes || reaches.some(({ access }) => access === "write")
  const scope = roots.map((root) => shown(root)).join(", ")
  return {
    id: PERMISSION_ID,
    header: "Permission",
    question: command ? `${titleOf()}\n${command}` : titleOf(),
    paths: reaches.map(({ real, access }) => ({ path: shown(real), isChanged: access === "write" })),
    options: [
      { label: OPTIONS.once },
      ...(scope ? [{ label: OPTIONS.chat, description: `Stop asking about ${scope} in this chat.`, scope }] : []),
      { label: OPTIONS.deny },
    ],
    allowOther: false,
  }

  function titleOf(): string {
    if (refused) return "A command was stopped from reaching outside this project"
    if (!command) {
      const which = reaches.length > 0 ? "" : " (the agent did not say which)"
      return `${isWriting ? "Change" : "Read"} files outside this project${which}`
    }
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
