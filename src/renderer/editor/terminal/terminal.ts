import { createSignal, onCleanup } from "solid-js"
import { bridge } from "../../host/bridge"
import { showAgent } from "../layout/shell"
import { perProject } from "../project/per-project"
import { attempt } from "../ui/toast"
import { createShell } from "./running-shell"

export type Terminal = ReturnType<typeof createTerminal>

/** The terminal in the dock. Its shell runs for as long as the project is open, whatever the window shows. */
export const terminalOf = perProject(({ id }) => createTerminal(id))

/** A project's terminal: in the dock, or in a window of its own, between which its shell goes back and forth. */
export function createTerminal(projectId: string, isOwnWindow = false) {
  /** The project's shell is in a window of its own, of which the dock only tells. */
  const [isAway, setAway] = createSignal(false)
  const shell = createShell(projectId, isAway)
  let isShown = false

  function leave(): void {
    setAway(true)
    shell.letGo()
  }

  if (isOwnWindow) onCleanup(bridge.on("terminal:run", (line) => void run(line)))
  else {
    bridge.invoke("terminal:window-project").then(
      (project) => project === projectId && leave(),
      () => {},
    )
    onCleanup(
      bridge.on("terminal:window", (out, back) => {
        if (out?.projectId === projectId) leave()
        else setAway(false)
        if (back?.projectId !== projectId) return
        if (typeof back.returned === "number") void shell.takeOver(back.returned)
        else if (isShown) void shell.restart()
      }),
    )
  }

  onCleanup(() => {
    // Closing its own window hands the shell back to the dock.
    if (isOwnWindow) return
    if (isAway()) void bridge.invoke("terminal:discard-window", projectId)
    const running = shell.id()
    if (running !== undefined) void bridge.invoke("terminal:close", running)
  })

  /** Types a line as the person would, wherever the project's shell is. */
  async function run(line: string): Promise<void> {
    if (!isOwnWindow) showAgent("terminal")
    if (isAway()) {
      await bridge.invoke("terminal:run-in-window", projectId, line)
      return
    }
    await shell.run(line)
  }

  return {
    projectId,
    isOwnWindow,
    isAway,
    place: shell.place,
    run,
    takeOver: shell.takeOver,
    focus: shell.focus,
    /** Tells whether people can see it. The first time a shell starts. */
    async show(isOnShow: boolean): Promise<void> {
      isShown = isOnShow
      if (!isOnShow) return
      shell.measure()
      await shell.start()
    },
    async newTerminal(): Promise<void> {
      if (!isAway()) await shell.renew()
    },
    popOutTerminal: () => attempt(() => bridge.invoke("terminal:pop-out", projectId, shell.id())),
    bringTerminalBack: () => attempt(() => bridge.invoke("terminal:bring-back")),
    showTerminalWindow: () => void bridge.invoke("terminal:focus-window").catch(() => {}),
  }
}
