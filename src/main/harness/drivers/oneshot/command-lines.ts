import { remember } from "../../../../shared/remember"
import { opencodeMcpHeaders } from "../../../endpoint/token"
import { type FileVersion, fileVersion } from "../../../files/content/file-version"
import { parseVersion, runOnce } from "../../../programs/run-program"
import { secretNames } from "../../agent-env"
import type { Roots } from "../../folder-rule/host-folders"
import { realHome } from "../../folder-rule/paths"
import type { SessionOptions } from "../../session"
import { claudeEnv, claudeMcpConfig, NO_OTHER_SESSIONS, PROJECT_CONFIG_GUARD, SAFE_TOOLS } from "../claude/launch"
import { claudeSandboxSettings, hasClaudeSandbox, NO_SANDBOX } from "../claude/sandbox"
import { asOverrides, codexDistrust, codexMcpServer } from "../codex/launch"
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
  /** The file that holds the instructions, for Claude Code. */
  instructions?: string
  sessionId?: string
  model?: string
}

export const oneshotArgs: Record<OneshotHarness, (turn: OneshotTurn, isCaged: boolean) => Promise<string[]>> = {
  async claude({ options, instructions = "", sessionId, model }, isCaged) {
    const { mcpUrl, pluginDir, gate, autoApprove } = options
    const own = claudeSandboxSettings(await gate.roots(), await realHome(), secretNames(claudeEnv(options)))
    const settings = isCaged ? NO_SANDBOX : hasClaudeSandbox() && own
    return [
      ...["-p", "--input-format", "stream-json", "--output-format", "stream-json", "--verbose"],
      ...["--mcp-config", claudeMcpConfig(mcpUrl), "--append-system-prompt-file", instructions],
      ...[...PROJECT_CONFIG_GUARD, ...NO_OTHER_SESSIONS],
      ...(pluginDir ? ["--plugin-dir", pluginDir] : []),
      ...(sessionId ? ["--resume", sessionId] : []),
      ...(model ? ["--model", model] : []),
      ...(settings ? ["--settings", JSON.stringify(settings)] : []),
      ...oneshotClaudeAccess(await gate.roots(), autoApprove),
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
  async codex({ options, sessionId, model }, isCaged) {
    const [profile, distrust] = [await codexFolderProfile(options, isCaged), await codexDistrust(options.cwd)]
    return [
      ...["exec", "--json", "--skip-git-repo-check"],
      ...asOverrides([...(await codexMcpServer(options)), distrust, ...profile, 'approval_policy="never"']),
      ...(model ? ["-m", model] : []),
      ...(sessionId ? ["resume", sessionId] : []),
      "-",
    ]
  },
}

/** Claude Code's permissions for one turn: its file tools by folder. Its commands are held by its sandbox. */
export function oneshotClaudeAccess({ write, read }: Roots, auto: boolean): string[] {
  const rules = [
    ...SAFE_TOOLS.filter((tool) => !PATH_TOOLS.includes(tool)),
    ...write.flatMap((folder) => [claudeFolderRule("Read", folder), claudeFolderRule("Edit", folder)]),
    ...read.map((folder) => claudeFolderRule("Read", folder)),
    ...(auto ? AUTO_TOOLS : []),
  ]
  return ["--permission-mode", "acceptEdits", "--allowedTools", ...rules]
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
export const opencodeSettings = (url: string) => ({
  mcp: { pelmor: { type: "remote", url, headers: opencodeMcpHeaders(), timeout: MCP_TIMEOUT_MS } },
  permission: { external_directory: "deny" },
})

const majorOf = remember(async ({ path, env }: FileVersion & Pick<SessionOptions, "env">) => {
  const version = parseVersion(await runOnce(path, ["--version"], env, VERSION_TIMEOUT_MS))
  if (version === undefined) throw new Error(`${path} doesn't tell its version`)
  return Number.parseInt(version, 10)
})

/** A program's major version. One that was updated, or didn't tell it in time, is asked again. */
async function cliMajor(bin: string, env: SessionOptions["env"]): Promise<number> {
  return majorOf({ ...(await fileVersion(bin)), env }).catch(() => 1)
}
