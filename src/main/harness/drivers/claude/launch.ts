import { claudeMcpServer, mcpTokenEnv } from "../../../endpoint/token"
import { agentEnv } from "../../agent-env"
import type { SessionOptions, TurnInput } from "../../session"

// How Claude Code is started.

export const ASK_USER_QUESTION = "AskUserQuestion"

/** What runs without a card, as Claude Code's own rules. */
export const SAFE_TOOLS = [
  ...["mcp__pelmor", "Read", "Edit", "Write", "MultiEdit", "Glob", "Grep", "LS", "NotebookRead", "TodoWrite"],
  ...["ToolSearch", "Skill", ASK_USER_QUESTION, "Bash(ls:*)", "Bash(mkdir:*)", "Bash(jq:*)"],
  "Bash(grep:*)",
]

/**
 * Claude Code doesn't ask here whether to trust the folder that it runs in. So it reads only the person's own settings,
 * and none of the hooks, key commands and servers that a shared project brings.
 */
export const PROJECT_CONFIG_GUARD = ["--strict-mcp-config", "--setting-sources", "user"]

/** With these it would hand work to the person's other sessions on this machine, which no folder rule holds. */
export const NO_OTHER_SESSIONS = ["--disallowedTools", "SendMessage,ListAgents"]

export const claudeMcpConfig = (url: string) => JSON.stringify({ mcpServers: { pelmor: claudeMcpServer(url) } })

/**
 * A message as Claude Code takes it. It sends the model each file that the last text names with an "@", from wherever,
 * and much of a message is not the person's. So an empty text comes last, which it leaves out.
 */
export function claudeMessage({ text, images = [] }: TurnInput, fields: object = {}): string {
  const pictures = images.map(({ mediaType, data }) => ({
    type: "image",
    source: { type: "base64", media_type: mediaType, data },
  }))
  const end = text.includes("@") ? [{ type: "text", text: "" }] : []
  const more = [...pictures, ...end]
  const content = more.length > 0 ? [{ type: "text", text }, ...more] : text
  return JSON.stringify({ type: "user", message: { role: "user", content }, parent_tool_use_id: null, ...fields })
}

export interface ClaudeLaunch {
  /** The file that holds the instructions. */
  instructions: string
  sessionId: string
  resume: boolean
  /** Whether Claude Code leaves out its own permission prompts. */
  bypass: boolean
  sandbox?: object
}

export function claudeArgs(
  options: SessionOptions,
  { instructions, sessionId, resume, bypass, sandbox }: ClaudeLaunch,
): string[] {
  const { mcpUrl, pluginDir, model, allowTools = [] } = options
  const allowed = [...SAFE_TOOLS, ...allowTools].join(",")
  return [
    ...["-p", "--input-format", "stream-json", "--output-format", "stream-json", "--verbose"],
    ...["--include-partial-messages", "--permission-prompt-tool", "stdio"],
    ...["--mcp-config", claudeMcpConfig(mcpUrl), ...PROJECT_CONFIG_GUARD, ...NO_OTHER_SESSIONS],
    ...["--append-system-prompt-file", instructions],
    ...(pluginDir ? ["--plugin-dir", pluginDir] : []),
    ...(model ? ["--model", model] : []),
    ...[resume ? "--resume" : "--session-id", sessionId],
    ...(sandbox ? ["--settings", JSON.stringify(sandbox)] : []),
    ...(bypass
      ? ["--permission-mode", "bypassPermissions", "--allow-dangerously-skip-permissions"]
      : ["--permission-mode", "acceptEdits", "--allowedTools", allowed]),
  ]
}

export function claudeEnv({ env, mcpUrl, mcpToken }: SessionOptions): Record<string, string> {
  return agentEnv(env, {
    PELMOR_MCP_URL: mcpUrl,
    ...mcpTokenEnv(mcpToken),
    CLAUDE_CODE_ENABLE_ASK_USER_QUESTION_TOOL: "1",
    CLAUDE_CODE_AUTO_CONNECT_IDE: "0",
    CLAUDE_AGENT_SDK_CLIENT_APP: "pelmor",
  })
}

/** Whether Claude Code said that it won't leave out its permission prompts on this machine. */
export function isBypassRefused(text: string): boolean {
  return (
    /bypass|skip[-_ ]?permissions/i.test(text) &&
    /disabled|not allowed|cannot|forbidden|policy|root|sudo|managed/i.test(text)
  )
}
