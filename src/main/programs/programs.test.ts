/*
 * Tests how programs are found, run, and ended, with small shell scripts in a temporary folder
 * instead of installed agents. The folder is new for each test, and stubbed variables are reset
 * after it. `hostEnv` keeps its answer for the whole module, so the count of questions to the
 * shell holds only while a single test here calls it. The others build a host by hand or take
 * `quickEnv`.
 */
import { spawnSync } from "node:child_process"
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { delimiter, join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { hostEnv, knownDirs, quickEnv, stripDesktopVars, which } from "./host-env"
import { killTree, killTreeNow, spawnCli } from "./programs"
import { parseVersion, runOnce, runToEnd } from "./run-program"
import { quoteArg } from "./windows-shims"

let folder: string
const at = (path: string) => join(folder, path)

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "pelmor-programs-"))
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

async function script(path: string, lines: string): Promise<string> {
  await mkdir(join(at(path), ".."), { recursive: true })
  await writeFile(at(path), `#!/bin/sh\n${lines}\n`)
  await chmod(at(path), 0o755)
  return at(path)
}

const sh = (lines: string) => ["-c", lines]
/** Not one that has ended and that nobody has asked about. */
const isRunning = (pid: number) => /^[^Z]/.test(spawnSync("ps", ["-o", "stat=", "-p", `${pid}`]).stdout.toString())

test("the login shell's PATH comes first, and it is asked once", async () => {
  // This shell ignores its arguments, prints noise before the marks and exits with 3, yet its PATH
  // has to count. Each question leaves one line in `asked`.
  const shell = await script(
    "shell",
    `echo asked >> ${at("asked")}; echo noise; printf "__S__/login/one:/usr/bin__E__"; exit 3`,
  )
  vi.stubEnv("SHELL", shell)
  vi.stubEnv("PATH", ["/usr/bin", "/own/two"].join(delimiter))
  const host = await hostEnv()
  const folders = host.env.PATH!.split(delimiter)
  // `/usr/bin` is in both lists and keeps its first place, the one from the login shell.
  expect(folders.slice(0, 3)).toEqual(["/login/one", "/usr/bin", "/own/two"])
  expect(new Set(folders).size).toBe(folders.length)
  expect(folders).toEqual(expect.arrayContaining(knownDirs()))
  expect(await hostEnv()).toEqual(host)
  expect(await readFile(at("asked"), "utf8")).toBe("asked\n")
  // A program that was installed meanwhile may be in another folder.
  await Promise.all([hostEnv({ anew: true }), hostEnv({ anew: true })])
  // Two calls at once add one line, not two: the first sets `isAsking`, so the second waits for
  // the same promise.
  expect(await readFile(at("asked"), "utf8")).toBe("asked\nasked\n")
})

test("a program is found in PATH order, then where agents install themselves, unless it is pinned", async () => {
  const first = await script("one/tool", "")
  await script("two/tool", "")
  const extra = await script("extra/other", "")
  // Neither `other` on PATH will do: the first is a folder, the second lacks the executable bit.
  // The search goes on to `extraDirs`.
  await mkdir(at("one/other"))
  await writeFile(at("two/other"), "not a program")
  const host = { env: { PATH: ["", at("one"), at("two")].join(delimiter) }, extraDirs: [at("extra")] }
  expect(await which("tool", host)).toBe(first)
  expect(await which("other", host)).toBe(extra)
  expect(await which("missing", host)).toBeUndefined()
  vi.stubEnv("PELMOR_TOOL_PATH", extra)
  expect(await which("tool", host)).toBe(extra)
  // A pin that leads nowhere is passed over, and PATH decides again.
  vi.stubEnv("PELMOR_TOOL_PATH", at("missing"))
  expect(await which("tool", host)).toBe(first)
})

test("what would change another program's runtime is not passed on", () => {
  expect(stripDesktopVars({ HOME: "/home/a", NODE_OPTIONS: "--inspect", NONE: undefined })).toEqual({ HOME: "/home/a" })
})

