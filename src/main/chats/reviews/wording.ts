import { sceneInWords } from "../../../shared/chat/scene-in-words"
import type { Item } from "../../../shared/chat/transcript"
import { Failure } from "../../../shared/failure"
import { beginningOf } from "../../../shared/text/beginning"
import type { ProjectReview } from "./project-reviews"

// What a reviewer is told of a chat, and what the chat is told of a review.

const REQUESTS_MAX = 12
const REQUEST_LENGTH = 2000

/** What the person asked for: in the project's brief and in their last messages. Empty when there is neither. */
export function chatBrief(items: readonly Item[], brief: string): string {
  const requests = items
    .flatMap((item) => (item.kind === "user" && !item.origin && item.text.trim() ? [item.text.trim()] : []))
    .slice(-REQUESTS_MAX)
    .map((text) => (text.length > REQUEST_LENGTH ? `${beginningOf(text, REQUEST_LENGTH)}…` : text))
    .map((text) => `- ${text.replaceAll("\n", "\n  ")}`)
  return [
    brief.trim() && `From the project's brief.md:\n${brief.trim()}`,
    requests.length > 0 && `The user's messages in the chat:\n${requests.join("\n")}`,
  ]
    .filter(Boolean)
    .join("\n\n")
}

/** The message that hands the findings to the chat's agent. */
export function followUp({
  issues,
  summary,
  notChecked,
  label,
  scene,
  sceneName,
  compileError,
}: ProjectReview): string {
  const findings = issues
    .map(({ severity, type, time, problem, fix }, index) => {
      const moment = time === null ? "whole edit" : `${time}s`
      return `${index + 1}. [${severity}, ${type}, ${moment}] ${problem} Fix: ${fix}`
    })
    .join("\n")
  if (compileError !== null) {
    return `Pelmor went to have an independent reviewer judge your edit, but the project does not compile, so there was nothing to render or watch:

${findings}

Fix the source and confirm that context reports compileError: null. Then check and capture what I asked for, and tell me in a few lines what was wrong and what you fixed. Do not call the review tool: I can ask for a review once it compiles.`
  }
  const unchecked = notChecked.length > 0 ? `\n\nIt could not check: ${notChecked.join("; ")}` : ""
  return `Pelmor had an independent reviewer (${label}, which has not seen this conversation) render scene ${sceneInWords(scene!, sceneName)} and judge it against what I asked for. It found:

${findings}

Its summary: ${summary}${unchecked}

Fix the issues you agree with, the major ones first, and confirm each with check and capture. If you think one is wrong, leave it and say why. Reply in a few lines with what you fixed and what you left. Do not call the review tool: I can ask for another review.`
}

/** Why a review has no verdict, for the person. A failure's advice is for agents. */
export function reviewFailure(error: unknown): string {
  if (error instanceof Failure) return error.code === "canceled" ? "Review stopped." : error.message
  const [line] = String((error as Error)?.message ?? "").split("\n")
  return `The review could not run: ${line || "an unexpected error"}`
}
