import { spawnSync } from "node:child_process"
import { chmod, lstat, mkdir, mkdtemp, readdir, readFile, rm, stat, symlink, writeFile } from "node:fs/promises"
import { tmpdir, userInfo } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { exists } from "../files/paths"
import { heal, healAtStart, install, installed, uninstall } from "./integrations"
import { manualSetup } from "./manual"
import { shimPath } from "./shim"

vi.mock("node:os", async (original) => {
  const os = await original<typeof import("node:os")>()
  return { ...os, userInfo: vi.fn(os.userInfo) }
})

let home: string
const launch = { command: "/usr/bin/node", args: ["/it's here/pelmor.js"], skillsDir: "" }

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor agents "))
  vi.stubEnv("HOME", home)
  vi.stubEnv("XDG_CONFIG_HOME", "")
  vi.stubEnv("PELMOR_NO_SHELL_PATH", "1")
  vi.stubEnv("PATH", home)
  launch.skillsDir = join(home, "skills of the app")
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(home, { recursive: true, force: true })
})

async function write(name: string, text: string, mode = 0o644): Promise<string> {
  const path = join(home, name)
  await mkdir(dirname(path), { recursive: true })
  await writeFile(path, text)
  await chmod(path, mode)
  return path
}
const read = (name: string) => readFile(join(home, name), "utf8")

const byAddress = `{"theme": "dark", "mcpServers": {"docs": {"command": "docs"}, "pelmor": {"url": "http://127.0.0.1:1"}}}`

test("a program is connected as the person is told to do it by hand, and disconnected", async () => {
  for (const { target, file, format, snippet } of await manualSetup()) {
    if (target === "other") continue
    const shim = shimPath()
    expect(await install(target, launch)).toContain(`: added to ${file} (${shim} mcp)`)
    expect(await readFile(file, "utf8"), format).toBe(`${snippet}\n`)
    expect((await installed())[target]).toMatchObject({ connected: true })
    expect(await uninstall(target)).toMatch(/: removed$/)
    expect((await installed())[target]).toMatchObject({ connected: false })
  }
  await expect(install("emacs", launch)).rejects.toThrow(
    "Unknown target emacs; one of claude, claude-desktop, opencode",
  )
})

test("Claude Code is asked to connect itself", async () => {
  const claude = await write("claude", `#!/bin/sh\nfor word; do echo "$word"; done >> "$0.heard"\n`, 0o755)
  vi.stubEnv("PELMOR_CLAUDE_PATH", claude)
  expect(await install("claude", launch)).toMatch(/^Claude Code: registered with `claude mcp add` \(user scope\)/)
  const words = (await read("claude.heard")).split("\n")
  expect(words.slice(5)).toEqual(["mcp", "add", "--scope", "user", "pelmor", "--", shimPath(), "mcp", ""])
})

test("a configuration keeps its link and its permissions, and one that can't be read is left alone", async () => {
  const real = await write("dotfiles/cursor.json", "{}", 0o600)
  await mkdir(join(home, ".cursor"))
  await symlink(real, join(home, ".cursor/mcp.json"))
  await install("cursor", launch)
  expect((await lstat(join(home, ".cursor/mcp.json"))).isSymbolicLink()).toBe(true)
  expect(await read("dotfiles/cursor.json")).toContain("pelmor")
  expect((await stat(real)).mode & 0o777).toBe(0o600)

  const broken = await write(".gemini/settings.json", "{ oops")
  for (const change of [() => install("gemini", launch), () => uninstall("gemini")]) {
    await expect(change()).rejects.toThrow(`${broken} is not valid JSON; fix or remove it, then connect again`)
  }
  expect(await read(".gemini/settings.json")).toBe("{ oops")
})

test("healing makes connections by address anew, once, and touches no other program", async () => {
  await write(".claude.json", byAddress)
  await write(".cursor/mcp.json", byAddress)
  await write(".codex/config.toml", `[mcp_servers.pelmor]\nurl = "http://127.0.0.1:1"\n`)
  await write(".gemini/antigravity/mcp_config.json", byAddress)
  const gemini = `{"mcpServers": {"pelmor": {"command": "mine"}}}`
  await write(".gemini/settings.json", gemini)
  await write(".codeium/windsurf/mcp_config.json", "{}")

  const lines = await heal(launch)
  expect(lines.map((line) => line.split(":")[0])).toEqual(["Claude Code", "Codex", "Cursor", "Antigravity"])
  expect(JSON.parse(await read(".cursor/mcp.json"))).toEqual({
    theme: "dark",
    mcpServers: { docs: { command: "docs" }, pelmor: { command: shimPath(), args: ["mcp"] } },
  })
  expect(await read(".gemini/settings.json")).toBe(gemini)
  expect(await read(".codeium/windsurf/mcp_config.json")).toBe("{}")
  expect(await heal(launch)).toEqual([])
})

