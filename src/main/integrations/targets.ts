// The agent programs that can be connected: where each keeps its servers, and how it wants one written down.

import { existsSync } from "node:fs"
import { homedir } from "node:os"
import { join } from "node:path"
import { settingsDir } from "../user-data"
import type { ConfigEntry } from "./config/format"

export interface Target {
  label: string
  /** Its configuration. */
  file: string
  /** Where in the file its servers stand. */
  servers: string[]
  /** What it needs to know to start a server, given the command's path. */
  entry(shim: string): ConfigEntry
  /** One of these exists where the program is in use. */
  markers: string[]
  skillsDir?: string
  /** Where it was connected before: entries there are not read, or not any more. */
  former?: Place
}

/** Where an entry stands: the file, and the keys that lead to its servers. */
export type Place = Pick<Target, "file" | "servers">

/** A call may take a quarter of an hour. */
const CALL_LIMIT_S = 900
const CALL_LIMIT_MS = CALL_LIMIT_S * 1000

const stdio = (shim: string) => ({ command: shim, args: ["mcp"] })

/** By the names that `pelmor install` takes. */
export function targets(): Record<string, Target> {
  const home = (...names: string[]) => join(homedir(), ...names)
  const settings = (...names: string[]) => join(settingsDir(), ...names)
  const opencode = home(".config", "opencode")
  const opencodeFile = existingOr(join(opencode, "opencode.jsonc"), join(opencode, "opencode.json"))
  return {
    claude: {
      label: "Claude Code",
      file: home(".claude.json"),
      servers: ["mcpServers"],
      entry: (shim) => ({ type: "stdio", ...stdio(shim), env: {} }),
      markers: [home(".claude")],
      skillsDir: home(".claude", "skills"),
    },
    "claude-desktop": {
      label: "Claude Desktop",
      file: settings("Claude", "claude_desktop_config.json"),
      servers: ["mcpServers"],
      entry: stdio,
      markers: [settings("Claude")],
    },
    opencode: {
      label: "OpenCode",
      file: opencodeFile,
      servers: ["mcp"],
      entry: (shim) => ({ type: "local", command: [shim, "mcp"], timeout: CALL_LIMIT_MS }),
      markers: [opencode],
      skillsDir: join(opencode, "skills"),
      former: { file: opencodeFile, servers: ["mcp", "servers"] },
    },
    codex: {
      label: "Codex",
      file: home(".codex", "config.toml"),
      servers: ["mcp_servers"],
      entry: (shim) => ({ ...stdio(shim), tool_timeout_sec: CALL_LIMIT_S }),
      markers: [home(".codex")],
      skillsDir: home(".codex", "skills"),
    },
    cursor: {
      label: "Cursor",
      file: home(".cursor", "mcp.json"),
      servers: ["mcpServers"],
      entry: stdio,
      markers: [home(".cursor")],
    },
    vscode: {
      label: "VS Code",
      file: settings("Code", "User", "mcp.json"),
      servers: ["servers"],
      entry: (shim) => ({ type: "stdio", ...stdio(shim) }),
      markers: [settings("Code")],
    },
    gemini: {
      label: "Gemini CLI",
      file: home(".gemini", "settings.json"),
      servers: ["mcpServers"],
      entry: (shim) => ({ ...stdio(shim), timeout: CALL_LIMIT_MS }),
      markers: [home(".gemini")],
    },
    windsurf: {
      label: "Windsurf",
      file: home(".codeium", "windsurf", "mcp_config.json"),
      servers: ["mcpServers"],
      entry: stdio,
      markers: [home(".codeium", "windsurf")],
    },
    antigravity: {
      label: "Antigravity",
      file: home(".gemini", "config", "mcp_config.json"),
      servers: ["mcpServers"],
      entry: stdio,
      markers: [home(".gemini", "antigravity"), home(".gemini", "config")],
      former: { file: home(".gemini", "antigravity", "mcp_config.json"), servers: ["mcpServers"] },
    },
  }
}

const existingOr = (path: string, other: string) => (existsSync(path) ? path : other)
