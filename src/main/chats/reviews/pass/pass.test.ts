/*
 * Exercises the steps of one review pass: choosing a harness, running the reviewer and turning its
 * last words into a verdict. The pure steps get literal input. For the run, a shell script takes
 * the place of the reviewer's program in a fresh folder and saves its arguments and input there,
 * so a test can check both what came out and what the program was given.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import type { HarnessInfo } from "../../../../shared/chat/harness-info"
import { pickReviewHarness } from "./harnesses"
import { runReviewPass, stderrReason } from "./run-pass"
import { compileVerdict, readVerdict } from "./verdict"

const issue = { type: "caption", time: 8, problem: "Late.", fix: "Move it." }
/**
 * Builds a valid passing answer. The fields given replace its parts, so a bad case can differ from
 * a good one in a single field.
 */
const answer = (fields: object) => JSON.stringify({ verdict: "pass", summary: "Good.", issues: [], ...fields })
const seen = { check: 1, capture: 1 }

test("a verdict is read from the reviewer's words, in the order of the film", () => {
  // The times arrive as 8, null and 1.5, and only the second issue has a severity. The list
  // expected below therefore shows both the sorting, with null first, and the "major" that a
  // missing severity becomes.
  const issues = [issue, { ...issue, time: null, severity: "minor" }, { ...issue, time: 1.5, more: 1 }]
  const verdict = readVerdict({ text: `Here it is: ${answer({ issues })} That is all.`, calls: seen }, "Codex")
  // The answer claims "pass", but an answer with issues counts as a failure whatever it claims.
  expect(verdict.verdict).toBe("fail")
  expect(verdict.issues.map(({ time, severity }) => [time, severity])).toEqual([
    [null, "minor"],
    [1.5, "major"],
    [8, "major"],
  ])
  expect(verdict.issues[1]).not.toHaveProperty("more")
})

test.each([
  ["words without a verdict", "It looks fine to me.", seen, "agreed format"],
  ["an issue of another kind", answer({ issues: [{ ...issue, type: "taste" }] }), seen, "agreed format"],
  ["a failure without an issue", answer({ verdict: "fail" }), seen, "without naming an issue"],
  ["a verdict without a look", answer({}), { check: 1, capture: 0 }, "without capturing a frame"],
])("%s is no pass", (_name, text, calls, why) => expect(() => readVerdict({ text, calls }, "Codex")).toThrow(why))

test("of a compile error the line that says what is wrong is kept", () => {
  // The second line is only the excerpt of the source, so it must not reach compileError.
  const { issues, compileError } = compileVerdict("index.tsx:4:2: Unexpected closing tag\n  4 | </a>\n")
  expect([issues.length, compileError]).toEqual([1, "index.tsx:4:2: Unexpected closing tag"])
})

test("the reason of a crash is the last line that says something", () => {
  // Read from the end, the version, the brace, the caret and the "at" frame are passed over, which
  // leaves "Error: no key".
  const crash = "node:internal/x\nError: no key\n    at run (/app/a.js:1:2)\n  ^\n}\n\nNode.js v22.0.0\n"
  expect(stderrReason(crash)).toBe("Error: no key")
})

const info = (id: string, fields: Partial<HarnessInfo>) =>
  ({ id, label: id, status: "ready", ...fields }) as HarnessInfo

test.each([
  ["the first that is ready", { claude: { status: "signed-out" }, opencode: { version: "2.1.0" } }, "opencode"],
  ["none that can't be kept from editing", { claude: { status: "error" }, opencode: { version: "1.19.5" } }, "codex"],
] as const)("%s reviews", async (_name, known: Record<string, Partial<HarnessInfo>>, harness) => {
  // A harness that the case leaves out is ready and has no version, which is how the second case
  // gets to "codex".
  const probe = async (id: string) => info(id, known[id] ?? {})
  expect(await pickReviewHarness({ probe })).toBe(harness)
})

test("without a reviewer it says what to do", async () => {
  const none = { probe: async (id: string) => info(id, { status: "not-installed" }) }
  await expect(pickReviewHarness(none)).rejects.toThrow("No agent CLI is installed")
  await expect(pickReviewHarness(none, "codex")).rejects.toThrow("Codex is not installed")
})

/** Runs a reviewer that is a shell script. */
async function run(script: string, options: { timeoutMs?: number; signal?: AbortSignal } = {}) {
  const cwd = await mkdtemp(join(tmpdir(), "pelmor-pass-"))
  onTestFinished(() => rm(cwd, { recursive: true, force: true }))
  const bin = join(cwd, "claude")
  // The script reads its input to the end before the lines of the case run, so it would hang at
  // cat if runReviewPass did not close the input.
  await writeFile(bin, `#!/bin/sh\necho "$@" > args\ncat > prompt\n${script}\n`, { mode: 0o755 })
  // PATH is handed on so that the script finds cat and sleep.
  const env = { env: { PATH: process.env.PATH ?? "" }, extraDirs: [] }
  const never = new AbortController().signal
  const given = {
    mcpUrl: "http://127.0.0.1:9/mcp",
    mcpToken: "secret",
    prompt: "Look",
    timeoutMs: 60_000,
    signal: never,
  }
  // The options come last, so a case can replace the default time limit or signal.
  const output = await runReviewPass({ ...given, harness: "claude", bin, cwd, projectDir: "/film", env, ...options })
  return { output, read: (name: string) => readFile(join(cwd, name), "utf8") }
}

/**
 * The JSON stands in single quotes for the shell, so a message must not contain one itself.
 */
const line = (message: object) => `echo '${JSON.stringify(message)}'`
const call = { type: "tool_use", id: "t", name: "mcp__pelmor__capture", input: {} }

test("a reviewer gets the prompt and no hands, and its looks are counted", async () => {
  const { output, read } = await run(
    [
      line({ type: "assistant", message: { content: [call] } }),
      line({ type: "user", message: { content: [{ type: "tool_result", tool_use_id: "t", content: "ok" }] } }),
      line({ type: "assistant", message: { content: [{ type: "text", text: "Fine" }] } }),
    ].join("\n"),
  )
  // The call and its result share the id "t", and the finished call adds one to capture. The tool
  // that was not called is still there, with 0.
  expect(output).toEqual({ text: "Fine", calls: expect.objectContaining({ capture: 1, check: 0 }) })
  expect(JSON.parse(await read("prompt")).message.content).toBe("Look")
  const args = await read("args")
  expect(args).toContain("--permission-mode dontAsk")
  expect(args).toMatch(/--tools Read --allowedTools Read\(\/\/film\/\*\*\),/)
  // The token travels in the environment, so it must not show among the arguments.
  expect(args).not.toMatch(/secret|--resume|skip-permissions/)
})

// The 300 ms of AbortSignal.timeout start when this table is built, not when its case runs. A
// signal that is already aborted once the arguments are ready leads to the same message.
test.each([
  ["that hangs", "sleep 60", { timeoutMs: 300 }, "did not finish the review"],
  ["that is stopped", "sleep 60", { signal: AbortSignal.timeout(300) }, "The review was canceled."],
  ["that is signed out", "echo 'Please run /login' >&2; exit 1", {}, "Claude Code is signed out."],
  ["that crashes", "echo 'Error: no key' >&2; exit 1", {}, "failed during the review: Error: no key."],
])("a reviewer %s says so", async (_name, script, options, why) => {
  await expect(run(script, options)).rejects.toThrow(why)
})