test.each([
  ["its output", "echo ' out '", "out"],
  ["its errors when there is nothing else", "echo err >&2", "err"],
  ["its output though it failed", "echo both; echo e >&2; exit 1", "both"],
  ["nothing when it fails in silence", "exit 2", undefined],
  ["nothing when it takes too long", "exec sleep 100", undefined, 200],
])("a program run once gives %s", async (_name, lines, printed, ms = 60_000) => {
  expect(await runOnce("/bin/sh", sh(lines), quickEnv(), ms)).toBe(printed)
})

// The second program has a minute, so it is the cap of 4 * 1024 * 1024 characters that ends it
// first.
test.each([
  ["takes too long", "sleep 100 & echo $!; wait", 1000],
  ["prints without end", "sleep 100 & echo $!; yes", 60_000],
])("a program that %s ends with all that it started", async (_name, lines, ms) => {
  const printed = await runOnce("/bin/sh", sh(lines), quickEnv(), ms)
  // The pid is on the first line; `parseInt` stops at the line break, before all the "y" lines
  // that may follow.
  const inner = Number.parseInt(printed!, 10)
  expect(inner).toBeGreaterThan(0)
  await vi.waitFor(() => expect(isRunning(inner)).toBe(false))
})

test("a program run to its end gives its code and all it printed", async () => {
  const run = (lines: string, ms = 60_000) => runToEnd("/bin/sh", sh(lines), quickEnv(), ms)
  expect(await run("echo a; echo b >&2; exit 4")).toEqual({ code: 4, output: "a\nb\n" })
  // A program ended by a signal has no exit code. `code` is then undefined, which `toEqual` treats
  // like a missing key.
  expect(await run("echo a; exec sleep 100", 2000)).toEqual({ output: "a\n" })
  const missing = await runToEnd(at("missing"), [], quickEnv(), 1000)
  // A program that cannot start gives no error to catch; the message of the failed start becomes
  // its output.
  expect(missing).toEqual({ output: expect.stringContaining("ENOENT") })
})

test.each(["killTree", "killTreeNow"] as const)("%s ends what a program started, though it resists", async (name) => {
  // The outer shell yields to TERM while the inner one ignores it, and so do its sleeps, which
  // inherit that. Ending the leader is not enough: SIGKILL has to reach the whole group.
  const child = spawnCli("/bin/sh", sh(`sh -c 'trap "" TERM; sleep 30; sleep 30' & echo $!; wait`), {
    env: process.env,
    stdio: ["ignore", "pipe", "ignore"],
  })
  const inner = await new Promise<number>((resolve) => child.stdout?.once("data", (text) => resolve(Number(text))))
  expect(isRunning(inner)).toBe(true)
  // Listens before the kill, since an exit that has already passed would leave this promise open
  // for good.
  const ended = new Promise((resolve) => child.once("exit", resolve))
  if (name === "killTree") await killTree(child, 150)
  else killTreeNow(child)
  await ended
  await vi.waitFor(() => expect(isRunning(inner)).toBe(false))
  // The child has a signal or an exit code by now, so this returns without signalling its old
  // group.
  await killTree(child)
})

// Plain arguments stay as they are. Others are put in quotes, then each special character gets
// `^^^`: the first reading turns `^^^&` into `^&`, the second into `&`. In the last row the final
// backslash is doubled, else it would escape the closing quote.
test.each([
  ["--resume", "--resume"],
  ["C:\\work\\a.txt", "C:\\work\\a.txt"],
  ["a&b", '^^^"a^^^&b^^^"'],
  ['{"a":1}', '^^^"{\\^^^"a\\^^^":1}^^^"'],
  ["dir\\ x\\", '^^^"dir\\^^^ x\\\\^^^"'],
])("a Windows shim gets %s as %s", (arg, quoted) => expect(quoteArg(arg)).toBe(quoted))

// It takes three numbers joined by dots; "1.22" alone would give undefined.
test("a version is found in a line of text", () => {
  expect(parseVersion("codex-cli 1.22.333 (build)")).toBe("1.22.333")
  expect(parseVersion("none")).toBeUndefined()
})
