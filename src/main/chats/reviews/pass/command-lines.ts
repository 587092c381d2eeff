import { join } from "node:path"
import type { ReviewHarness } from "../../../../shared/chat/chat"
import { opencodeMcpHeaders } from "../../../endpoint/token"
import { jsonText } from "../../../files/json"
import { writeFileAtomic } from "../../../files/write-file"
import { claudeMcpConfig } from "../../../harness/drivers/claude/launch"
import { asOverrides, codexMcpOverrides } from "../../../harness/drivers/codex/launch"

// How each agent program runs once, with eyes and without hands: its own rules fence it in here, and the session that it
// has with the app lists no other tools either.

export const REVIEW_PASS_TOOLS = ["check", "capture", "media_filmstrip", "media_transcribe"] as const
/** Render and all: it answers before an agent that asked for it gives up on the call. */
export const REVIEW_BUDGET_MS = 14 * 60_000

/** `provider` holds the settings of the service that the person has Codex use. */
export function reviewPassArgs(
  harness: ReviewHarness,
  mcpUrl: string,
  model?: string,
  provider: readonly string[] = [],
): string[] {
  const named = (flag: string) => (model ? [flag, model] : [])
  if (harness === "opencode") return ["run", "--format", "json", "--standalone", ...named("--model")]
  if (harness === "codex") {
    const server = [
      ...codexMcpOverrides(mcpUrl),
      `mcp_servers.pelmor.enabled_tools=${JSON.stringify(REVIEW_PASS_TOOLS)}`,
      // Nobody is there to approve a call.
      'mcp_servers.pelmor.default_tools_approval_mode="approve"',
      `mcp_servers.pelmor.tool_timeout_sec=${REVIEW_BUDGET_MS / 1000}`,
    ]
    // The person's own configuration may have a server of the same name.
    const alone = ["--skip-git-repo-check", "--ephemeral", "--ignore-user-config", "--sandbox", "read-only"]
    return ["exec", "--json", ...alone, ...asOverrides([...server, ...provider]), ...named("-m")]
  }
  return [
    ...["-p", "--output-format", "stream-json", "--verbose", "--no-session-persistence"],
    ...["--strict-mcp-config", "--mcp-config", claudeMcpConfig(mcpUrl)],
    ...[
      "--tools",
      "Read",
      "--allowedTools",
      ["Read", ...REVIEW_PASS_TOOLS.map((tool) => `mcp__pelmor__${tool}`)].join(),
    ],
    ...["--permission-mode", "dontAsk", "--disable-slash-commands", "--settings", '{"disableAllHooks":true}'],
    ...named("--model"),
  ]
}

/** Keeps out the person's instructions and memory, which hold their other work, and their editor. */
export const REVIEWER_ENV = {
  CLAUDE_CODE_AUTO_CONNECT_IDE: "0",
  CLAUDE_CODE_DISABLE_CLAUDE_MDS: "1",
  CLAUDE_CODE_DISABLE_AUTO_MEMORY: "1",
}

/** Later rules win, so all is denied first. */
export function writeOpencodeConfig(folder: string, mcpUrl: string): Promise<void> {
  const rule = (action: string, effect: string) => ({ action, resource: "*", effect })
  const allowed = ["read", "external_directory", ...REVIEW_PASS_TOOLS.map((tool) => `pelmor_${tool}`)]
  const timeout = { catalog: REVIEW_BUDGET_MS, execution: REVIEW_BUDGET_MS }
  const server = { type: "remote", url: mcpUrl, headers: opencodeMcpHeaders(), timeout }
  const config = {
    $schema: "https://opencode.ai/config.json",
    // In code mode its tools would be reached through another one, which can fetch from the network.
    mcp: { servers: { pelmor: { ...server, codemode: false } } },
    permissions: [rule("*", "deny"), ...allowed.map((action) => rule(action, "allow"))],
  }
  return writeFileAtomic(join(folder, ".opencode", "opencode.json"), jsonText(config))
}
