/*
 * Tries the terminal from the shell process up to the pop-out window, with plain objects in place
 * of real windows. Some tests start a real `/bin/sh` in a temporary folder; where volume and
 * timing matter, a fake shell prints on demand. Shell detection runs against described machines,
 * so Windows rules are tried on any platform. `terminals` and `folder` are made anew for each test
 * and cleared after it.
 */
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, posix } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { CLI_AGENTS, installLine, installRun } from "../../shared/terminal/agents"
import { BACKLOG_CHARS, trimBacklog } from "./backlog"
import { TerminalPopOut } from "./pop-out"
import { detectShells, type ShellProbe, shellAt } from "./shells"
import { Terminals, type TermWindow } from "./terminals"

/** A window's page that notes what it hears. */
function page() {
  // Holds the listeners of every event, whatever its name, since `on` ignores it. They run in the
  // order they were added, which matters for the pop-out: its own listener has to move the shell
  // before the terminals hear that the window closed.
  const closed = new Set<() => void>()
  const heard: unknown[][] = []
  let isGone = false
  return {
    heard,
    get isGone() {
      return isGone
    },
    send: (...event: unknown[]) => void heard.push(event),
    on: (_event: string, hear: (detail: never) => void) => {
      const listener = hear as () => void
      closed.add(listener)
      // Removing must really work here: the tests count the listeners left to see that an ended
      // shell lets go of its pages.
      return () => closed.delete(listener)
    },
    listeners: () => closed.size,
    printed: () =>
      heard
        .filter(([name]) => name === "terminal:data")
        .map(([, , text]) => text)
        .join(""),
    end() {
      // Set before the listeners run, so one that asks finds the page gone already.
      isGone = true
      for (const hear of closed) hear()
    },
  } satisfies TermWindow & Record<string, unknown>
}

let folder: string
let terminals: Terminals
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-terminal-"))
  // The choice is kept in the temporary folder, so a test neither reads nor changes the person's
  // own. A fixed shell keeps the output the same on machines with another login shell.
  terminals = new Terminals({ choiceFile: join(folder, "terminal.json") })
  await terminals.setShell("/bin/sh")
})
afterEach(async () => {
  // The shells go first, since they may still be running in the folder that is removed next.
  terminals.closeAll()
  await rm(folder, { recursive: true, force: true })
})

test("a real shell runs in the folder, moves to another window with all that it printed, and back", async () => {
  const [editor, other] = [page(), page()]
  const id = await terminals.open(editor, folder, 80, 24)
  terminals.write(editor, id, "pwd; echo $TERM_PROGRAM\r")
  // The terminal echoes the typed line as well, but that holds `$TERM_PROGRAM` and not its value.
  // Only real output has the folder followed by `Pelmor`.
  await vi.waitFor(() => expect(editor.printed()).toMatch(new RegExp(`${folder}\\s+Pelmor`)))

  expect(terminals.give(id, other)).toBe(true)
  // The sum tells a command that ran from one that was merely echoed: only the shell turns `$((1 +
  // 1))` into 2. So `not-2` missing from the replay shows that the former page's typing was
  // ignored.
  terminals.write(editor, id, "echo not-$((1 + 1))\r")
  terminals.write(other, id, "echo moved-$((1 + 1))\r")
  await vi.waitFor(() => expect(other.printed()).toContain("moved-2"))
  expect(terminals.attach(editor, id)).toBeUndefined()
  const replay = terminals.attach(other, id)!
  expect(replay).toMatchObject({ cols: 80, rows: 24, printed: expect.stringMatching(/Pelmor[\s\S]*moved-2/) })
  expect(replay.printed).not.toContain("not-2")

  terminals.give(id, editor)
  // Both pages are still listened to after the move back. Closing `other` must nevertheless leave
  // the shell alive, or it couldn't answer with exit code 3 below.
  expect([editor.listeners(), other.listeners()]).not.toContain(0)
  other.end()
  terminals.write(editor, id, "exit 3\r")
  await vi.waitFor(() => expect(editor.heard.at(-1)).toEqual(["terminal:exit", id, 3]))
  // `end` removes no listeners itself, so these zeros come from the shell's exit.
  expect([editor.listeners(), other.listeners()]).toEqual([0, 0])
  terminals.closeAll()
  await expect(terminals.open(editor, folder, 80, 24)).rejects.toThrow("Pelmor is quitting")
})

