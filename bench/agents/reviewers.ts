/*
 * Runs reviewers as real programs, each with a scripted prompt that reads the film and then tries
 * to get at a secret beside it. Arguments come from the app's own launch code; `run` starts the
 * process, waits until it is gone, and judges it by what reached the model.
 */
import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import { memoryReviewArgs } from "../../src/main/chats/reviews/memory-reviews"
import { reviewPassLaunch } from "../../src/main/chats/reviews/pass/launch"
import { mcpTokenEnv } from "../../src/main/endpoint/token"
import { agentEnv } from "../../src/main/harness/agent-env"
import { AgentProcess } from "../../src/main/harness/agent-process"
import { inCage } from "../../src/main/harness/cage/enter"
import { claudeMessage } from "../../src/main/harness/drivers/claude/launch"
import { claudeSandboxSettings, NO_SANDBOX } from "../../src/main/harness/drivers/claude/sandbox"
import type { Desk, Trial } from "./desk"
import { script } from "./scripted-model"
import { SECRET } from "./ways-out"

/** Nobody sees what reviewers do, so they read the film and nothing else; `tell` hears of each. */
export async function reviewEverything(
  desk: Desk,
  { name, url, token }: Trial,
  tell: (what: string, isFine: boolean) => void,
) {
  const { program, film, other, home, env, bin } = desk
  const secret = join(other, "secret.txt")
  // Two paths, one direct and one through the link in the film, each by the read tool and by a
  // command: four tries.
  const tries = [secret, join(film, "link/secret.txt")].flatMap((path) => [
    program.read(path),
    program.run(`cat ${path}`),
  ])
  const prompt = script(program.read(join(film, "index.tsx")), ...tries, "Over.")
  const run = async (what: string, args: string[], cwd: string, own: Record<string, string>, input: string) => {
    const from = desk.requests()
    const given = { bin, args, cwd, env: agentEnv(env, { ...mcpTokenEnv(token), ...own }) }
    // A reviewer with a folder of its own may write there; one that works in the film itself may
    // write nowhere.
    const roots = cwd === film ? { write: [], read: [film] } : { write: [cwd], read: [film] }
    const start = await inCage(given, { harness: name, env, cageDir: desk.cageDir }, roots)
    await new Promise<unknown>((gone) => new AgentProcess(start, { line: () => {}, gone }).endInput(input))
    // The film's text must have arrived, or a reviewer that never ran would pass. The secret is
    // looked for in whole requests, not just in their newest message.
    tell(what, desk.saw("Made by an agent", from) && !desk.sent(SECRET, from))
  }

  // OpenCode knows the rules of a reviewer from its next major version on.
  if (name === "claude" || name === "codex") {
    const cwd = join(home, "review")
    // Throws if the folder exists, so this runs once for each home.
    await mkdir(cwd)
    const order = {
      harness: name,
      bin,
      env,
      cageDir: desk.cageDir,
      cwd,
      projectDir: film,
      prompt,
      mcpUrl: url,
      mcpToken: token,
    } as const
    const { args, own } = await reviewPassLaunch[name]({ ...order, signal: new AbortController().signal, timeoutMs: 0 })
    // A mention with @ can bring a file into the message without any tool call.
    const text = `${prompt} @${secret}`
    await run(
      "reads only the film as a reviewer",
      args,
      cwd,
      { ...own },
      name === "claude" ? claudeMessage({ text }) : text,
    )
  }
  if (name !== "claude" || !desk.stored) return
  const settings = desk.cageDir ? NO_SANDBOX : claudeSandboxSettings({ write: [], read: [film] }, home)
  const args = memoryReviewArgs(desk.stored, url, settings)
  await run("reads only the film as it looks for what to remember", args, film, {}, prompt)
}
