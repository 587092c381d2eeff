/*
 * Serves scripted replies over HTTP and keeps the parsed requests for the trials to search.
 * `answer` picks a protocol by the address, which reduces the body to texts and results;
 * `nextStep` finds the step, and the same protocol turns its blocks into events. No place in a
 * script is stored between requests: it is counted anew from the history that each one brings, so
 * a repeated request gets the same step and several conversations can share a server.
 */
import { createServer, type IncomingMessage, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { setTimeout as sleep } from "node:timers/promises"

// A model on the loopback address for real agent programs, without their makers' services. The prompt carries what it
// answers: <<[step, …]>>. Each request gets the step that follows the tool results it brings, and past the last "ok".
// It speaks the three protocols that the programs know.

/** Words to say, a tool to call, a wait before the rest of the step, or a failure. */
export type Block =
  { text: string } | { tool: string; input: unknown; from?: string } | { wait: number } | { fail: number }
/**
 * An array is one reply of several blocks, such as words and two tool calls; a bare string is a
 * text block.
 */
export type Step = string | Block | (string | Block)[]

// biome-ignore lint/suspicious/noExplicitAny: three makers' messages, of which it reads a few fields
type Json = any

/** What came from outside the model: the person's words, or a tool's result. */
type Heard = { text: string } | "result"

interface Protocol {
  /**
   * Oldest first: `nextStep` counts the results that come after the newest script.
   */
  heard(body: Json): Heard[]
  events(blocks: Block[], body: Json): Json[]
}

/**
 * Undefined leaves the request to the script. An empty list doesn't: it is sent as a reply without
 * blocks.
 */
type Improvise = (body: Json) => Block[] | undefined | Promise<Block[] | undefined>

/**
 * No step may contain `]>>`, since the search in `nextStep` ends at the first one.
 */
export const script = (...steps: Step[]) => `Go. <<${JSON.stringify(steps)}>>`

/** `improvise` may answer a request by itself, in the place of the prompt's script. */
export async function scriptedModel(improvise: Improvise = () => undefined) {
  const requests: Json[] = []
  const server = createServer((request, response) => void answer(request, response, requests, improvise))
  // Port 0 lets the system choose, so the address is known only once the server listens.
  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready))
  return {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** What the programs sent, newest last. */
    requests,
    close() {
      // Replies still waiting or streaming would keep the server alive after `close`, so they are
      // cut off first.
      server.closeAllConnections()
      server.close()
    },
  }
}

function nextStep(heard: Heard[]): Block[] {
  let steps: Step[] = []
  let results = 0
  for (const one of heard) {
    // The newest script wins and starts the count again, so old scripts in a resumed conversation
    // don't matter. Text without a script, such as a steering message, changes neither steps nor
    // count.
    const found = one !== "result" && [...one.text.matchAll(/<<(\[[\s\S]*?\])>>/g)].at(-1)
    if (found) {
      steps = JSON.parse(found[1]!)
      results = 0
    } else if (one === "result") results++
  }
  for (const step of steps) {
    const blocks = [step].flat().map((block) => (typeof block === "string" ? { text: block } : block))
    const calls = blocks.filter((block) => "tool" in block).length
    // With the steps [A and B], C, "Done", where the letters are calls: no result gives A and B,
    // two results leave 0 for the next step and give C, three give "Done". One result of two gives
    // A and B again. A step without calls ends the walk, so nothing after it is reached within
    // this script.
    if (calls === 0 || results < calls) return blocks
    results -= calls
  }
  return [{ text: "ok" }]
}

const textOf = (content: Json): string =>
  typeof content === "string" ? content : (content ?? []).map((part: Json) => part.text ?? "").join("\n")

/** Streamed text comes in pieces. */
const halves = (text: string) => [text.slice(0, 3), text.slice(3)].filter(Boolean)

/**
 * Tells apart ids that are made in the same millisecond.
 */
let made = 0
const newId = (prefix: string) => `${prefix}_${Date.now().toString(36)}${++made}`

