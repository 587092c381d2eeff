// What a person copies to connect an agent by hand. It comes from the table that connecting writes from, so both agree.

import { formatOf, formats } from "./config/config-file"
import { pathIn } from "./integrations"
import { quoteForShell, shimPath } from "./shim"
import { type Target, targets } from "./targets"

interface ManualSetup {
  target: string
  label: string
  file: string
  format: "json" | "toml"
  snippet: string
  /** What does the same in a terminal. */
  command?: string
}

/** One record for each agent program, and one for any other. */
export async function manualSetup(shim = shimPath()): Promise<ManualSetup[]> {
  const known = Object.entries(targets()).map(async ([name, target]): Promise<ManualSetup> => {
    const { label, file } = target
    const format = formatOf(file)
    const command = name === "claude" ? `claude mcp add --scope user pelmor -- ${quoted(shim)} mcp` : undefined
    return { target: name, label, file, format, snippet: await snippet(target, shim), command }
  })
  const other = { target: "other", label: "Other Agent", file: "", format: "json" } as const
  return [...(await Promise.all(known)), { ...other, snippet: await snippet(targets().cursor!, shim) }]
}

async function snippet(target: Target, shim: string): Promise<string> {
  return (await formats[formatOf(target.file)].write("", pathIn(target), target.entry(shim))).trimEnd()
}

/** What a person tells any agent, so that it connects itself. */
export const agentPrompt = (shim = shimPath()) => `\
Add the Pelmor MCP server to your MCP configuration, at user (global) level so it works in every project.

It is a local stdio server:
- name: pelmor
- command: ${shim}
- args: ["mcp"]

It needs no URL, environment variables or API key: the command authenticates with the Pelmor app on this computer \
itself, and starts the app if it is not running.
Use the command path exactly as written, not a bare \`pelmor\`, because apps started from the Dock or Start menu may \
not have its folder on PATH.
Keep every other server and setting in the file as it is.

Then tell me which file you changed and how to reload you so the server loads. After the reload, call the pelmor \
whoami tool to check the connection.`

function quoted(path: string): string {
  if (process.platform === "win32") return /^[\w@%+=:,./\\-]+$/.test(path) ? path : `"${path}"`
  return /^[\w@%+=:,./-]+$/.test(path) ? path : quoteForShell(path)
}
