/*
 * Runs real shell commands through an opened `ShellSandbox` and checks what they can reach, then
 * compares the folder rules as text. Each test that opens one works in a throwaway home from
 * `home`, with `film` as the chat's workspace and `other` as the folder to keep closed. The tests
 * that run commands are skipped where no sandbox can run.
 */
import { execFile, execFileSync } from "node:child_process"
import { mkdir, mkdtemp, readFile, realpath, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test, vi } from "vitest"
import { quickEnv } from "../../programs/host-env"
import type { SessionOptions } from "../session"
import { shellSandboxKind } from "./confinement"
import { FolderGate } from "./gate"
import { bwrapArgs, seatbeltProfile } from "./sandbox-rules"
import { realShell, ShellSandbox } from "./shell-sandbox"

/**
 * Settled while the module loads, because `test.runIf` needs the answer when the tests are
 * declared.
 */
const canConfine = (await shellSandboxKind(quickEnv())) !== undefined

/** A person's home with a film and something that the film's agent has no business with. */
async function home() {
  // On macOS the temp folder lies behind a link, while sandbox rules match real paths.
  const folder = await realpath(await mkdtemp(join(tmpdir(), "pelmor-home-")))
  onTestFinished(async () => {
    vi.unstubAllEnvs()
    await rm(folder, { recursive: true })
  })
  // Commands inherit this, so `~` in them means the throwaway home.
  vi.stubEnv("HOME", folder)
  for (const name of ["film", "other"]) await mkdir(join(folder, name))
  await writeFile(join(folder, "other/secret.txt"), "the secret")
  return { folder, film: join(folder, "film"), other: join(folder, "other") }
}

test.runIf(canConfine)("commands reach only what the chat may reach, by any way they build", async () => {
  const { folder, film, other } = await home()
  const gate = new FolderGate({ workspace: [film], readable: [] })
  const options = { chatId: "chat", sandboxDir: join(folder, "app"), gate, env: quickEnv() }
  // Given both to `open` and to each command's environment, so finding them empty later shows that
  // the sandbox took them away.
  const keys = { MODEL_API_KEY: "key", DISPLAY: ":0" }
  const sandbox = (await ShellSandbox.open(options as SessionOptions, keys))!
  const run = (command: string, env: object = {}) =>
    new Promise<string>((resolve) => {
      // Later entries win: the sandbox replaces the person's `SHELL`, and a test can replace the
      // sandbox's own variables.
      const given = { ...process.env, ...keys, ...sandbox.env, ...env }
      // Never rejects: output counts even if the command failed, and a silent failure gives its
      // exit code. A refused `cat` complains on stderr only, hence `failed 1`.
      execFile(sandbox.env.SHELL!, ["-c", command], { cwd: film, env: given }, (error, out) =>
        resolve(out.trim() || `failed ${error?.code ?? ""}`),
      )
    })
  expect(await run("echo in > a.txt; cat a.txt")).toBe("in")
  expect(await run("cat ../other/secret.txt")).toBe("failed 1")
  // The path is put together only when the script runs, from `$1` and two pieces of `other`, so
  // the command line never spells it out.
  expect(await run(`printf 'cat "$1/oth""er/secret.txt"' > s.sh; sh s.sh ~`)).toBe("failed 1")
  // Clearing the environment doesn't help: a child process inherits the confinement itself.
  expect(await run(`echo "cat ~/other/secret.txt" | env -i HOME=~ sh`)).toBe("failed 1")
  expect(await run('cat "$PELMOR_SANDBOX_RULES"')).toBe("failed 1")
  // Two ways to the same file, directly and through a link in the workspace; its absence is
  // checked below from outside the sandbox.
  await run("echo lost > ~/other/new.txt; ln -s ~/other link; echo lost > link/new.txt")
  // `kill -0` sends no signal but only asks whether one could be sent; success would add `reached`
  // after the brackets.
  expect(await run('echo "[$MODEL_API_KEY$DISPLAY]"; kill -0 $APP && echo reached', { APP: process.pid })).toBe("[]")
  const socket = (kind: string) => run(`python3 -c 'import socket; socket.socket(socket.${kind})' && echo opened`)
  expect([await socket("AF_INET"), await socket("AF_UNIX")]).toEqual(["opened", "failed 1"])
  await expect(readFile(join(other, "new.txt"))).rejects.toThrow("ENOENT")
  expect(await run("echo $SHELL")).toBe(realShell(process.env.SHELL))
  // Without a rule the wrapper must refuse with 126 rather than run the command unconfined.
  expect(await run("echo free", { PELMOR_SANDBOX_RULES: "" })).toBe("failed 126")

  await gate.grant([other], "read")
  // A grant alone doesn't rewrite the rule file. The running sandbox keeps its environment, as the
  // file is read anew for each command.
  await sandbox.update(await gate.roots())
  expect(await run("cat ../other/secret.txt")).toBe("the secret")
  expect(await run("echo more >> ../other/secret.txt")).toBe("failed 1")
})

