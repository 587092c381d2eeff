import { dirname } from "node:path"
import { codexMcpAuth } from "../../../endpoint/token"
import { realPath } from "../../folder-rule/paths"
import type { JsonRpcPeer } from "../../json-rpc"

// How Codex is started and greeted. What it has to know of the app stands on its command line, never in the person's own
// configuration.

export const CLIENT_INFO = { name: "pelmor", title: "Pelmor", version: "0.1.0" }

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

export function codexArgs(mcpUrl: string, profile: readonly string[], distrust: string): string[] {
  const settings = [
    ...codexMcpOverrides(mcpUrl),
    'mcp_servers.pelmor.default_tools_approval_mode="approve"',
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
