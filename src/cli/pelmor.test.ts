import { execFile } from "node:child_process"
import { mkdir, mkdtemp, readFile, realpath, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join, resolve } from "node:path"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { StdioClientTransport } from "@modelcontextprotocol/sdk/client/stdio.js"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { z } from "zod"
import { tool } from "../main/calls/tool"
import { ensureMcpToken } from "../main/endpoint/token"
import { reservePort, startEndpoint } from "./test-endpoint"

// The built command and the built app, in a home folder of their own.

let home: string
let env: Record<string, string>

beforeAll(async () => {
  home = await realpath(await mkdtemp(join(tmpdir(), "pelmor-home-")))
  const { PATH = "" } = process.env
  env = { PATH, HOME: home, PELMOR_MCP_PORT: await reservePort(), PELMOR_NO_SHELL_PATH: "1" }
})
afterAll(() => rm(home, { recursive: true, force: true, maxRetries: 5 }))

interface Printed {
  code: number
  out: string
  errors: string
}

function pelmor(...args: string[]): Promise<Printed> {
  return new Promise((done) => {
    execFile(process.execPath, [resolve("dist/pelmor.js"), ...args], { env, cwd: home }, (error, out, errors) =>
      done({ code: Number(error?.code ?? 0), out, errors }),
    )
  })
}

test("an agent finds the app by its command, starts it, and goes on when it crashes", async () => {
  expect((await pelmor("install")).out).toMatch(/^No agent program was found on this machine, so nothing was changed./)
  await mkdir(join(home, ".cursor"))
  expect(await pelmor("install")).toMatchObject({ code: 0, out: expect.stringMatching(/^Cursor: added to .*\n$/) })
  const { mcpServers } = JSON.parse(await readFile(join(home, ".cursor/mcp.json"), "utf8"))
  const client = new Client({ name: "agent", version: "1" })
  await client.connect(new StdioClientTransport({ ...mcpServers.pelmor, env, stderr: "ignore" }))
  expect(client.getServerVersion()).toMatchObject({ name: "pelmor" })

  const run = join(home, ".config/Pelmor/logs/running.json")
  const pid = async (): Promise<number> => JSON.parse(await readFile(run, "utf8")).pid
  const crashed = await pid()
  process.kill(crashed, "SIGKILL")
  expect((await client.listTools()).tools).toBeInstanceOf(Array)
  expect(await pid()).not.toBe(crashed)
  const { running, problem, installed } = JSON.parse((await pelmor("status")).out)
  expect({ running, problem, ...installed.cursor }).toEqual({ running: true, detected: true, connected: true })

  await client.close()
  process.kill(await pid(), "SIGTERM")
  await vi.waitFor(async () => await expect(pid()).rejects.toThrow())
  expect(await pelmor("uninstall")).toMatchObject({ code: 0, out: "Cursor: removed\n" })
})

test("a person opens a folder and calls a tool", async () => {
  const open = tool({
    name: "open",
    title: "",
    description: "",
    input: { dir: z.string(), show: z.boolean() },
    run: async (args) => args,
  })
  const userData = join(home, ".config/Pelmor")
  const mcp = await startEndpoint(ensureMcpToken(userData), [open])
  try {
    const film = JSON.stringify({ dir: join(home, "film"), show: true })
    expect(await pelmor("open", "film")).toEqual({ code: 0, out: `${film}\n`, errors: "" })
    expect(await pelmor("call", "open", film)).toEqual({ code: 0, out: `${film}\n`, errors: "" })
    expect(await pelmor("call", "open", '{"dir": 1}')).toEqual({
      code: 1,
      out: "",
      errors: expect.stringContaining("dir has another form"),
    })
    expect(await pelmor("capture", "{}")).toMatchObject({
      code: 1,
      out: "",
      errors: expect.stringContaining("call capture"),
    })
    expect(await pelmor("call", "open", "film")).toMatchObject({
      code: 1,
      errors: expect.stringMatching(/^pelmor: The/),
    })
    expect(mcp.sessionCount).toBe(0)
    env.PELMOR_CHAT = "1"
    expect(await pelmor("call", "open", film)).toMatchObject({ code: 1, errors: expect.stringContaining("Use those") })
    delete env.PELMOR_CHAT

    await writeFile(join(userData, "mcp-token"), "another-key-0123456789abcdefghijklmnopqrs")
    const { running, problem } = JSON.parse((await pelmor("status")).out)
    expect({ running, problem }).toEqual({
      running: false,
      problem: expect.stringMatching(/^Pelmor at .* refused the key/),
    })
    expect(await pelmor("open")).toEqual({ code: 1, out: "", errors: `pelmor: ${problem}\n` })
  } finally {
    mcp.stop()
  }
})

test("a call whose app has gone ends at once", async () => {
  const quit = tool({
    name: "quit",
    title: "",
    description: "",
    input: {},
    async run() {
      // By now the answer has begun.
      setTimeout(() => mcp.stop(), 200)
      return new Promise<never>(() => {})
    },
  })
  const mcp = await startEndpoint(ensureMcpToken(join(home, ".config/Pelmor")), [quit])
  expect(await pelmor("call", "quit")).toMatchObject({
    code: 1,
    errors: expect.stringMatching(/^pelmor: Pelmor stopped before this call finished/),
  })
})

test("a program that can't be connected fails the command, and the others are connected", async () => {
  await mkdir(join(home, ".gemini"))
  await writeFile(join(home, ".gemini/settings.json"), "{ oops")
  const { code, out } = await pelmor("install", "--http")
  expect(code).toBe(1)
  expect(out).toMatch(/^Cursor: added to .*\ngemini: failed — .*settings.json is not valid JSON; fix .*\n$/)
  expect(await pelmor("install", "emacs")).toMatchObject({
    code: 1,
    errors: expect.stringMatching(/^pelmor: Unknown target emacs; one of claude, .*, all\n$/),
  })
})

test("an app that can't start says so at once", async () => {
  env.PELMOR_APP_BIN = process.execPath
  env.PELMOR_APP_ARGS = JSON.stringify(["-e", "process.exit(3)", "--"])
  expect(await pelmor("open")).toMatchObject({
    code: 1,
    errors: expect.stringContaining("ended while it was starting"),
  })
  env.PELMOR_APP_BIN = join(home, "nothing")
  expect(await pelmor("open")).toMatchObject({ code: 1, errors: expect.stringContaining("could not be started") })
})
