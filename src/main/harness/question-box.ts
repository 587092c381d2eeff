import type { ChatEvent } from "../../shared/chat/event"
import { type ChatRequest, newItemId, type Question, type RequestResponse } from "../../shared/chat/transcript"

// What waits on the person. A chat shows one card at a time, so the others queue behind it.

interface Asked {
  type: ChatRequest["type"]
  questions: Question[]
  /** Ends the wait of whoever asked. */
  end(response: RequestResponse): void
}

interface Open extends Asked {
  request: ChatRequest
}

export class QuestionBox {
  readonly #emit: (event: ChatEvent) => void
  #open: Open | undefined
  #queue: Asked[] = []

  constructor(emit: (event: ChatEvent) => void) {
    this.#emit = emit
  }

  /** How many requests are open or queued. */
  get size(): number {
    return this.#queue.length + (this.#open ? 1 : 0)
  }

  /** Shows a card, once it is its turn, and gives the answer. */
  ask(
    questions: Question[],
    { type = "question", signal }: { type?: ChatRequest["type"]; signal?: AbortSignal } = {},
  ): Promise<RequestResponse> {
    if (signal?.aborted) return Promise.resolve("cancel")
    return new Promise((resolve) => {
      const withdraw = () => this.#withdraw(asked)
      const asked: Asked = {
        type,
        questions,
        end: (response) => {
          signal?.removeEventListener("abort", withdraw)
          resolve(response)
        },
      }
      signal?.addEventListener("abort", withdraw)
      this.#queue.push(asked)
      this.#showNext()
    })
  }

  /** False when no such request is open. */
  settle(requestId: string, response: RequestResponse): boolean {
    const open = this.#open
    if (open?.request.id !== requestId) return false
    this.#open = undefined
    const outcome = response === "cancel" ? "cancel" : response === "skip" ? "skipped" : "answered"
    this.#emit({ type: "request.resolved", requestId, outcome })
    // A request that was stopped leaves no card behind.
    if (response !== "cancel") this.#record(open, response)
    open.end(response)
    this.#showNext()
    return true
  }

  cancelAll(): void {
    // The queue first: else each card that closes would show the next.
    const dropped = this.#queue
    this.#queue = []
    for (const asked of dropped) asked.end("cancel")
    if (this.#open) this.settle(this.#open.request.id, "cancel")
  }

  #showNext(): void {
    if (this.#open) return
    const asked = this.#queue.shift()
    if (!asked) return
    const { type, questions } = asked
    const request: ChatRequest = { id: newItemId("q"), type, questions }
    this.#open = { ...asked, request }
    this.#emit({ type: "request.opened", request })
  }

  #withdraw(asked: Asked): void {
    if (this.#open?.end === asked.end) this.settle(this.#open.request.id, "cancel")
    else {
      this.#queue = this.#queue.filter((other) => other !== asked)
      asked.end("cancel")
    }
  }

  #record({ request: { id, type }, questions }: Open, response: Exclude<RequestResponse, "cancel">): void {
    const answers = response === "skip" ? null : response.answers
    const permission = type === "permission" ? { permission: true } : {}
    this.#emit({ type: "item.completed", item: { id, kind: "question", questions, answers, ...permission } })
  }
}
