import { codexMcpAuth, mcpTokenEnv } from "../../../endpoint/token"
import type { JsonRpcPeer } from "../../json-rpc"
import type { SessionOptions } from "../../session"

// How Codex is started and greeted. What it has to know of the app stands on its command line, never in the person's own
// configuration.

export const CLIENT_INFO = { name: "pelmor", title: "Pelmor", version: "0.1.0" }

/** Codex's settings that bring it the app's tools. */
export const codexMcpOverrides = (mcpUrl: string) => [`mcp_servers.pelmor.url="${mcpUrl}"`, codexMcpAuth()]

export const asOverrides = (settings: readonly string[]) => settings.flatMap((setting) => ["-c", setting])

export function codexArgs(mcpUrl: string, profile: readonly string[]): string[] {
  const settings = [
    ...codexMcpOverrides(mcpUrl),
    'mcp_servers.pelmor.default_tools_approval_mode="approve"',
    // Without these it neither asks for folders nor shows its questions.
    "features.request_permissions_tool=true",
    "features.default_mode_request_user_input=true",
    ...profile,
  ]
  return ["app-server", ...asOverrides(settings)]
}

export function agentEnv({ env, mcpUrl, mcpToken }: SessionOptions): Record<string, string> {
  return { ...env.env, PELMOR_MCP_URL: mcpUrl, ...mcpTokenEnv(mcpToken) }
}

export async function greet(peer: JsonRpcPeer, timeoutMs: number): Promise<void> {
  await peer.request("initialize", { clientInfo: CLIENT_INFO, capabilities: { experimentalApi: true } }, timeoutMs)
  peer.notify("initialized")
}
