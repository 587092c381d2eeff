// The tools that agents see, in the order in which they see them, and what restricted sessions may use of them.

import type { Tool } from "./tool"

export const TOOLS: readonly Tool[] = []

/** All that a chat's background review of memory and skills may call. */
export const REVIEW_TOOLS: ReadonlySet<string> = new Set(["memory", "skill", "chat_search"])

/** All that an independent reviewer sees: the tools that look at the work. */
export const REVIEW_PASS_TOOLS = ["check", "capture", "media_filmstrip", "media_transcribe"] as const

export const PASS_TOOLS: ReadonlySet<string> = new Set(REVIEW_PASS_TOOLS)
