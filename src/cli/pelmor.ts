// The `pelmor` command, for agents and people.

import { join, resolve } from "node:path"
import { mcpUrl } from "../main/endpoint/address"
import { installed } from "../main/integrations/integrations"
import { appCommand, selfLaunch } from "../main/integrations/launch"
import { targets } from "../main/integrations/targets"
import { invalidInput } from "../shared/failure"
import { isRecord } from "../shared/is-record"
import { serveAgent } from "./bridge/serve-agent"
import { type Answer, callTool } from "./call-tool"
import { connect, disconnect } from "./register"
import { dist, keyFile, keyRefused, probe } from "./running-app"

/** Each gives whether it went well. */
const commands: Record<string, (args: string[]) => Promise<boolean>> = {
  async mcp() {
    await serveAgent()
    return true
  },

  async status() {
    const [state, agents] = await Promise.all([probe(), installed()])
    const status = {
      running: state === "up",
      problem: state === "refused" ? keyRefused() : undefined,
      url: mcpUrl(),
      keyFile: keyFile(),
      start: appCommand(dist),
      installed: agents,
    }
    console.log(JSON.stringify(status, null, 2))
    return true
  },

  install: connect,
  uninstall: disconnect,

  async open([dir = "."]) {
    return answered(await callTool("open", { dir: resolve(dir), show: true }))
  },

  async call([tool, json = "{}"]) {
    if (!tool) throw invalidInput("Name the tool to call, e.g. pelmor call projects")
    let told = ""
    const answer = await callTool(tool, argumentsFrom(json), (done, message) => {
      const line = `${Math.round(done * 100)}% ${message}`
      if (line !== told) console.error(line)
      told = line
    })
    return answered(answer)
  },
}

/** Programs read the JSON of an answer from one stream, and people and agents the sentences from the other. */
function answered({ texts, failed }: Answer): boolean {
  const [answer = "", ...notes] = texts
  if (failed) console.error(answer)
  else console.log(answer)
  for (const note of notes) console.error(note)
  return !failed
}

const usage = () => `\
pelmor - drive the Pelmor video editor from any agent

  pelmor mcp                 stdio MCP bridge (starts the app if needed)
  pelmor install [target]    register with ${Object.keys(targets()).join(" | ")} | all (detected)
  pelmor uninstall [target]  remove the registration
  pelmor open [dir]          open a folder as a project
  pelmor call <tool> [json]  call a tool, e.g. pelmor call projects
  pelmor status              app status and registrations

MCP over HTTP: ${mcpUrl()}, with the header "Authorization: Bearer <key>" (key in ${keyFile()})
All tools, with their fields: ${join(selfLaunch(dist).skillsDir, "..", "reference", "tools.md")}`

function argumentsFrom(json: string): Record<string, unknown> {
  try {
    const args = JSON.parse(json)
    if (isRecord(args)) return args
  } catch {}
  throw invalidInput(`The tool's arguments must be one JSON object, e.g. '{"name":"value"}'`)
}

const [name = "", ...args] = process.argv.slice(2)
try {
  if (["", "help", "--help", "-h"].includes(name)) console.log(usage())
  else if (!Object.hasOwn(commands, name)) {
    throw invalidInput(`There is no command "${name}". A tool is called with: pelmor call ${name}\n\n${usage()}`)
  } else if (!(await commands[name]!(args))) process.exitCode = 1
} catch (error) {
  console.error(`pelmor: ${(error as Error).message}`)
  process.exitCode = 1
}
