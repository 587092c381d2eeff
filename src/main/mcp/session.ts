// What one session is offered: the instructions and the tools that fit who is connected.

import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { McpServer } from "@modelcontextprotocol/sdk/server/mcp.js"
import type { z } from "zod"
import { mcpUrl } from "./address"
import { callTool } from "./call"
import { PASS_TOOLS, TOOLS } from "./catalog"
import type { SessionProfile } from "./profile"
import type { McpApp, Tool } from "./tool"

const FALLBACK_INSTRUCTIONS =
  "This connection drives Pelmor, a video editor on this machine. Everything it can do is exposed as tools, so go by their descriptions."

const REVIEW_PASS_INSTRUCTIONS =
  "This connection lets you review a Pelmor video project. Its tools only look at the work, so go by their descriptions."

export async function buildServer(
  app: McpApp,
  profile: SessionProfile,
  tools: readonly Tool[] = TOOLS,
): Promise<McpServer> {
  const { client, chatId, review, reviewPass } = profile
  const server = new McpServer(
    { name: "pelmor", title: "Pelmor", version: app.version },
    {
      instructions: reviewPass ? REVIEW_PASS_INSTRUCTIONS : await buildInstructions(app.docsDir),
      capabilities: { tools: {} },
    },
  )
  const session = { app, mcpUrl: mcpUrl(), chatId, review, reviewPass, createdInReview: new Set<string>() }
  for (const tool of reviewPass ? tools.filter(({ name }) => PASS_TOOLS.has(name)) : tools) {
    server.registerTool(
      tool.name,
      {
        title: tool.title,
        description: tool.description,
        inputSchema: reviewPass ? withoutOutput(tool.input) : tool.input,
        annotations: { readOnlyHint: reviewPass || tool.readOnly === true },
      },
      (args, { signal }) => callTool(tool, args, client, { ...session, signal }),
    )
  }
  return server
}

function buildInstructions(docsDir: string): Promise<string> {
  return readFile(join(docsDir, "INSTRUCTIONS.md"), "utf8").catch(() => FALLBACK_INSTRUCTIONS)
}

/** `output` says where a tool writes its file, which is not for a reviewer to choose. */
function withoutOutput({ output, ...input }: z.ZodRawShape): z.ZodRawShape {
  return input
}
