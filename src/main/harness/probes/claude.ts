import { tmpdir } from "node:os"
import { runOnce } from "../../programs/run-program"
import { AgentProcess } from "../agent-process"
import { PROJECT_CONFIG_GUARD } from "../drivers/claude/launch"
import { type Fields, fieldsOf, recordsOf, textOf } from "../lenient"
import { type Probe, type Probed, SIGN_IN_TIMEOUT_MS, versionOf } from "./probe"

const INIT_TIMEOUT_MS = 25_000

/** For a Claude Code that doesn't list its models. */
const USUAL_MODELS = [
  { id: "default", label: "Default" },
  { id: "opus", label: "Opus" },
  { id: "sonnet", label: "Sonnet" },
  { id: "haiku", label: "Haiku" },
]

export const probeClaude: Probe = async (program) => {
  const version = await versionOf(program)
  const { loggedIn, email, authMethod } = await signInState(program)
  if (loggedIn === false) return { status: "signed-out", detail: program.signIn, version }
  const { models: rows, account } = await askInitially(program)
  const { models, defaultModel = "default" } = claudeModels(recordsOf(rows))
  const key = String(authMethod).startsWith("api") ? "API key" : undefined
  return {
    status: "ready",
    version,
    account: textOf(email) ?? key ?? textOf(fieldsOf(account).email),
    models: models.length > 0 ? models : USUAL_MODELS,
    defaultModel,
  }
}

async function signInState({ bin, env }: Probed): Promise<Fields> {
  const said = (await runOnce(bin, ["auth", "status"], env, SIGN_IN_TIMEOUT_MS)) ?? ""
  try {
    return fieldsOf(JSON.parse(said.slice(said.indexOf("{"))))
  } catch {
    return {}
  }
}

/** What Claude Code says when a client connects. No model is called, no hook or server runs, nothing is stored. */
function askInitially({ bin, env }: Probed): Promise<Fields> {
  const args = [
    ...["-p", "--input-format", "stream-json", "--output-format", "stream-json", "--verbose"],
    ...["--permission-prompt-tool", "stdio", "--no-session-persistence", ...PROJECT_CONFIG_GUARD],
    ...["--settings", '{"disableAllHooks":true}'],
  ]
  return new Promise((resolve) => {
    const end = (answer: Fields) => {
      clearTimeout(limit)
      program.killNow()
      resolve(answer)
    }
    const limit = setTimeout(() => end({}), INIT_TIMEOUT_MS)
    const program = new AgentProcess(
      { bin, args, cwd: tmpdir(), env: env.env },
      {
        line: (line) => {
          const { type, response } = fieldsOf(JSON.parse(line))
          const { request_id: id, response: answer } = fieldsOf(response)
          if (type === "control_response" && id === "probe") end(fieldsOf(answer))
        },
        gone: () => end({}),
      },
    )
    const request = { subtype: "initialize", hooks: {} }
    program.writeLine(JSON.stringify({ type: "control_request", request_id: "probe", request }))
  })
}

export function claudeModels(rows: Fields[]) {
  const models = new Map<string, string>()
  for (const { value, displayName } of rows) {
    const id = textOf(value)
    if (id && !models.has(id)) models.set(id, textOf(displayName) ?? id)
  }
  const [first] = models.keys()
  return {
    models: [...models].map(([id, label]) => ({ id, label })),
    defaultModel: models.has("default") ? "default" : first,
  }
}
