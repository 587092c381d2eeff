// One tool call: what is counted and logged around it, and how its result or failure reaches the agent.

import type { CallToolResult } from "@modelcontextprotocol/sdk/types.js"
import { Failure, type FailureData, failureData } from "../../shared/failure"
import { isRecord } from "../../shared/is-record"
import { readFilmsAs } from "../calls/film-reader"
import { holdingFiles } from "../calls/held-files"
import { renamedFiles } from "../calls/named-files"
import { INLINE_MAX_BYTES, INLINE_MAX_IMAGES, withTemporary } from "../calls/output"
import type { Tool, ToolContext, ToolImage, ToolResult } from "../calls/tool"
import { mcpUrl } from "../endpoint/address"
import { toldPlainly } from "../files/writing/disk-errors"
import { log } from "../log/log"
import { runKey } from "../versions/external-runs"
import { REVIEW_TOOLS } from "./catalog"
import type { McpHost } from "./host"
import { type Offer, readArguments } from "./offer"
import { isOutsideAgent, type SessionProfile } from "./profile"
import { workOnProject } from "./project-work"
import { folderRuleOf, reachesOf, readsOf, requireNewOutput } from "./reach"

/** Where agents keep what is only for now. */
const SCRATCH = "/tmp"

/** How a call into a window wraps the error that it brings back. */
const IPC_ERROR_PREFIX = /^Error invoking remote method '[^']*': (Error: )?/

const ANSWER_WITHIN_MS = 12 * 60_000

export interface Session {
  host: McpHost
  profile: SessionProfile
  offer: Offer
  /** The skills that a background review has made. */
  createdInReview: Set<string>
}

/** Runs a tool. A failure is a result too: its sentence is what the agent goes on. */
export async function callTool(
  session: Session,
  name: string,
  given: unknown,
  call: Pick<ToolContext, "signal" | "progress">,
): Promise<CallToolResult> {
  const { host, profile, createdInReview } = session
  const { client, chatId, review, reviewPass, run } = profile
  const startedMs = performance.now()
  // In-app chats and reviews show their own activity.
  const isShown = isOutsideAgent(profile)
  if (isShown) host.agentActivity(1)
  const writer = chatId ?? runKey(profile, client, profile.agent)
  const answer = (result: CallToolResult): CallToolResult => {
    const told = review || reviewPass ? [] : host.overwrites.take(writer)
    return { ...result, content: [...result.content, ...told.map((text) => ({ type: "text" as const, text }))] }
  }
  try {
    const tool = toolNamed(session, name)
    const read = readArguments(tool, given)
    const named = chatId ? renamedFiles(tool.input, read, (path) => host.chatPath(chatId, path)) : read
    const args = profile.output ? { ...named, output: profile.output } : named
    if (reviewPass && run) host.reviewLook(run, { tool: name, phase: "start" })
    const workspace = chatId ? host.chatWorkspace(chatId) : undefined
    const rule = folderRuleOf(host, profile, call.signal)
    await rule?.require(await reachesOf(host, tool, args))
    await requireNewOutput(host, tool, args)
    const context = {
      ...{ ...call, mcpUrl: mcpUrl(), chatId, workspace, review, reviewPass, createdInReview },
      answerWithinMs: client === "cli" ? undefined : ANSWER_WITHIN_MS,
      mayRead: rule && (async (paths: readonly string[]) => rule.require(await readsOf(paths))),
      mayChange:
        rule && ((paths: readonly string[]) => rule.require(paths.map((path) => ({ path, access: "write" }) as const))),
    }
    const holder = await rule?.holder?.()
    const result = await workOnProject(host, profile, tool.name, args, (runKey) => {
      const scratch = chatId && host.chatPath(chatId, SCRATCH)
      const run = () =>
        withTemporary(scratch === SCRATCH ? undefined : scratch, () => tool.run(args, { ...context, runKey }))
      return holdingFiles(holder, async () => (rule?.films ? readFilmsAs(rule.films, run) : run()))
    })
    log("info", `[mcp] ${client} ${name} ok (${Math.round(performance.now() - startedMs)} ms)`)
    if (reviewPass && run) host.reviewLook(run, { tool: name, phase: "done", images: withImages(result).images })
    return answer(present(result))
  } catch (thrown) {
    const error = toldPlainly(thrown)
    const message = (error instanceof Error && error.message) || String(error)
    log("warn", `[mcp] ${client} ${name} failed: ${message}`)
    const text = sentenceFor(message.replace(IPC_ERROR_PREFIX, ""), failureData(error))
    return answer({ content: [{ type: "text", text }], isError: true })
  } finally {
    if (isShown) host.agentActivity(-1)
  }
}

function toolNamed({ profile, offer }: Session, name: string): Tool {
  const tool = offer.tools.get(name)
  if (tool && (!profile.review || REVIEW_TOOLS.has(name))) return tool
  if (profile.review) {
    throw new Failure(
      "unsupported",
      `${name} is not available here. Use memory, skill or chat_search, the only tools this session has.`,
    )
  }
  throw new Failure("unsupported", `There is no tool "${name}". Use one of ${[...offer.tools.keys()].join(", ")}.`)
}

function sentenceFor(sentence: string, { advice, forAgents }: FailureData): string {
  if (forAgents) return forAgents
  return advice ? `${sentence.replace(/\.$/, "")}. ${advice}` : sentence
}

/** The output as text and as data, with its pictures when they are few and small; else the agent reads their files. */
export function present(result: ToolResult): CallToolResult {
  const { output, images = [] } = withImages(result)
  const inline = images.length <= INLINE_MAX_IMAGES && images.every(({ png }) => png.length <= INLINE_MAX_BYTES)
  return {
    content: [{ type: "text", text: JSON.stringify(output) }, ...(inline ? images.map(imagePart) : [])],
    structuredContent: isRecord(output) ? output : { result: output },
  }
}

const imagePart = ({ png }: ToolImage) => ({
  type: "image" as const,
  data: Buffer.from(png).toString("base64"),
  mimeType: "image/png",
})

const withImages = (result: ToolResult): { output: unknown; images?: ToolImage[] } =>
  isWithImages(result) ? result : { output: result }

const isWithImages = (result: ToolResult): result is { output: NonNullable<unknown>; images?: ToolImage[] } =>
  isRecord(result) && "output" in result && Object.keys(result).every((key) => key === "output" || key === "images")
