/*
 * Defines two read-only tools over the same chats object: one has a scene judged, the other
 * searches or reads chats. Each checks its input with a zod schema, then its run hands the work to
 * that object. The calling chat's id comes from the call's context, not from the agent's input,
 * and both tools use it: one to mark that chat as reviewed, the other to pass it as the chat to
 * exclude.
 */
import { z } from "zod"
import { REVIEW_HARNESSES } from "../../shared/chat/chat"
import { invalidInput } from "../../shared/failure"
import { projectIdField } from "../calls/fields"
import { type Tool, tool } from "../calls/tool"
import type { Chats } from "./chats"

/** The person's chats as agents use them, and the independent review of a film. */
export const chatTools = ({ chats }: { chats: Chats }): Tool[] => [review(chats), chatSearch(chats)]

const review = ({ projectReviews, markReviewed }: Chats) =>
  tool({
    name: "review",
    title: "Have an edit reviewed",
    description:
      "Has another agent, which knows nothing of how the film came about, watch a scene and judge it against the project's brief.md. Call it once when you think the work is finished and your own check and capture are clean; fix what it finds, the major issues first. It takes minutes. In Pelmor's own chats the app does this by itself.",
    example: { projectId: "teaser", id: "main" },
    input: {
      projectId: projectIdField,
      id: z.string().min(1).optional().describe("The scene's id, from context. Needed when there are several."),
      harness: z
        .enum(REVIEW_HARNESSES)
        .optional()
        .describe("The agent program that reviews. Defaults to the first one here that is ready."),
      model: z
        .string()
        // It stands on a command line and must not read as a flag.
        .regex(/^[^\s-]\S*$/)
        .optional()
        .describe("The model that reviews. Defaults to the program's own choice."),
    },
    readOnly: true,
    // The chat is marked only after the review resolves, so one that throws or is aborted leaves
    // it unmarked. A call without a chat id still gets its verdict. Progress stays at 0
    // throughout, and only the stage text changes. The label, compile error and scene name are
    // taken out of what the agent receives.
    async run({ projectId, id, harness, model }, { signal, progress, chatId }) {
      const onStage = (stage: string) => progress(0, stage)
      const order = { projectId, scene: id, harness, model, signal, onStage }
      const { label, compileError, sceneName, ...verdict } = await projectReviews.review(order)
      if (chatId) markReviewed(chatId)
      return verdict
    },
  })

const chatSearch = (chats: Chats) =>
  tool({
    name: "chat_search",
    title: "Search earlier chats",
    description:
      "Finds what the user and agents said in Pelmor's other chats. Search when the user refers to earlier work, before you ask them to repeat it. Without a query it lists the latest chats; with chatId it reads one.",
    example: { query: "opening titles" },
    input: {
      query: z.string().optional().describe("Words that a message must all contain."),
      chatId: z.string().optional().describe("Reads this chat, in place of searching all of them."),
      around: z.number().int().min(0).optional().describe("The index of a message in that chat to read around."),
      limit: z.number().int().min(1).max(100).optional().describe("How many messages or chats, at most."),
    },
    readOnly: true,
    // Two ids meet here: search.chatId is the chat the agent asks to read, while the bare chatId
    // is the one it calls from.
    async run(search, { chatId }) {
      // Compares with undefined because 0 is a valid index: around 0 without a chatId must be
      // refused too.
      if (search.around !== undefined && search.chatId === undefined) {
        throw invalidInput("around is a message index inside one chat, so pass chatId too.")
      }
      return chats.search({ ...search, exclude: chatId })
    },
  })
