/*
 * Starts a reviewer's command line program in a cage, feeds it the prompt and gathers its last
 * message and its successful tool calls from the lines it prints. The time limit, the caller's
 * signal and the program's own end all meet in one place: the first two only ask the program to
 * stop, and the result is decided after it has gone. An answer is returned only from a run that
 * was not stopped and reported no error; otherwise a Failure says why.
 */
import type { ReviewHarness } from "../../../../shared/chat/chat"
import { Failure } from "../../../../shared/failure"
import { mcpTokenEnv } from "../../../endpoint/token"
import { agentEnv } from "../../../harness/agent-env"
import { isAuthFailure } from "../../../harness/agent-failures"
import { AgentProcess } from "../../../harness/agent-process"
import { inCage } from "../../../harness/cage/enter"
import { claudeMessage } from "../../../harness/drivers/claude/launch"
import { type ParseState, parseOneshotLine } from "../../../harness/drivers/oneshot/parse-line"
import { realPath } from "../../../harness/folder-rule/paths"
import { harnessOf } from "../../../harness/harnesses"
import { fieldsOf } from "../../../harness/lenient"
import { REVIEW_PASS_TOOLS, type ReviewRun, reviewPassLaunch } from "./launch"

export interface ReviewOutput {
  /** What the reviewer said last. */
  text: string
  /** How many calls of each tool have succeeded. */
  calls: Record<string, number>
}

/**
 * In characters, so that a long line of errors does not fill the message.
 */
const REASON_MAX = 300

/**
 * Makes a new error at each call, so each has the stack of its own throw. A cancellation during
 * rendering uses it too, so both read the same.
 */
export const reviewCanceled = () =>
  new Failure("canceled", "The review was canceled.", { advice: "Nothing in the project changed." })

/** Runs a reviewer to its answer. Whatever goes wrong, nothing of it is left running. */
export async function runReviewPass(run: ReviewRun): Promise<ReviewOutput> {
  const { harness, bin, env, cwd, projectDir, prompt, mcpToken, signal, timeoutMs } = run
  const { label, signIn } = harnessOf(harness)
  const { args, own } = await reviewPassLaunch[harness](run)
  // Checked after the wait for the launch arguments and before a process exists, so here there is
  // nothing to stop.
  if (signal.aborted) throw reviewCanceled()

  // Each tool starts at 0, because hear only increments and would otherwise turn a missing count
  // into NaN.
  const output: ReviewOutput = { text: "", calls: Object.fromEntries(REVIEW_PASS_TOOLS.map((tool) => [tool, 0])) }
  // Lives as long as the run, since what one line says about a tool call or an error is needed
  // after later lines.
  const state: ParseState = { tools: new Map() }
  const given = { bin, args, cwd, env: agentEnv(env, { ...mcpTokenEnv(mcpToken), ...own }) }
  const film = await realPath(projectDir)
  // What the agent that made the film left for its own next start is none of a reviewer's.
  const start = await inCage(given, { ...run, keptFor: `review ${film}` }, { write: [cwd], read: [film] })
  // The function given to a Promise runs at once, so program is set before the code below uses it.
  let program!: AgentProcess
  const gone = new Promise<number | undefined>((gone) => {
    program = new AgentProcess(start, { line: (line) => hear(harness, line, state, output), gone })
  })
  // The first reason wins: a cancellation that comes after the time limit does not change the
  // message.
  let stopped: Failure | undefined
  const stop = (why: Failure) => {
    stopped ??= why
    void program.stop()
  }
  const limit = setTimeout(() => stop(tookTooLong(label, timeoutMs)), timeoutMs)
  const cancel = () => stop(reviewCanceled())
  signal.addEventListener("abort", cancel)
  program.endInput(harness === "claude" ? claudeMessage({ text: prompt }) : prompt)
  const code = await gone
  clearTimeout(limit)
  signal.removeEventListener("abort", cancel)

  // Comes before the exit code and the errors, since a program that was stopped may well end with
  // both.
  if (stopped) throw stopped
  // An error in the output counts even when the exit code is 0. Otherwise a nonzero code is
  // explained by the errors printed, or by its number if they say nothing useful.
  const reason = state.error || (code === 0 ? "" : stderrReason(program.errors) || `it exited with code ${code}`)
  if (!reason) return output
  // The reason can be a single line, so the full error text is searched as well.
  if (isAuthFailure(reason) || isAuthFailure(program.errors)) {
    throw new Failure("unavailable", `${label} is signed out. ${signIn}, then review again.`)
  }
  throw new Failure("failed", `${label} failed during the review: ${reason.replace(/[.\s]+$/, "")}.`, {
    advice: "There is no verdict. Nothing in the project changed. Read the error before trying again.",
  })
}

/**
 * Each assistant message replaces the one before, so the last one remains as the answer. A tool
 * call counts only once it is done, so failed calls are no proof of a look.
 */
function hear(harness: ReviewHarness, line: string, state: ParseState, output: ReviewOutput): void {
  for (const event of parseOneshotLine(harness, fieldsOf(JSON.parse(line)), state)) {
    if (event.type !== "item.completed") continue
    const { item } = event
    if (item.kind === "assistant") output.text = item.text
    if (item.kind !== "tool" || item.status !== "done") continue
    // Harnesses prefix the names of tools: "mcp__pelmor__capture" ends with "_capture" and is
    // counted as capture.
    const tool = REVIEW_PASS_TOOLS.find((tool) => item.name === tool || item.name.endsWith(`_${tool}`))
    if (tool) output.calls[tool]!++
  }
}

function tookTooLong(label: string, timeoutMs: number): Failure {
  const minutes = Math.round(timeoutMs / 60_000)
  return new Failure("failed", `${label} did not finish the review within ${minutes} minutes, so it was stopped.`, {
    advice: "There is no verdict. Nothing in the project changed. Try again once, or tell the user.",
  })
}

/** What a crashing program prints around its error: frames, places in scripts, its version. */
const CRASH_NOISE = [
  /^at /,
  /^Node\.js v\d/,
  /^(file:\/\/|[A-Za-z]:\\|\.{0,2}\/)\S*$/,
  /\.[cm]?[jt]sx?:\d+(:\d+)?\)?$/,
  /^[\^~]+$/,
  /^[{}[\]()]$/,
]

/** The last line of a program's errors that says something. */
export function stderrReason(errors: string): string {
  // Trimmed first, because the noise patterns are anchored at the start of a line and frames are
  // indented.
  const lines = errors.split(/\r?\n/).map((line) => line.trim())
  const said = lines.findLast((line) => line && !CRASH_NOISE.some((noise) => noise.test(line)))
  return (said ?? "").slice(0, REASON_MAX)
}