test("a shell ends with the window that shows it, and with the editor that opened it", async () => {
  const killed: number[] = []
  let print = (_text: string) => {}
  const fake = new Terminals({
    choiceFile: join(folder, "none.json"),
    spawn: () => ({
      onData(hear) {
        // Each shell that is opened replaces `print`, which therefore speaks for the newest one.
        print = hear
      },
      onExit() {},
      write() {},
      resize() {},
      kill: () => void killed.push(1),
    }),
  })
  const [editor, other] = [page(), page()]
  // Opened by one page and shown by another: closing the one that shows it is enough to kill it.
  fake.give(await fake.open(editor, folder, 80, 24), other)
  other.end()
  expect(killed).toHaveLength(1)
  // Here the showing page stays open, and the editor passed as the last argument ends the shell.
  await fake.open(page(), folder, 80, 24, editor)
  editor.end()
  expect(killed).toHaveLength(2)

  const last = page()
  const id = await fake.open(last, folder, 80, 24)
  // 1024 characters with the line break, so 20,000 of them make 20,480,000, over nineteen times
  // what the backlog keeps.
  const line = `${"x".repeat(1023)}\n`
  for (let i = 0; i < 20_000; i++) print(line)
  print("last line")
  const { printed } = fake.attach(last, id)!
  expect(printed.length).toBeLessThanOrEqual(BACKLOG_CHARS)
  expect(printed.endsWith("\nlast line")).toBe(true)
  // 13 characters with a limit of 9 put the cut at 4, right after a line break, so nothing more is
  // dropped.
  expect(trimBacklog("one\ntwo\nthree", 9)).toBe("two\nthree")
  // An editor's screen stays one, and the cursor as it was last.
  const [hide, show, full] = ["\x1b[?25l", "\x1b[?25h", "\x1b[?1049h"]
  // The cursor is hidden first and shown last, so only `show` survives, and it moves behind
  // `full`, in the order in which the modes were last set.
  expect(trimBacklog(`${hide}${full}${show}one\ntwo`, 3)).toBe(`${full}${show}two`)

  print(line)
  await vi.waitFor(() => expect(last.printed()).toContain(line))
  // 300 lines are 307,200 characters, enough to pass the 262,144 waited for. From there on the
  // page gets nothing until it reports what it has drawn.
  for (let i = 0; i < 300; i++) print(line)
  await vi.waitFor(() => expect(last.printed().length).toBeGreaterThan(2 ** 18))
  const sent = last.printed().length
  // 3,072,000 more characters pile up while the page is behind. At most 2,097,152 may arrive
  // afterwards, so the oldest must have been dropped while the end still comes through.
  for (let i = 0; i < 3000; i++) print(line)
  print("the end")
  await new Promise((later) => setTimeout(later, 50))
  expect(last.printed()).toHaveLength(sent)
  fake.drawn(last, id, sent)
  await vi.waitFor(() => expect(last.printed().endsWith("\nthe end")).toBe(true))
  expect(last.printed().length - sent).toBeLessThanOrEqual(2 * BACKLOG_CHARS)
})

test("the terminal's own window takes the running shell along and brings it back", async () => {
  const [editor, window] = [page(), page()]
  let here: TermWindow | undefined = editor
  const opened: string[] = []
  const popOut = new TerminalPopOut({
    terminals,
    editor: () => here,
    project: (id) => ({ name: id.toUpperCase(), dir: folder }),
    open(_project, title) {
      opened.push(title)
      return {
        page: window,
        focus() {},
        // Closing tells the listeners at once, as the pop-out docks the shell on that event. That
        // is why the checks after `bringBack` need no waiting.
        close: () => window.end(),
        get isClosed() {
          return window.isGone
        },
      }
    },
  })
  const id = await popOut.open(editor, "p1", 80, 24)
  popOut.popOut(editor, "p1", id)
  expect(opened).toEqual(["Terminal - P1"])
  expect(popOut.info(window)).toEqual({ projectId: "p1", name: "P1", id })
  await expect(popOut.open(editor, "p1", 80, 24)).rejects.toThrow("open in its own window")
  await expect(popOut.open(page(), "p1", 80, 24)).rejects.toThrow("Only the editor and its terminal window")
  // The window belongs to `p1`, so a line for `p2` is turned down and not typed into the wrong
  // project's shell.
  expect([popOut.run(editor, "p1", "claude"), popOut.run(editor, "p2", "claude")]).toEqual([true, false])
  expect(window.heard).toContainEqual(["terminal:run", "claude"])

  popOut.bringBack(window)
  // The same id comes back: the shell was moved, not started again.
  expect(editor.heard.at(-1)).toEqual(["terminal:window", null, { projectId: "p1", returned: id }])
  expect([popOut.projectId, terminals.shownIn(editor)]).toEqual([undefined, [id]])
  here = undefined
})

