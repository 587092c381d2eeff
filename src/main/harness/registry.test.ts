import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { dirname, join } from "node:path"
import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { claudeModels } from "./probes/claude"
import { geminiHasCredentials } from "./probes/gemini"
import { opencodeModels } from "./probes/opencode"
import { HarnessRegistry } from "./registry"

let home: string
const write = async (path: string, text: string) => {
  await mkdir(dirname(join(home, path)), { recursive: true })
  await writeFile(join(home, path), text)
  return join(home, path)
}

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "pelmor-registry-"))
  vi.stubEnv("PELMOR_NO_SHELL_PATH", "1")
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await rm(home, { recursive: true })
})

test("a program is looked at once a minute, and its troubles are told in words", async () => {
  const asked = join(home, "asked")
  const codex = await write(
    "codex",
    `#!/bin/sh
echo "$1" >> ${asked}
case "$1" in --version) echo "codex-cli 0.177.4" ;; login) echo "Not logged in" ;; *) exit 1 ;; esac`,
  )
  await chmod(codex, 0o755)
  vi.stubEnv("PELMOR_CODEX_PATH", codex)
  const told = vi.fn()
  const registry = new HarnessRegistry(told)
  const [first, second] = await Promise.all([registry.probe("codex"), registry.probe("codex", true)])
  expect(first).toBe(second)
  const detail = "Run `codex login` in a terminal"
  expect(first).toMatchObject({ status: "signed-out", detail, version: "0.177.4", path: codex, mode: "two-way" })
  expect(await registry.probe("codex")).toBe(first)
  const once = ["--version", "app-server", "login"]
  expect((await readFile(asked, "utf8")).trim().split("\n")).toEqual(once)
  registry.invalidate("codex")
  await registry.probe("codex")
  expect((await readFile(asked, "utf8")).trim().split("\n")).toEqual([...once, ...once])
  expect(registry.list().map(({ id }) => id)).toEqual(["claude", "opencode", "codex", "cursor", "gemini"])
})

test("the fallback serves where only it is wanted and there is one", () => {
  const registry = new HarnessRegistry()
  const ids = (id: "claude" | "cursor") => registry.drivers(id).map((driver) => driver.id)
  expect(ids("claude")).toEqual(["claude-stream", "oneshot:claude"])
  vi.stubEnv("PELMOR_AGENT_DRIVER", "oneshot")
  expect([ids("claude"), ids("cursor")]).toEqual([["oneshot:claude"], ["acp:cursor"]])
})

test.each<[string, Record<string, string>, Record<string, string>, boolean]>([
  ["nothing", {}, {}, false],
  ["a key in the environment", {}, { GEMINI_API_KEY: "k" }, true],
  ["a file with a key", { ".env": "# mine\nexport GEMINI_API_KEY='k' # new" }, {}, true],
  ["its own file before that", { ".env": "GEMINI_API_KEY=k", ".gemini/.env": "GEMINI_API_KEY=" }, {}, false],
  ["a cloud project", { ".gemini/.env": 'GOOGLE_GENAI_USE_VERTEXAI="TRUE"' }, {}, true],
  [
    "a cloud project that is off here",
    { ".env": "GOOGLE_GENAI_USE_VERTEXAI=true" },
    { GOOGLE_GENAI_USE_VERTEXAI: "0" },
    false,
  ],
  ["a chosen way", { ".gemini/settings.json": '{"security":{"auth":{"selectedType":"vertex-ai"}}}' }, {}, true],
  ["an account never signed in to", { ".gemini/settings.json": '{"selectedAuthType":"oauth-personal"}' }, {}, false],
  ["an account", { ".gemini/oauth_creds.json": "{}" }, {}, true],
])("Gemini CLI with %s can start: %j %j", async (_name, files, env, can) => {
  for (const [path, text] of Object.entries(files)) await write(path, text)
  expect(await geminiHasCredentials(env, home)).toBe(can)
})

test("models are read from what the programs list", () => {
  const rows = [{ value: "default", displayName: "Default" }, { value: "opus" }, { value: "opus" }]
  const models = [
    { id: "default", label: "Default" },
    { id: "opus", label: "opus" },
  ]
  expect(claudeModels(rows)).toEqual({ models, defaultModel: "default" })
  expect(opencodeModels("Models\n\n opencode/big-pickle\nsome words\n").map(({ id }) => id)).toEqual([
    "opencode/big-pickle",
  ])
})
