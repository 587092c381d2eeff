/*
 * Turns messages from pages into calls on the terminals and the pop-out window, keyed by channel
 * name. The first map hands on the page that asked, so the methods behind it can decide what that
 * page may do. The second doesn't look at who asks: it covers what is alike for every page, and
 * the choice of the shell to start. A chosen shell reaches `setShell` as a path from the detected
 * list or from a file dialog.
 */
import { Failure } from "../../shared/failure"
import type { Caller, Dialogs } from "../../shell/shell"
import type { TerminalPopOut } from "./pop-out"
import type { ShellChoice, Terminals } from "./terminals"

/**
 * Arguments come from a page, so their declared types prove nothing at run time. A value of
 * another type is replaced, not refused, and what follows can count on a string.
 */
const text = (value: unknown) => (typeof value === "string" ? value : "")

/** What the editor and the terminal's own window ask; most of it depends on which of them it is. */
export function terminalPageHandlers(terminals: Terminals, popOut: TerminalPopOut) {
  // `page` is taken from the caller and not from the arguments, so one page can't act in another's
  // name by sending its id.
  return {
    "terminal:open": ({ page }: Caller, project: string, cols: number, rows: number) =>
      popOut.open(page, text(project), cols, rows),
    "terminal:write": ({ page }: Caller, id: number, data: string) => terminals.write(page, id, text(data)),
    "terminal:drawn": ({ page }: Caller, id: number, chars: number) => terminals.drawn(page, id, chars),
    "terminal:resize": ({ page }: Caller, id: number, cols: number, rows: number) =>
      terminals.resize(page, id, cols, rows),
    "terminal:close": ({ page }: Caller, id: number) => terminals.close(id, page),
    "terminal:attach": ({ page }: Caller, id: number) => terminals.attach(page, id),
    "terminal:pop-out": ({ page }: Caller, project: string, id?: number) =>
      popOut.popOut(page, text(project), typeof id === "number" ? id : undefined),
    "terminal:bring-back": ({ page }: Caller) => popOut.bringBack(page),
    "terminal:discard-window": ({ page }: Caller, project: string) => popOut.discardFrom(page, text(project)),
    "terminal:run-in-window": ({ page }: Caller, project: string, line: string) =>
      popOut.run(page, text(project), text(line)),
    "terminal:window-info": ({ page }: Caller) => popOut.info(page),
  }
}

export function terminalHandlers(terminals: Terminals, popOut: TerminalPopOut, dialogs: Pick<Dialogs, "open">) {
  return {
    "terminal:agents": () => terminals.agents(),
    "terminal:focus-window": () => popOut.focus(),
    "terminal:window-project": () => popOut.projectId ?? null,
    "terminal:shells": () => terminals.shells(true),
    "terminal:set-shell": async (id?: string | null) => {
      // No id means no choice: it returns before the lookup, which would otherwise fail as
      // "not-found".
      if (!id) return terminals.setShell(undefined)
      // Looked up among the shells found, so an id that matches none never gets as far as
      // `setShell`.
      const shell = (await terminals.shells()).shells.find((shell) => shell.id === id)
      if (!shell) throw new Failure("not-found", "That shell is no longer on this machine. Pick another.")
      return terminals.setShell(shell.path)
    },
    /** A page never names a program itself: it picks one that was found, or the person does. */
    "terminal:choose-shell": async (): Promise<ShellChoice | null> => {
      const isWindows = process.platform === "win32"
      // With no file picked `file` is undefined: the answer is null and the earlier choice stays.
      const [file] = await dialogs.open({
        pick: "file",
        title: "Choose a Shell",
        button: "Use This Shell",
        startIn: isWindows ? process.env.ProgramFiles : "/bin",
        ...(isWindows && { filters: [{ name: "Programs", extensions: ["exe", "com", "bat", "cmd"] }] }),
      })
      return file ? terminals.setShell(file) : null
    },
  }
}