test.runIf(canConfine)("a program that looks for its shell on the search path gets the same one", async () => {
  const { folder, film } = await home()
  const gate = new FolderGate({ workspace: [film], readable: [] })
  const options = { chatId: "chat", sandboxDir: join(folder, "app"), gate, env: quickEnv() }
  const sandbox = (await ShellSandbox.open(options as SessionOptions, quickEnv().env, "PATH"))!
  const command = "cat ../other/secret.txt || echo held; bash -c 'echo inside'; command -v bash"
  // Node looks up `bash` on the PATH given here, where the session folder comes first, so the
  // wrapper starts.
  const said = execFileSync("bash", ["-c", command], { cwd: film, env: { ...process.env, ...sandbox.env } })
  const [held, inside, bash] = said.toString().trim().split("\n")
  expect([held, inside]).toEqual(["held", "inside"])
  // The wrapper takes its folder off PATH, so commands inside find the installed bash and don't
  // enter the wrapper again.
  expect(bash).not.toContain(folder)
})

test("an app whose data commands may write keeps the rule elsewhere", async () => {
  const { folder, film } = await home()
  const env = { env: { PATH: process.env.PATH! }, extraDirs: [] }
  const gate = new FolderGate({ workspace: [film], readable: [] })
  // The app's data lies inside the writable `film`, so the session folder has to move to the
  // closed part of the home.
  const options = { chatId: "chat", sandboxDir: join(film, "app"), gate, env } as unknown as SessionOptions
  const sandbox = await ShellSandbox.open(options, {})
  if (sandbox) expect(sandbox.env.SHELL).toContain(join(folder, ".cache/pelmor/sandbox"))
  await sandbox?.dispose()
})

test("both sandboxes get the same folders, closed ones first", () => {
  const roots = { write: ["/home/me/film", '/w/a"b'], read: ["/home/me/film/.pelmor", "/home/me/.nvm"] }
  expect(seatbeltProfile(roots, "/home/me", "darwin").split("\n").slice(4, 7)).toEqual([
    '(deny file-read-data file-read-xattr (subpath "/home/me") (subpath "/Volumes"))',
    '(allow file-read-data file-read-xattr (subpath "/home/me/film/.pelmor") (subpath "/home/me/.nvm") (subpath "/home/me/film") (subpath "/w/a\\"b"))',
    '(allow file-write* (subpath "/home/me/film") (subpath "/w/a\\"b"))',
  ])
  // An inner folder that is only read stays so.
  const args = bwrapArgs({ write: ["/home/me/film"], read: ["/home/me/film/.pelmor"] }, "/", "win32")
  // Bubblewrap mounts in the order of its arguments, so the read-only inner folder must follow the
  // writable one around it.
  expect(args.slice(args.indexOf("--perms"))).toEqual([
    ...["--perms", "0555", "--tmpfs", "/", "--bind-try", "/home/me/film", "/home/me/film"],
    ...["--ro-bind-try", "/home/me/film/.pelmor", "/home/me/film/.pelmor"],
  ])
})