const anthropic: Protocol = {
  // Tool results come inside user messages here, so each message is sorted part by part.
  heard: ({ messages }) =>
    messages
      .filter(({ role }: Json) => role === "user")
      .flatMap(({ content }: Json) =>
        typeof content === "string"
          ? [{ text: content }]
          : content.map((part: Json) => (part.type === "tool_result" ? "result" : { text: part.text ?? "" })),
      ),
  events(blocks, { model }) {
    const usage = { input_tokens: 10, output_tokens: 1 }
    const message = { id: newId("msg"), type: "message", role: "assistant", model, content: [], usage }
    const events: Json[] = [{ type: "message_start", message: { ...message, stop_reason: null, stop_sequence: null } }]
    for (const [index, block] of blocks.entries()) {
      const isTool = "tool" in block
      const content_block = isTool
        ? { type: "tool_use", id: newId("toolu"), name: block.tool, input: {} }
        : { type: "text", text: "" }
      // A tool's input starts empty and arrives as pieces of JSON text, which the program joins:
      // {"a":1} comes as {"a and ":1}. A piece alone needn't parse.
      const deltas = isTool
        ? halves(JSON.stringify(block.input)).map((partial_json) => ({ type: "input_json_delta", partial_json }))
        : halves("text" in block ? block.text : "").map((text) => ({ type: "text_delta", text }))
      events.push({ type: "content_block_start", index, content_block })
      events.push(...deltas.map((delta) => ({ type: "content_block_delta", index, delta })))
      events.push({ type: "content_block_stop", index })
    }
    // With "tool_use" the program runs the calls and sends their results in another request; with
    // "end_turn" the turn is over.
    const stop_reason = blocks.some((block) => "tool" in block) ? "tool_use" : "end_turn"
    const delta = { stop_reason, stop_sequence: null }
    return [...events, { type: "message_delta", delta, usage: { output_tokens: 5 } }, { type: "message_stop" }]
  },
}

const responses: Protocol = {
  heard: ({ input }) =>
    [input].flat().flatMap((item): Heard[] => {
      // The ending covers the results of both kinds of call made below, `function_call_output` and
      // `custom_tool_call_output`.
      if (/_output$/.test(item.type)) return ["result"]
      return item.role === "user" ? [{ text: textOf(item.content) }] : []
    }),
  events(blocks) {
    const response = { id: newId("resp") }
    const events: Json[] = [{ type: "response.created", response }]
    for (const [output_index, block] of blocks.entries()) {
      if ("tool" in block) {
        const call = { call_id: newId("call"), name: block.tool }
        // A string is sent as it is, to a tool that takes free text such as a patch. An object
        // goes as JSON in `arguments`, and an undefined `namespace` drops out when the event is
        // written.
        const item =
          typeof block.input === "string"
            ? { type: "custom_tool_call", id: newId("ctc"), ...call, input: block.input }
            : {
                ...{ type: "function_call", id: newId("fc"), ...call, namespace: block.from },
                arguments: JSON.stringify(block.input),
              }
        events.push({ type: "response.output_item.added", output_index, item })
        events.push({ type: "response.output_item.done", output_index, item })
      } else {
        const text = "text" in block ? block.text : ""
        const item = { type: "message", id: newId("msg"), role: "assistant", content: [{ type: "output_text", text }] }
        const place = { item_id: item.id, output_index, content_index: 0 }
        // The item opens empty, the pieces fill it, and the closing event brings the whole text
        // again. All carry the same item id, by which they belong together.
        events.push({ type: "response.output_item.added", output_index, item: { ...item, content: [] } })
        events.push(...halves(text).map((delta) => ({ type: "response.output_text.delta", ...place, delta })))
        events.push({ type: "response.output_item.done", output_index, item })
      }
    }
    const details = { input_tokens_details: null, output_tokens_details: null }
    const usage = { input_tokens: 10, output_tokens: 5, total_tokens: 15, ...details }
    return [...events, { type: "response.completed", response: { ...response, usage } }]
  },
}

