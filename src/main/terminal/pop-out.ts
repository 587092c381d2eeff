import { homedir } from "node:os"
import { Failure } from "../../shared/failure"
import type { AppWindow } from "../../shell/shell"
import type { Terminals, TermWindow } from "./terminals"

/** What the editor hears of the terminal's own window. */
export interface PopOutState {
  projectId: string
  /** The shell that came back to the dock, still running; null when the window had none. */
  returned?: number | null
}

export type PopWindow = Pick<AppWindow, "focus" | "close" | "isClosed"> & { page: TermWindow }

export interface PopOutUses {
  terminals: Terminals
  /** The editor's page, while there is one. */
  editor(): TermWindow | undefined
  /** Opens the terminal's own window. */
  open(projectId: string, title: string): PopWindow
  project(id: string): { name: string; dir: string }
}

/** The one window in which a project's terminal can stand by itself. Its shell moves there and back without a pause. */
export class TerminalPopOut {
  readonly #uses: PopOutUses
  #current: { projectId: string; window: PopWindow } | undefined

  constructor(uses: PopOutUses) {
    this.#uses = uses
  }

  get projectId(): string | undefined {
    return this.#page ? this.#current?.projectId : undefined
  }

  popOut(caller: TermWindow, projectId: string, terminal?: number): void {
    const { terminals } = this.#uses
    if (!this.#isEditor(caller)) {
      throw new Failure("blocked", "Only the editor window moves its terminal to a window")
    }
    if (this.projectId === projectId) {
      this.focus()
      return
    }
    this.discard()
    const { name } = this.#uses.project(projectId)
    const window = this.#uses.open(projectId, `Terminal - ${name}`)
    const current = { projectId, window }
    this.#current = current
    // Heard before the shells hear it, which would end with the window that shows them.
    window.page.on("closed", () => {
      if (this.#current === current) this.#dock(terminals.shownIn(window.page), projectId)
    })
    if (terminal !== undefined && terminals.shownIn(caller).includes(terminal)) terminals.give(terminal, window.page)
    caller.on("closed", () => this.#current === current && this.discard())
    caller.send("terminal:window", { projectId } satisfies PopOutState)
  }

  bringBack(caller: TermWindow): void {
    if (this.#isEditor(caller) || caller === this.#page) this.#current?.window.close()
  }

  /** Ends the window with its shells; nothing goes back to the dock. */
  discard(projectId?: string): void {
    const current = this.#current
    if (!current || (projectId !== undefined && projectId !== current.projectId)) return
    this.#current = undefined
    for (const id of this.#uses.terminals.shownIn(current.window.page)) this.#uses.terminals.close(id)
    if (!current.window.isClosed) current.window.close()
  }

  discardFrom(caller: TermWindow, projectId: string): void {
    if (this.#isEditor(caller)) this.discard(projectId)
  }

  focus(): void {
    if (this.#page) this.#current?.window.focus()
  }

  info(caller: TermWindow): { projectId: string; name: string; id: number | null } {
    const { projectId } = this
    if (projectId === undefined || caller !== this.#page) {
      throw new Failure("blocked", "This window is not the terminal window")
    }
    const { name } = this.#uses.project(projectId)
    return { projectId, name, id: this.#uses.terminals.shownIn(caller)[0] ?? null }
  }

  async open(caller: TermWindow, projectId: string, cols: unknown, rows: unknown): Promise<number> {
    const { terminals } = this.#uses
    const isHere = this.projectId === projectId
    const editor = this.#uses.editor()
    if (this.#isEditor(caller)) {
      if (isHere) throw new Failure("conflict", "This project's terminal is open in its own window")
      // Without a project it is in the person's own folder.
      return terminals.open(caller, projectId ? this.#uses.project(projectId).dir : homedir(), cols, rows)
    }
    if (isHere && caller === this.#page && editor) {
      return terminals.open(caller, this.#uses.project(projectId).dir, cols, rows, editor)
    }
    throw new Failure("blocked", "Only the editor and its terminal window open terminals")
  }

  /** Has the window type a line that the editor was asked for. */
  run(caller: TermWindow, projectId: string, line: string): boolean {
    if (!this.#isEditor(caller) || this.projectId !== projectId) return false
    this.#page?.send("terminal:run", line)
    this.focus()
    return true
  }

  get #page(): TermWindow | undefined {
    const window = this.#current?.window
    return window && !window.isClosed ? window.page : undefined
  }

  #isEditor(caller: TermWindow): boolean {
    return caller === this.#uses.editor()
  }

  #dock([first, ...others]: number[], projectId: string): void {
    const { terminals } = this.#uses
    const editor = this.#uses.editor()
    this.#current = undefined
    for (const id of others) terminals.close(id)
    if (!editor) {
      if (first !== undefined) terminals.close(first)
      return
    }
    const returned = first !== undefined && terminals.give(first, editor) ? first : null
    editor.send("terminal:window", null, { projectId, returned } satisfies PopOutState)
  }
}
