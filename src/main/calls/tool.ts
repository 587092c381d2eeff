// What an agent can call: one record for each tool. A service's tools are made by one function that takes what they use,
// and one line in `mcp/catalog.ts` joins them:
//
//   export const speechTools = ({ speech, sources }: { speech: Speech; sources: Sources }): Tool[] => [
//     tool({
//       name: "media_transcribe",
//       …
//       run: async ({ path }, { signal, progress }) => speech.transcribe(await sources.resolveSrc(…), { signal }),
//     }),
//   ]

import type { z } from "zod"

export interface Tool<Input extends z.ZodRawShape = z.ZodRawShape> {
  name: string
  title: string
  /** What it does and when to use it, for the agent. */
  description: string
  input: Input
  /** A call as one might be, for the handbook and for who got a field wrong. */
  example?: z.input<z.ZodObject<Input>>
  /** It changes nothing in a project. */
  readOnly?: boolean
  /** It gets its arguments as the agent gave them, and says itself what is wrong with them. */
  checksItself?: boolean
  /** Who calls may reach what its fields name. A failure is a sentence that tells the agent what to do next. */
  run(args: z.output<z.ZodObject<Input>>, context: ToolContext): Promise<ToolResult>
}

/** What a call brings along, whichever tool it is for. */
export interface ToolContext {
  /** Fires when the agent cancels the call or goes away. */
  signal: AbortSignal
  /** Tells the agent how far a long call is, from 0 to 1. */
  progress(done: number, message: string): void
  /**
   * To be asked before a tool opens what no field names, such as files that a project's own lead to; fails when the
   * answer is no. There is none where nobody has to allow it.
   */
  mayRead?(paths: readonly string[]): Promise<void>
  /** The same before it changes what no field names. */
  mayChange?(paths: readonly string[]): Promise<void>
  /**
   * Agents give up on a call after a quarter of an hour. Work that goes on by itself answers before, with what it is
   * known by. There is no limit for who waits to the end.
   */
  answerWithinMs?: number
  /** The endpoint's address, for tools that start an agent of their own. */
  mcpUrl: string
  /** The in-app chat that the session belongs to. */
  chatId?: string
  /** That chat's own workspace: the person may have opened another meanwhile. */
  workspace?: { id: string; name: string; dir: string }
  /** The session is a chat's background review of memory and skills. */
  review?: boolean
  /** The session is an independent reviewer: it looks, and must not write into a project. */
  reviewPass?: boolean
  /** The skills that this background review has made. */
  createdInReview?: Set<string>
  /** What the editor's page last read of the skill files that it saves, by `<name>/<file>`; null for no file. */
  expect?: ReadonlyMap<string, string | null>
  /** Whom the changes of an agent from outside the app are noted under. */
  runKey?: string | object
}

/** The output alone, any value that JSON can hold, or the output with the pictures that show it. */
export type ToolResult = { output: JsonValue; images?: ToolImage[] } | JsonValue

type JsonValue = NonNullable<unknown> | null

export interface ToolImage {
  png: Uint8Array
  /** Where the picture lies when it is also a file. */
  path?: string
}

/** Gives `run` the types of the fields that `input` declares. */
export const tool = <Input extends z.ZodRawShape>(record: Tool<Input>): Tool => record