test("OpenCode's entry moves to where the program looks for it", async () => {
  const file = ".config/opencode/opencode.json"
  const docs = { type: "local", command: ["docs"] }
  const pelmor = { type: "local", command: ["/old", "mcp"], timeout: 1 }
  await write(file, JSON.stringify({ model: "a/b", mcp: { docs, servers: { pelmor } } }))
  expect((await installed()).opencode).toEqual({ detected: true, connected: false })
  expect(await heal(launch)).toEqual([expect.stringMatching(/^OpenCode: added to /)])
  const entry = { type: "local", command: [shimPath(), "mcp"], timeout: 900_000 }
  expect(JSON.parse(await read(file))).toEqual({ model: "a/b", mcp: { docs, pelmor: entry } })
  expect(await heal(launch)).toEqual([])

  // In the person's own home another copy's entry stays that copy's.
  vi.mocked(userInfo).mockReturnValue({ homedir: home } as never)
  await write(file, JSON.stringify({ mcp: { docs, servers: { pelmor } } }))
  await healAtStart({ ...launch, command: "/another/node" })
  expect(JSON.parse(await read(file))).toEqual({ mcp: { docs, pelmor } })

  const others = { docs, servers: { files: docs, pelmor } }
  await write(file, JSON.stringify({ mcp: others }))
  await uninstall("opencode")
  expect(JSON.parse(await read(file))).toEqual({ mcp: { docs, servers: { files: docs } } })
})

test("after the app's folder was moved, the command says what to do", async () => {
  await install("cursor", launch)
  const { status, stderr } = spawnSync(shimPath(), ["mcp"], { encoding: "utf8" })
  expect([status, stderr]).toEqual([
    1,
    "pelmor: Pelmor is no longer at /it's here/pelmor.js. In the folder where it is now, run: node dist/pelmor.js install\n",
  ])
})

test("the command leads to this copy of the app, and never takes another program's place", async () => {
  await heal(launch)
  const ours = await readFile(shimPath(), "utf8")
  expect(ours).toContain(`\nexec '/usr/bin/node' '/it'\\''s here/pelmor.js' "$@"\n`)
  expect((await stat(shimPath())).mode & 0o777).toBe(0o755)
  await heal({ ...launch, command: "/new/node" })
  expect(await readFile(shimPath(), "utf8")).toBe(ours.replace("/usr/bin/node", "/new/node"))

  // A link to the app's own command may be replaced, what it names may not.
  const elsewhere = await write("elsewhere", ours)
  await rm(shimPath())
  await symlink(elsewhere, shimPath())
  await heal({ ...launch, command: "/newer/node" })
  expect(await read("elsewhere")).toBe(ours)
  expect(await readFile(shimPath(), "utf8")).toContain("/newer/node")

  const foreign = `#!/usr/bin/env python3\n# not ${ours}`
  await writeFile(shimPath(), foreign)
  expect(await heal(launch)).toEqual([])
  await expect(install("cursor", launch)).rejects.toThrow(`${shimPath()} belongs to another program`)
  expect(await readFile(shimPath(), "utf8")).toBe(foreign)
  expect((await installed()).cursor).toEqual({ detected: false, connected: false })
})

test("a skill that a person has linked from a folder of their own is neither changed nor removed there", async () => {
  await write("skills of the app/pelmor-cut/SKILL.md", "one")
  await write("work/pelmor-cut/SKILL.md", "one")
  await mkdir(join(home, ".codex/skills"), { recursive: true })
  await symlink(join(home, "work/pelmor-cut"), join(home, ".codex/skills/pelmor-cut"))
  await install("codex", launch)
  await write("skills of the app/pelmor-cut/SKILL.md", "two")
  await install("codex", launch)
  await uninstall("codex")
  expect(await read("work/pelmor-cut/SKILL.md")).toBe("one")
  expect(await read(".codex/skills/pelmor-cut/SKILL.md")).toBe("one")
})

test("an agent gets the app's skills, and the person's changes to them stay", async () => {
  await write("skills of the app/pelmor-cut/SKILL.md", "one")
  await write("skills of the app/pelmor-cut/notes/a.md", "one")
  await write("skills of the app/README.md", "no skill")
  const skills = join(home, ".codex/skills")
  expect(await install("codex", launch)).toMatch(`; 1 skills in ${skills}`)
  await write(".codex/skills/pelmor-cut/SKILL.md", "mine")
  for (const name of ["SKILL.md", "notes/a.md"]) await write(`skills of the app/pelmor-cut/${name}`, "two")
  expect(await install("codex", launch)).toMatch(/ \(kept your edits to 1 file\(s\)\)$/)
  expect(await read(".codex/skills/pelmor-cut/SKILL.md")).toBe("mine")
  expect(await read(".codex/skills/pelmor-cut/notes/a.md")).toBe("two")

  await install("cursor", launch)
  await write(".codex/skills/own/SKILL.md", "own")
  expect(await uninstall("codex")).toBe("Codex: removed (kept 1 file(s) of skills that you edited)")
  expect((await readdir(skills, { recursive: true })).sort()).toEqual([
    ...["own", "own/SKILL.md", "pelmor-cut", "pelmor-cut/SKILL.md"],
  ])
  expect(await exists(shimPath())).toBe(true)
  await uninstall("cursor")
  expect(await exists(shimPath())).toBe(false)
})
