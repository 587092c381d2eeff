import { createSignal } from "solid-js"
import type { Answered } from "../../../../main/ipc/channels"
import { defaultKind, type ShellKind } from "../../../../shared/terminal/shell-kind"
import { bridge } from "../../../host/bridge"
import { attempt } from "../../ui/toast"

type ShellChoice = Answered<"terminal:shells">

const [shellChoice, setShellChoice] = createSignal<ShellChoice>()

/** The machine's shells, and the one that new terminals run; none until they were looked for. */
export { shellChoice }

export async function recheckShells(): Promise<void> {
  setShellChoice(await bridge.invoke("terminal:shells").catch(() => undefined))
}

export const shellKind = (): ShellKind => shellChoice()?.current.kind ?? defaultKind(bridge.platform)

/** Agents live on the Windows side, which WSL doesn't see. */
export const agentsRunHere = () => shellKind() !== "wsl"

/** Runs one of the shells that were found from now on; tells whether it does. */
export const pickShell = (id: string) => take(() => bridge.invoke("terminal:set-shell", id))

/** Has the person pick any program as the shell. */
export const chooseShell = () => take(() => bridge.invoke("terminal:choose-shell"))

async function take(pick: () => Promise<ShellChoice | null>): Promise<boolean> {
  let choice: ShellChoice | null = null
  await attempt(async () => {
    choice = await pick()
  })
  if (choice) setShellChoice(choice)
  return choice !== null
}