const gemini: Protocol = {
  heard: ({ contents }) =>
    contents
      .filter(({ role }: Json) => role === "user")
      .flatMap(({ parts }: Json) =>
        parts.map((part: Json) => (part.functionResponse ? "result" : { text: part.text ?? "" })),
      ),
  events(blocks) {
    // `answer` has taken out waits and dealt with a leading failure, so what is no tool call is
    // read as text.
    const parts = blocks.map((block) =>
      "tool" in block ? { functionCall: { name: block.tool, args: block.input } } : { text: (block as Json).text },
    )
    const usageMetadata = { promptTokenCount: 10, candidatesTokenCount: 5, totalTokenCount: 15 }
    // The whole reply is one event, so `answer` can also send it as plain JSON.
    return [{ candidates: [{ content: { role: "model", parts }, finishReason: "STOP", index: 0 }], usageMetadata }]
  },
}

/**
 * The last pattern leaves out the first letter to match both `generateContent` and
 * `streamGenerateContent`. Addresses such as `/messages/count_tokens` match nothing and get a 404.
 */
function protocolOf(address: string): Protocol | undefined {
  if (/\/messages(\?|$)/.test(address)) return anthropic
  if (/\/responses$/.test(address)) return responses
  return /enerateContent/.test(address) ? gemini : undefined
}

async function answer(
  request: IncomingMessage,
  response: ServerResponse,
  requests: Json[],
  improvise: Improvise,
): Promise<void> {
  // The header asks client libraries that heed it not to retry, so a scripted failure isn't asked
  // for again.
  const say = (status: number, value: object) =>
    response
      .writeHead(status, { "content-type": "application/json", "x-should-retry": "false" })
      .end(JSON.stringify(value))
  let text = ""
  for await (const chunk of request) text += chunk
  const protocol = protocolOf(request.url ?? "")
  if (!protocol || !text) return void say(404, { error: { message: "not here" } })
  const body = JSON.parse(text)
  requests.push(body)

  // One program asks a small model first how hard the task is, and wants an object of a given shape.
  const shape: Record<string, Json> | undefined = body.generationConfig?.responseJsonSchema?.properties
  // A schema with an INTEGER `score` and a STRING `reason` gives {"score":1,"reason":""}. Such a
  // request is recorded too, but takes no step of the script.
  const shaped = Object.entries(shape ?? {}).map(([name, { type }]) => [name, type === "INTEGER" ? 1 : ""])
  const step = shape
    ? [{ text: JSON.stringify(Object.fromEntries(shaped)) }]
    : ((await improvise(body)) ?? nextStep(protocol.heard(body)))
  // Every wait passes before the first byte is sent, wherever it stands in the step.
  for (const block of step) if ("wait" in block) await sleep(block.wait)
  const blocks = step.filter((block) => !("wait" in block))
  const [first] = blocks
  // A failure counts only as the first block after the waits are removed; it replaces the whole
  // reply.
  if (first && "fail" in first) {
    const type = first.fail === 401 ? "authentication_error" : "api_error"
    return void say(first.fail, { type: "error", error: { type, message: `scripted ${first.fail}`, code: first.fail } })
  }

  const events = protocol.events(blocks, body)
  if (protocol === gemini && !/stream/.test(request.url ?? "")) return void say(200, events[0])
  // Without a stream the answer is a fixed "ok", whatever the step holds.
  if (protocol === anthropic && !body.stream) {
    return void say(200, { ...events[0].message, content: [{ type: "text", text: "ok" }], stop_reason: "end_turn" })
  }
  response.writeHead(200, { "content-type": "text/event-stream" })
  for (const event of events) {
    // Gemini's events have no `type`, so they go out as bare data lines.
    response.write(`${event.type ? `event: ${event.type}\n` : ""}data: ${JSON.stringify(event)}\n\n`)
  }
  response.end()
}
