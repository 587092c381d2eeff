import { join } from "node:path"
import type { ReviewHarness } from "../../../../shared/chat/chat"
import { opencodeMcpHeaders } from "../../../endpoint/token"
import { jsonText } from "../../../files/content/json"
import { writeFileAtomic } from "../../../files/writing/write-file"
import { isCageable } from "../../../harness/cage/enter"
import { claudeMcpConfig, PROJECT_CONFIG_GUARD } from "../../../harness/drivers/claude/launch"
import { asOverrides, codexDistrust, codexMcpOverrides } from "../../../harness/drivers/codex/launch"
import { codexReadingProfile } from "../../../harness/drivers/codex/profile"
import { readProvider } from "../../../harness/drivers/codex/provider"
import { claudeFolderRule } from "../../../harness/drivers/oneshot/command-lines"
import { guardedOpencode } from "../../../harness/drivers/opencode/guard"
import { realPath } from "../../../harness/folder-rule/paths"
import type { HostEnv } from "../../../programs/host-env"

// How each agent program runs once, with eyes for one film and without hands: its own rules fence it in here, and the
// session that it has with the app lists no other tools either.

export interface ReviewRun {
  harness: ReviewHarness
  bin: string
  env: HostEnv
  cageDir?: string
  /** The film: with `cwd` all that the reviewer reads. */
  projectDir: string
  /** A folder of its own outside the project, where its tools leave their pictures. */
  cwd: string
  prompt: string
  mcpUrl: string
  mcpToken: string
  model?: string
  signal: AbortSignal
  timeoutMs: number
}

export const REVIEW_PASS_TOOLS = ["check", "capture", "media_filmstrip", "media_transcribe"] as const
/** Render and all: it answers before an agent that asked for it gives up on the call. */
export const REVIEW_BUDGET_MS = 14 * 60_000

interface Launch {
  args: string[]
  /** What its environment has besides. */
  own?: Record<string, string>
}

export const reviewPassLaunch: Record<ReviewHarness, (run: ReviewRun) => Promise<Launch>> = {
  async claude(run) {
    const reads = (await foldersOf(run)).map((folder) => claudeFolderRule("Read", folder))
    const allowed = [...reads, ...REVIEW_PASS_TOOLS.map((tool) => `mcp__pelmor__${tool}`)]
    const args = [
      ...["-p", "--input-format", "stream-json", "--output-format", "stream-json", "--verbose"],
      ...["--no-session-persistence", "--mcp-config", claudeMcpConfig(run.mcpUrl), ...PROJECT_CONFIG_GUARD],
      ...["--tools", "Read", "--allowedTools", allowed.join(), "--permission-mode", "dontAsk"],
      ...["--disable-slash-commands", "--settings", '{"disableAllHooks":true}', ...modelFlag("--model", run)],
    ]
    // Keeps out the person's instructions and memory, which hold their other work, and their editor.
    const own = {
      CLAUDE_CODE_AUTO_CONNECT_IDE: "0",
      CLAUDE_CODE_DISABLE_CLAUDE_MDS: "1",
      CLAUDE_CODE_DISABLE_AUTO_MEMORY: "1",
    }
    return { args, own }
  },

  async codex(run) {
    // Without the person's configuration, but by the service that they have Codex use.
    const provider = await readProvider(run)
    const server = [
      ...codexMcpOverrides(run.mcpUrl),
      `mcp_servers.pelmor.enabled_tools=${JSON.stringify(REVIEW_PASS_TOOLS)}`,
      // Nobody is there to approve a call.
      'mcp_servers.pelmor.default_tools_approval_mode="approve"',
      `mcp_servers.pelmor.tool_timeout_sec=${REVIEW_BUDGET_MS / 1000}`,
    ]
    const profile = await codexReadingProfile(run.bin, await foldersOf(run), await isCageable(run))
    const rules = [...profile, 'approval_policy="never"']
    // The person's own configuration may have a server of the same name.
    const alone = ["--skip-git-repo-check", "--ephemeral", "--ignore-user-config"]
    const settings = asOverrides([...server, ...provider.settings, ...rules, await codexDistrust(run.cwd)])
    return { args: ["exec", "--json", ...alone, ...settings, ...modelFlag("-m", run)], own: provider.env }
  },

  async opencode(run) {
    const folder = join(run.cwd, ".opencode")
    await writeFileAtomic(join(folder, "opencode.json"), jsonText(opencodeSettings(run.mcpUrl, await foldersOf(run))))
    // Named, it counts as the person's own.
    const own = { ...(await guardedOpencode(run.bin, run.env)), OPENCODE_CONFIG_DIR: folder }
    return { args: ["run", "--format", "json", "--standalone", ...modelFlag("--model", run)], own }
  },
}

const foldersOf = ({ projectDir, cwd }: ReviewRun) => Promise.all([projectDir, cwd].map((folder) => realPath(folder)))

const modelFlag = (flag: string, { model }: ReviewRun) => (model ? [flag, model] : [])

/** Later rules win, so all is denied first. */
function opencodeSettings(mcpUrl: string, folders: readonly string[]) {
  const rule = (action: string, effect: string, resource = "*") => ({ action, resource, effect })
  const allowed = ["read", ...REVIEW_PASS_TOOLS.map((tool) => `pelmor_${tool}`)]
  const timeout = { catalog: REVIEW_BUDGET_MS, execution: REVIEW_BUDGET_MS }
  const server = { type: "remote", url: mcpUrl, headers: opencodeMcpHeaders(), timeout }
  return {
    $schema: "https://opencode.ai/config.json",
    // In code mode its tools would be reached through another one, which can fetch from the network.
    mcp: { servers: { pelmor: { ...server, codemode: false } } },
    permissions: [
      rule("*", "deny"),
      ...allowed.map((action) => rule(action, "allow")),
      ...folders.map((folder) => rule("external_directory", "allow", join(folder, "*"))),
    ],
  }
}
