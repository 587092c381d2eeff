import { randomInt } from "node:crypto"
import { once } from "node:events"
import { createServer } from "node:net"
import type { Tool } from "../main/calls/tool"
import { SessionKeys } from "../main/endpoint/session-keys"
import type { McpHost } from "../main/mcp/host"
import type { McpHttp } from "../main/mcp/http"

/** A port that nothing listens on; the app and the command of this test's file use it. */
export async function reservePort(): Promise<string> {
  // Below those that systems hand out by themselves, where another test could get it before its use.
  const port = randomInt(10_000, 32_000)
  const taken = createServer().listen(port, "127.0.0.1")
  try {
    await once(taken, "listening")
  } catch {
    return reservePort()
  }
  taken.close()
  process.env.PELMOR_MCP_PORT = String(port)
  return String(port)
}

/** The endpoint as the app serves it, with these tools alone and no app behind them. */
export async function startEndpoint(
  mcpToken: string,
  tools: Tool[],
  sessionKeys = new SessionKeys(),
): Promise<McpHttp> {
  const { McpHttp } = await import("../main/mcp/http")
  const host = {
    tools: async () => tools,
    version: "1",
    userData: "/profile",
    docsDir: "",
    mcpToken,
    sessionKeys,
    skillInstructions: async () => "",
    agentActivity() {},
    onExternalAgent() {},
    externalRuns: { async endSession() {} },
    overwrites: { take: () => [] },
  }
  const mcp = new McpHttp(host as unknown as McpHost)
  await mcp.start()
  return mcp
}
