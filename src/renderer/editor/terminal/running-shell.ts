import { onCleanup } from "solid-js"
import { bridge } from "../../host/bridge"
import { errText, notify } from "../ui/toast"
import { createScreen, type TerminalScreen } from "./screen"

/** What keys without a letter say to a shell. */
const SAID: Record<string, string> = { Enter: "\r", Backspace: "\x7f" }

/** A screen with a shell on it: one at a time, started when it is first needed. None starts while it is `isAway`. */
export function createShell(projectId: string, isAway: () => boolean) {
  const place = document.createElement("div")
  place.dataset.terminal = ""
  // Whoever is led to the terminal types there.
  place.dataset.start = ""
  // It takes the keys until there is a screen.
  place.tabIndex = 0
  place.addEventListener("keydown", hearEarly)
  let typedEarly = ""
  let screen: TerminalScreen | undefined
  let opening: Promise<TerminalScreen> | undefined
  let shell: number | undefined
  let starting: Promise<number | undefined> | undefined
  let hasEnded = false
  let isClosed = false
  /** What a shell has printed so far is on its way here, and everything that it prints meanwhile is part of it. */
  let isTakingOver = false
  /** Old output is drawn again: what it asks of a terminal was answered long ago. */
  let isReplaying = false

  const openScreen = () => {
    opening ??= createScreen(place, type).then((made) => {
      screen = made
      if (document.activeElement === place) made.focus()
      place.removeAttribute("tabindex")
      place.removeEventListener("keydown", hearEarly)
      made.type(typedEarly)
      return made
    })
    return opening
  }

  function hearEarly({ key, ctrlKey, altKey, metaKey }: KeyboardEvent): void {
    if (ctrlKey || altKey || metaKey) return
    typedEarly += key.length === 1 ? key : (SAID[key] ?? "")
  }

  async function type(text: string): Promise<void> {
    if (isReplaying) return
    if (shell === undefined && !starting) {
      if (hasEnded && text === "\r") void restart()
      return
    }
    // Whoever types while a shell starts means that one.
    const id = shell ?? (await starting)
    if (id !== undefined) void bridge.invoke("terminal:write", id, text)
  }

  /** Gives screen and shell the size of their place, where that is on show. */
  function measure(): void {
    if (!screen || place.clientWidth === 0 || place.clientHeight === 0) return
    screen.fit()
    const { cols, rows } = screen.size()
    if (shell !== undefined) void bridge.invoke("terminal:resize", shell, cols, rows)
  }

  async function startShell(): Promise<number | undefined> {
    const opened = await openScreen()
    measure()
    const { cols, rows } = opened.size()
    const id = await bridge.invoke("terminal:open", projectId, cols, rows)
    if (isAway() || isClosed) {
      void bridge.invoke("terminal:close", id)
      return undefined
    }
    shell = id
    hasEnded = false
    measure()
    return id
  }

  /** Gives the shell that runs here, after it was started if there was none. */
  async function start(): Promise<number | undefined> {
    if (shell !== undefined) return shell
    starting ??= startShell()
      .catch((error) => {
        notify(errText(error), "error")
        return undefined
      })
      .finally(() => {
        starting = undefined
      })
    return starting
  }

  const focus = () => (screen ?? place).focus()

  async function restart(): Promise<void> {
    screen?.reset()
    focus()
    await start()
  }

  /** Goes on with a shell that ran in another window. */
  async function takeOver(id: number): Promise<void> {
    shell = id
    isTakingOver = true
    const opened = await openScreen()
    opened.reset()
    const replay = await bridge.invoke("terminal:attach", id).catch(() => undefined)
    isTakingOver = false
    if (shell !== id) return
    if (!replay) {
      shell = undefined
      await restart()
      return
    }
    hasEnded = false
    // Its lines break where they did. The shell then takes the size of its new place, for which an editor draws itself anew.
    opened.resize(replay.cols, replay.rows)
    isReplaying = true
    await opened.draw(replay.printed)
    isReplaying = false
    if (shell !== id) return
    measure()
    opened.focus()
  }

  const sizes = new ResizeObserver(measure)
  sizes.observe(place)

  const stops = [
    bridge.on("terminal:data", async (id, text) => {
      if (id !== shell || isTakingOver || !screen) return
      await screen.draw(text)
      void bridge.invoke("terminal:drawn", id, text.length)
    }),
    bridge.on("terminal:exit", (id, code) => {
      if (id !== shell) return
      shell = undefined
      hasEnded = true
      void screen?.draw(`\r\n\x1b[2m[The shell ended (${code}). Press Enter to start a new one.]\x1b[22m\r\n`)
    }),
  ]

  onCleanup(() => {
    isClosed = true
    for (const stop of stops) stop()
    sizes.disconnect()
    screen?.dispose()
  })

  /** Types a line as the person would. */
  async function run(line: string): Promise<void> {
    focus()
    const id = await start()
    if (id !== undefined) void bridge.invoke("terminal:write", id, `${line}\r`)
  }

  return {
    run,
    /** What it draws in. A view gives it a place. */
    place,
    /** The shell that runs here. */
    id: () => shell,
    measure,
    start,
    restart,
    takeOver,
    focus,
    /** The shell runs on in another window. */
    letGo(): void {
      shell = undefined
      hasEnded = false
      screen?.reset()
    },
    /** Starts a new shell in place of the one that runs. */
    async renew(): Promise<void> {
      await starting
      if (shell !== undefined) void bridge.invoke("terminal:close", shell)
      shell = undefined
      await restart()
    },
  }
}
