import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js"
import { mcpUrl } from "../main/mcp/address"
import { patientFetch } from "./exchange"
import { ensureApp, keyHeaders } from "./running-app"

const CALL_WITHIN_MS = 3_600_000

/** Calls one tool of the app, which is started when needed; gives the texts of its answer. */
export async function callTool(
  name: string,
  args: Record<string, unknown>,
): Promise<{ texts: string[]; failed: boolean }> {
  await ensureApp()
  const client = new Client({ name: "pelmor-cli", version: "0.1.0" })
  const transport = new StreamableHTTPClientTransport(new URL(`${mcpUrl()}?client=cli`), {
    requestInit: { headers: keyHeaders() },
    fetch: patientFetch,
  })
  await client.connect(transport)
  try {
    const result = await client.callTool({ name, arguments: args }, undefined, { timeout: CALL_WITHIN_MS })
    const parts = result.content as { type: string; text: string }[]
    return {
      texts: parts.filter(({ type }) => type === "text").map(({ text }) => text),
      failed: result.isError === true,
    }
  } finally {
    await transport.terminateSession().catch(() => {})
    await client.close()
  }
}