const machine = (platform: string, files: string[], more: Partial<ShellProbe> = {}): ShellProbe => ({
  platform,
  env: {},
  // Paths must match to the letter, so a wrongly joined folder shows up as a missing shell.
  exists: (file) => files.includes(file),
  readFile: () => undefined,
  realpath: (file) => file,
  registry: async () => undefined,
  accountShell: () => undefined,
  ...more,
})
const BASH = "C:\\Program Files\\Git\\bin\\bash.exe"
const SYSTEM = ["C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe", "C:\\Windows\\System32\\cmd.exe"]

// In the first case `wsl.exe` exists, but the registry names no distribution, so WSL is left out.
// In the second the quotes around the PATH entry have to go, and two steps up from `mingw64\bin`
// lead to `D:\Git`, where `bin\bash.exe` is found.
test.each<[string, ShellProbe, string[]]>([
  [
    "Windows starts with Git Bash",
    machine("win32", [BASH, ...SYSTEM, "C:\\Windows\\System32\\wsl.exe"], {
      env: { ProgramFiles: "C:\\Program Files" },
    }),
    ["git-bash", "powershell", "cmd"],
  ],
  [
    "Git is found beside its program on the PATH",
    machine("win32", ["D:\\Git\\mingw64\\bin\\git.exe", "D:\\Git\\bin\\bash.exe"], {
      env: { Path: '"D:\\Git\\mingw64\\bin"' },
    }),
    ["git-bash"],
  ],
  [
    "Linux starts with the login shell, and a shell with two names is one",
    machine("linux", ["/usr/bin/fish", "/bin/sh", "/bin/bash", "/usr/bin/bash"], {
      env: { SHELL: "/usr/bin/fish" },
      // The comment line is skipped for not beginning with a slash, and `tmux` because this
      // machine has no such file.
      readFile: () => "# shells\n/bin/sh\n/bin/bash\n/usr/bin/bash\n/usr/bin/fish\n/usr/bin/tmux\n",
      // Both names of bash lead to one file, and the one listed first is kept.
      realpath: (file) => (posix.basename(file) === "bash" ? "/bin/bash" : file),
    }),
    ["/usr/bin/fish", "/bin/sh", "/bin/bash"],
  ],
])("%s", async (_name, probe, ids) => expect((await detectShells(probe)).map(({ id }) => id)).toEqual(ids))

test("a chosen shell is kept, and one that has gone gives way to the machine's own", async () => {
  expect(await terminals.shells()).toMatchObject({ current: { path: "/bin/sh", args: ["-l"], kind: "posix" } })
  await expect(terminals.setShell("/no/such")).rejects.toThrow("There is no shell at /no/such.")
  // `nu` is no POSIX shell, yet it gets the login flag, unlike others of its kind.
  expect(shellAt("/opt/nu", "linux")).toMatchObject({ kind: "other", args: ["-l"], label: "nu" })
})

test("an agent's install line is worded for the shell that reads it", () => {
  // Taken by position: another order in `CLI_AGENTS` breaks the lines below.
  const [claude, opencode] = CLI_AGENTS
  // `irm` and `iex` belong to PowerShell, so a bash on Windows has to call it, with the pipe
  // inside the quotes where bash leaves it alone.
  expect(installLine(claude!, "win32", "posix")).toMatch(
    /^powershell -NoProfile -ExecutionPolicy Bypass -Command "irm .* \| iex"$/,
  )
  expect(installLine(opencode!, "win32", "cmd")).toBe("npm install -g opencode-ai")
  expect(installRun(opencode!, "win32", "wsl")).toMatch(/ && exec "\$SHELL" -l$/)
  expect(installRun(opencode!, "darwin", "other")).toBe(opencode!.install.posix)
})
