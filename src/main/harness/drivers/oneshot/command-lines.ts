import { opencodeMcpHeaders } from "../../../endpoint/token"
import { parseVersion, runOnce } from "../../../programs/run-program"
import { claudeSandboxSupported } from "../../folder-rule/confinement"
import type { Roots } from "../../folder-rule/host-folders"
import { realHome } from "../../folder-rule/paths"
import type { SessionOptions } from "../../session"
import { claudeMcpConfig, PROJECT_CONFIG_GUARD, SAFE_TOOLS } from "../claude/launch"
import { claudeSandboxSettings } from "../claude/sandbox"
import { asOverrides, codexMcpOverrides } from "../codex/launch"
import { codexFolderProfile } from "../codex/profile"

// How each program runs a single turn. Nobody can answer a card then, so what lies outside the allowed folders is refused
// by the program's own permissions.

export type OneshotHarness = "claude" | "opencode" | "codex"

/** By their bare names these would open every path. */
const PATH_TOOLS = ["Read", "Edit", "Write", "MultiEdit", "Glob", "Grep", "LS", "NotebookRead"]
const AUTO_TOOLS = ["Bash", "WebFetch", "WebSearch", "Task", "Agent"]
const VERSION_TIMEOUT_MS = 15_000
const MCP_TIMEOUT_MS = 900_000

export interface OneshotTurn {
  options: SessionOptions
  sessionId?: string
  model?: string
}

export const oneshotArgs: Record<OneshotHarness, (turn: OneshotTurn) => Promise<string[]>> = {
  async claude({ options, sessionId, model }) {
    const { mcpUrl, instructions, pluginDir, gate, autoApprove, env } = options
    const sandboxed = await claudeSandboxSupported(env)
    return [
      ...["-p", "--output-format", "stream-json", "--verbose", "--mcp-config", claudeMcpConfig(mcpUrl)],
      ...["--append-system-prompt", instructions, ...PROJECT_CONFIG_GUARD],
      ...(pluginDir ? ["--plugin-dir", pluginDir] : []),
      ...(sessionId ? ["--resume", sessionId] : []),
      ...(model ? ["--model", model] : []),
      ...oneshotClaudeAccess(await gate.roots(), autoApprove, sandboxed, await realHome()),
    ]
  },
  async opencode({ options: { bin, env, autoApprove }, sessionId, model }) {
    return [
      ...["run", "--format", "json"],
      ...((await cliMajor(bin, env)) >= 2 ? ["--standalone"] : []),
      ...(sessionId ? ["--session", sessionId] : []),
      ...(model ? ["--model", model] : []),
      ...(autoApprove ? ["--auto"] : []),
    ]
  },
  async codex({ options, sessionId, model }) {
    const profile = await codexFolderProfile(options)
    return [
      ...["exec", "--json", "--skip-git-repo-check"],
      ...asOverrides([...codexMcpOverrides(options.mcpUrl), ...profile, 'approval_policy="never"']),
      ...(model ? ["-m", model] : []),
      ...(sessionId ? ["resume", sessionId] : []),
      "-",
    ]
  },
}

/** Claude Code's permissions for one turn: its file tools by folder, its commands by its sandbox where that works. */
export function oneshotClaudeAccess({ write, read }: Roots, auto: boolean, sandboxed: boolean, home: string): string[] {
  const settings = JSON.stringify(claudeSandboxSettings({ write, read }, home))
  const rules = [
    ...SAFE_TOOLS.filter((tool) => !PATH_TOOLS.includes(tool)),
    ...write.flatMap((folder) => [claudeFolderRule("Read", folder), claudeFolderRule("Edit", folder)]),
    ...read.map((folder) => claudeFolderRule("Read", folder)),
    ...(auto ? AUTO_TOOLS : []),
  ]
  return [
    ...(sandboxed ? ["--settings", settings] : []),
    "--permission-mode",
    "acceptEdits",
    "--allowedTools",
    ...rules,
  ]
}

/** Claude Code's rule for a folder and all below it. */
export function claudeFolderRule(tool: string, folder: string): string {
  const path = folder
    .replaceAll("\\", "/")
    .replace(/^([A-Za-z]):/, (_all, drive: string) => `/${drive.toLowerCase()}`)
    .replace(/\/+$/, "")
  return `${tool}(/${path}/**)`
}

/** The app's server and the folder rule, laid over the person's own configuration. */
export const opencodeInlineConfig = (url: string) =>
  JSON.stringify({
    mcp: { pelmor: { type: "remote", url, headers: opencodeMcpHeaders(), timeout: MCP_TIMEOUT_MS } },
    permission: { external_directory: "deny" },
  })

const majors = new Map<string, Promise<number>>()

/** A program's major version, asked once. */
export function cliMajor(bin: string, env: SessionOptions["env"]): Promise<number> {
  let major = majors.get(bin)
  if (!major) {
    major = runOnce(bin, ["--version"], env, VERSION_TIMEOUT_MS).then((text) =>
      Number.parseInt(parseVersion(text) ?? "1", 10),
    )
    majors.set(bin, major)
  }
  return major
}
