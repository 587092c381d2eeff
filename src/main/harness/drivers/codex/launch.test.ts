/*
 * Checks that codexMcpServer chooses exactly one way to the app's tools by what config.toml holds:
 * the address if its entry names no command, or there is none, and the variables if it does.
 */
import { mkdtemp, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { expect, onTestFinished, test } from "vitest"
import { codexMcpServer } from "./launch"

test.each([
  ["", "url="],
  ['[mcp_servers.pelmor]\nurl = "http://127.0.0.1:1"\n', "url="],
  ['[mcp_servers.pelmor]\ncommand = "/home/ana/.local/bin/pelmor"\nargs = ["mcp"]\n', "env_vars="],
])("with the configuration %j the app's tools come by %s", async (config, way) => {
  const home = await mkdtemp(join(tmpdir(), "pelmor-codex-"))
  onTestFinished(() => rm(home, { recursive: true }))
  await writeFile(join(home, "config.toml"), config)
  // With CODEX_HOME set, the temporary folder is read and not the person's own configuration.
  const env = { env: { CODEX_HOME: home }, extraDirs: [] }
  const settings = await codexMcpServer({ mcpUrl: "http://127.0.0.1:9/mcp", env })
  // Codex refuses a server with both.
  const ways = settings.filter((setting) => /\.(url|env_vars)=/.test(setting))
  expect(ways).toEqual([expect.stringContaining(`mcp_servers.pelmor.${way}`)])
})
