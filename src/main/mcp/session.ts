// What one session is offered: the instructions and the tools that fit who is connected.

import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { Server } from "@modelcontextprotocol/sdk/server/index.js"
import { CallToolRequestSchema, ListToolsRequestSchema } from "@modelcontextprotocol/sdk/types.js"
import { AjvJsonSchemaValidator } from "@modelcontextprotocol/sdk/validation/ajv"
import { ifUnreadable } from "../files/if-missing"
import { callTool, type Session } from "./call"
import type { McpHost } from "./host"
import { offersOf, withMore } from "./offer"
import { isOutsideAgent, type SessionProfile } from "./profile"

const FALLBACK_INSTRUCTIONS =
  "This connection drives Pelmor, a video editor on this machine. Everything it can do is exposed as tools, so go by their descriptions."

const REVIEW_PASS_INSTRUCTIONS =
  "This connection lets you review a Pelmor video project. Its tools only look at the work, so go by their descriptions."

/** Some agents give up a call that is silent for five minutes, also where it waits for the person. */
const STILL_THERE_MS = 60_000

/** Each server would make one of its own, which takes longer than all the rest. */
const jsonSchemaValidator = new AjvJsonSchemaValidator()

export async function buildServer(host: McpHost, profile: SessionProfile): Promise<Server> {
  const { everyone, reviewer } = offersOf(await host.tools())
  const more = profile.chatId && !profile.review && !profile.reviewPass ? await host.chatTools(profile.chatId) : []
  const offer = profile.reviewPass ? reviewer : more.length > 0 ? withMore(everyone, more) : everyone
  const session: Session = { host, profile, offer, createdInReview: new Set() }
  const server = new Server(
    { name: "pelmor", title: "Pelmor", version: host.version },
    {
      instructions: profile.reviewPass ? REVIEW_PASS_INSTRUCTIONS : await buildInstructions(host, profile),
      capabilities: { tools: {} },
      jsonSchemaValidator,
    },
  )
  server.setRequestHandler(ListToolsRequestSchema, () => ({ tools: offer.listed }))
  server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal, sendNotification }) => {
    const progressToken = params._meta?.progressToken
    let last: [done: number, message: string] = [0, "At work, or waiting for the user's answer"]
    const progress = (done: number, message: string) => {
      last = [done, message]
      if (progressToken === undefined || signal.aborted) return
      const told = { method: "notifications/progress", params: { progressToken, progress: done, total: 1, message } }
      // An agent that is gone hears nothing more.
      sendNotification(told as Parameters<typeof sendNotification>[0]).catch(() => {})
    }
    const stillThere = setInterval(() => progress(...last), STILL_THERE_MS)
    try {
      return await callTool(session, params.name, params.arguments, { signal, progress })
    } finally {
      clearInterval(stillThere)
    }
  })
  return server
}

async function buildInstructions({ docsDir, skillInstructions }: McpHost, profile: SessionProfile): Promise<string> {
  const text = await readFile(join(docsDir, "INSTRUCTIONS.md"), "utf8").catch(ifUnreadable(FALLBACK_INSTRUCTIONS))
  const skills = isOutsideAgent(profile) ? ` ${await skillInstructions()}` : ""
  return `${text}\n\nThe app's reference (the JSX composition language, every tool, guides, runnable examples) is at ${docsDir} (start with reference/jsx/README.md); it is app-managed, so read it rather than editing it.${skills}`
}
