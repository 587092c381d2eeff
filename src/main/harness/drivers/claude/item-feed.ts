import type { ChatEvent } from "../../../../shared/chat/event"
import { collectResult, summarizeInput, toolTitle, truncateDetail } from "../../../../shared/chat/tool-text"
import { newItemId, type TextItem, type ToolItem } from "../../../../shared/chat/transcript"
import { type Fields, fieldsOf, recordsOf } from "../../lenient"

// Claude Code streams each block of a message while it is written and then sends the whole message; the two become one
// item. Each turn has a feed of its own, so what a stopped turn left open never gets the next one's text.

/** What a block of text becomes. */
const TEXT_BLOCKS: Record<string, { kind: TextItem["kind"]; prefix: string }> = {
  text: { kind: "assistant", prefix: "a" },
  thinking: { kind: "reasoning", prefix: "r" },
}

export class ItemFeed {
  readonly #emit: (event: ChatEvent) => void
  /** The texts of the message that streams now, by the number of their block. */
  readonly #byBlock = new Map<unknown, TextItem>()
  /** Texts whose whole block is still to come, oldest first. */
  readonly #waiting: TextItem[] = []
  readonly #tools = new Map<unknown, ToolItem>()

  constructor(emit: (event: ChatEvent) => void) {
    this.#emit = emit
  }

  stream(event: unknown): void {
    const { type, index, content_block: block, delta } = fieldsOf(event)
    if (type === "message_start") this.#byBlock.clear()
    if (type === "content_block_start") this.#startBlock(index, fieldsOf(block))
    if (type === "content_block_delta") this.#grow(index, fieldsOf(delta).text ?? fieldsOf(delta).thinking)
  }

  finishedMessage(blocks: unknown): void {
    for (const block of recordsOf(blocks)) {
      const text = TEXT_BLOCKS[String(block.type)]
      if (text) this.#finishText(text, String(block[block.type as string] ?? ""))
      if (block.type === "tool_use") this.#startTool(block, block.input)
    }
  }

  toolResults(content: unknown): void {
    for (const block of recordsOf(content)) {
      const tool = block.type === "tool_result" && this.#tools.get(block.tool_use_id)
      if (!tool) continue
      this.#tools.delete(block.tool_use_id)
      const status = block.is_error === true ? "failed" : "done"
      this.#emit({ type: "item.completed", item: { ...tool, ...toolResult(block.content), status } })
    }
  }

  #startBlock(index: unknown, block: Fields): void {
    const text = TEXT_BLOCKS[String(block.type)]
    if (text) {
      const item: TextItem = { id: newItemId(text.prefix), kind: text.kind, text: "" }
      this.#byBlock.set(index, item)
      this.#waiting.push(item)
      this.#emit({ type: "item.started", item: { ...item } })
    }
    if (block.type === "tool_use") this.#startTool(block)
  }

  #grow(index: unknown, piece: unknown): void {
    const item = this.#byBlock.get(index)
    if (!item || typeof piece !== "string" || !piece) return
    item.text += piece
    this.#emit({ type: "item.delta", itemId: item.id, text: piece })
  }

  #finishText({ kind, prefix }: { kind: TextItem["kind"]; prefix: string }, finished: string): void {
    const oldest = this.#waiting.findIndex((item) => item.kind === kind)
    const streamed = oldest < 0 ? undefined : this.#waiting.splice(oldest, 1)[0]
    const text = finished || streamed?.text || ""
    if (kind === "reasoning" && !text) return
    this.#emit({ type: "item.completed", item: { id: streamed?.id ?? newItemId(prefix), kind, text } })
  }

  #startTool(block: Fields, input?: unknown): void {
    const item = claudeTool(block, input)
    this.#tools.set(block.id, item)
    this.#emit({ type: "item.started", item })
  }
}

export function claudeTool({ id, name }: Fields, input: unknown): ToolItem {
  const tool = String(name)
  return {
    ...{ id: String(id), kind: "tool", name: tool, title: toolTitle(tool), status: "running" },
    ...(input !== undefined && { input, detail: summarizeInput(input) }),
  }
}

/** What a tool gave back, as text or as parts. */
export function toolResult(content: unknown): Pick<ToolItem, "output" | "images"> {
  if (typeof content === "string") return content ? { output: truncateDetail(content) } : {}
  return collectResult(content)
}
