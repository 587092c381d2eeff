// Connects the real agent programs as `pelmor install` does, and asks each whether it sees Pelmor, as only the program
// knows where it looks: node build.mjs && node bench/run.mjs connect
import { spawnSync } from "node:child_process"
import { mkdtempSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { dirname, join, resolve } from "node:path"
import type { HarnessId } from "../src/shared/chat/transcript"
import { expect, finish } from "./agents/chat-app"
import { installed } from "./agents/installed"

const ASK: Record<string, string[]> = {
  claude: ["mcp", "get", "pelmor"],
  codex: ["mcp", "get", "pelmor"],
  opencode: ["mcp", "list"],
  gemini: ["mcp", "list"],
}

const home = mkdtempSync(join(tmpdir(), "pelmor-connect-"))
// Some try the connection, which would start the app.
const env: NodeJS.ProcessEnv = {
  ...process.env,
  HOME: home,
  XDG_CONFIG_HOME: "",
  PELMOR_APP_BIN: "/bin/false",
  PELMOR_MCP_PORT: "9",
}

/** All that a program says. */
function say(program: string, args: string[]): string {
  const { stdout, stderr, error } = spawnSync(program, args, { cwd: home, env, encoding: "utf8" })
  if (error) throw error
  return stdout + stderr
}

const command = (...args: string[]) => say(process.execPath, [resolve("dist/pelmor.js"), ...args])

for (const [name, ask] of Object.entries(ASK)) {
  const program = installed(name as HarnessId)
  env.PATH = `${dirname(program)}:${process.env.PATH}`
  command("install", name)
  expect(`${name} sees Pelmor`, say(program, ask).includes("bin/pelmor"))
  command("uninstall", name)
  expect(`${name} sees it no more`, !say(program, ask).includes("bin/pelmor"))
}
rmSync(home, { recursive: true, force: true })
finish()
