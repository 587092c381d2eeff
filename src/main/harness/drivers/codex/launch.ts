import { homedir } from "node:os"
import { dirname, join } from "node:path"
import { isRecord } from "../../../../shared/is-record"
import { codexBridgeAuth, codexMcpAuth } from "../../../endpoint/token"
import { ifUnreadable } from "../../../files/if-missing"
import { readEntry } from "../../../integrations/config/config-file"
import { realPath } from "../../folder-rule/paths"
import type { JsonRpcPeer } from "../../json-rpc"
import type { SessionOptions } from "../../session"

// How Codex is started and greeted. What it has to know of the app stands on its command line, never in the person's own
// configuration.

const CLIENT_INFO = { name: "pelmor", title: "Pelmor", version: "0.1.0" }

/** A tool may wait for the person's answer. */
const TOOL_LIMIT_S = 86_400

/**
 * The same for a Codex that reads the person's configuration. Whoever has connected it there has a server of this name,
 * which Codex starts by a command and takes no address for: so that one gets the chat's key.
 */
export async function codexMcpServer({ mcpUrl, env: { env } }: Pick<SessionOptions, "mcpUrl" | "env">) {
  const file = join(env.CODEX_HOME || join(env.HOME ?? homedir(), ".codex"), "config.toml")
  const entry = await readEntry(file, ["mcp_servers", "pelmor"]).catch(ifUnreadable(undefined))
  const [address, auth, ...others] = codexMcpOverrides(mcpUrl)
  const way = isRecord(entry) && "command" in entry ? [codexBridgeAuth()] : [address!, auth!]
  return [
    ...way,
    ...others,
    "mcp_servers.pelmor.enabled=true",
    `mcp_servers.pelmor.tool_timeout_sec=${TOOL_LIMIT_S}`,
    'mcp_servers.pelmor.default_tools_approval_mode="approve"',
  ]
}

/** Codex's settings that bring it the app's tools. */
export const codexMcpOverrides = (mcpUrl: string) => [
  `mcp_servers.pelmor.url="${mcpUrl}"`,
  codexMcpAuth(),
  // The key to them, and those of the person, are not for the commands that Codex runs.
  "shell_environment_policy.ignore_default_excludes=false",
]

/**
 * Codex runs the servers and hooks that a trusted folder's settings name, and notes new folders as trusted. So the folder
 * and all above it count as untrusted here, by each of their names, whatever the person's configuration says.
 */
export async function codexDistrust(cwd: string): Promise<string> {
  const folders = new Set([...withParents(cwd), ...withParents(await realPath(cwd))])
  return `projects={${[...folders].map((folder) => `${JSON.stringify(folder)}={trust_level="untrusted"}`).join(", ")}}`
}

function withParents(folder: string): string[] {
  const parent = dirname(folder)
  return parent === folder ? [folder] : [folder, ...withParents(parent)]
}

export const asOverrides = (settings: readonly string[]) => settings.flatMap((setting) => ["-c", setting])

export function codexArgs(server: readonly string[], profile: readonly string[], distrust: string): string[] {
  const settings = [
    ...server,
    // Without these it neither asks for folders nor shows its questions.
    "features.request_permissions_tool=true",
    "features.default_mode_request_user_input=true",
    distrust,
    ...profile,
  ]
  return ["app-server", ...asOverrides(settings)]
}

export async function greet(peer: JsonRpcPeer, timeoutMs: number): Promise<void> {
  await peer.request("initialize", { clientInfo: CLIENT_INFO, capabilities: { experimentalApi: true } }, timeoutMs)
  peer.notify("initialized")
}
