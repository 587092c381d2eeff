/*
 * Turns a reviewer's last message into a verdict, or throws a Failure that says what was wrong
 * with the answer. The text must hold a JSON object of the agreed shape, the run must include a
 * look at the picture, and a failure must name an issue, checked in that order. Source that does
 * not compile gets a verdict of the same shape without any reviewer.
 */
import { z } from "zod"
import { FINDING_TYPES, type ReviewFinding } from "../../../../shared/chat/transcript"
import { Failure } from "../../../../shared/failure"
import type { ReviewOutput } from "./run-pass"

// A reviewer's answer counts only in the agreed shape, and only from one that has looked at the work.

export interface ReviewVerdict {
  verdict: "pass" | "fail"
  summary: string
  /** In the order of the film. */
  issues: ReviewFinding[]
  notChecked: string[]
  toolCalls: Record<string, number>
}

/**
 * One successful call of either is enough. A run of check alone is not, since it shows no picture.
 */
const LOOKING_TOOLS = ["capture", "media_filmstrip"]
const SAMPLE_MAX = 200
const COMPILE_ERROR_MAX = 500
/**
 * Has no full stop, because the messages below continue the sentence.
 */
const NO_VERDICT = "Nothing in the project changed. Call review again once"

/**
 * Trimmed before the length is checked, so text of nothing but spaces is refused.
 */
const words = z.string().trim().min(1)
/**
 * One bad issue makes the whole answer invalid, with one exception: a missing or unknown severity
 * becomes "major". The time may be null but not left out. Fields that are not listed are dropped.
 */
const answerShape = z.object({
  verdict: z.enum(["pass", "fail"]),
  summary: words,
  issues: z.array(
    z.object({
      severity: z.enum(["major", "minor"]).catch("major"),
      type: z.enum(FINDING_TYPES),
      time: z.number().min(0).nullable(),
      problem: words,
      fix: words,
    }),
  ),
  notChecked: z.array(words).default([]),
})

export function readVerdict({ text, calls }: ReviewOutput, label: string): ReviewVerdict {
  const { data: answer } = answerShape.safeParse(jsonIn(text))
  if (!answer) {
    const said = text.trim().slice(0, SAMPLE_MAX) || "an empty reply"
    throw new Failure("failed", `${label} did not answer in the agreed format, so there is no verdict.`, {
      advice: `${NO_VERDICT}. It replied: ${said}`,
    })
  }
  if (!LOOKING_TOOLS.some((tool) => calls[tool])) {
    const what = "gave a verdict without capturing a frame or making a filmstrip, so it does not count."
    throw new Failure("failed", `${label} ${what}`, {
      advice: `Its tools may not have connected. ${NO_VERDICT}, or tell the user this work had no independent review.`,
    })
  }
  const { issues, summary, notChecked } = answer
  if (answer.verdict === "fail" && issues.length === 0) {
    const what = "failed the work without naming an issue, so there is nothing to act on."
    throw new Failure("failed", `${label} ${what} It said: ${summary}`, { advice: "Call review again once." })
  }
  // The verdict follows from the issues and not from the reviewer's own word, so a "pass" with one
  // issue becomes "fail". Issues about the whole film have no time and sort as -1: 8, null and 1.5
  // come out as null, 1.5 and 8.
  return {
    verdict: issues.length > 0 ? "fail" : "pass",
    summary,
    issues: issues.sort((a, b) => (a.time ?? -1) - (b.time ?? -1)),
    notChecked,
    toolCalls: calls,
  }
}

/** What a film that can't be rendered gets in place of a review. */
export function compileVerdict(error: string): ReviewVerdict & { compileError: string } {
  // Compilers put the message first and the source excerpt below it, so the first line is enough.
  const [line = ""] = error.trim().split("\n")
  const compileError = line.length > COMPILE_ERROR_MAX ? `${line.slice(0, COMPILE_ERROR_MAX)}…` : line.trim()
  return {
    verdict: "fail",
    summary: "The project doesn't compile, so the reviewer had nothing to watch.",
    issues: [
      {
        ...{ severity: "major", type: "technical", time: null },
        problem: `The project does not compile: ${compileError || "the compiler gave no message"}`,
        fix: "Fix the source until context reports compileError: null, then confirm the edit with check and capture.",
      },
    ],
    notChecked: ["The picture and sound, since nothing could be rendered."],
    toolCalls: {},
    compileError,
  }
}

/** The object in a text, also when words stand around it. */
function jsonIn(text: string): unknown {
  try {
    // Cuts from the first opening brace to the last closing one. Without any braces this is an
    // empty string, which JSON.parse refuses.
    return JSON.parse(text.slice(text.indexOf("{"), text.lastIndexOf("}") + 1))
  } catch {
    // The shape refuses undefined, so broken JSON ends in the same failure as a wrong shape.
    return undefined
  }
}
