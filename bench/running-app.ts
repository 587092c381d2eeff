// The built app as a process of its own, reached as agents reach it.
import { spawn } from "node:child_process"
import { once } from "node:events"
import { mkdtemp, rm } from "node:fs/promises"
import { createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setTimeout as sleep } from "node:timers/promises"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js"
import { authHeader, readMcpToken } from "../src/main/endpoint/token"

export interface RunningApp {
  pid: number
  /** The person's own folder, as the app sees it. */
  home: string
  /** The first agent. */
  client: Client
  /**
   * Makes a further client with each call, for measuring several agents on one app.
   */
  connect(): Promise<Client>
  /**
   * Resolves when the process has ended and its home is deleted, so nothing in `home` can be read
   * afterwards.
   */
  stop(): Promise<void>
}

/** Starts it as `./start` does, with these arguments, and waits until it answers. */
export async function startApp(...args: string[]): Promise<RunningApp> {
  const home = await mkdtemp(join(tmpdir(), "pelmor-bench-"))
  const port = await freePort()
  const profile = join(home, "profile")
  // Home, profile and port are all new, which keeps a run apart from the person's own app and its
  // data.
  const env = { ...process.env, HOME: home, PELMOR_USER_DATA: profile, PELMOR_MCP_PORT: `${port}` }
  // The path is relative to the working directory, and the app's output is dropped.
  const app = spawn(process.execPath, ["--enable-source-maps", "dist/main.js", ...args], { env, stdio: "ignore" })

  async function connect(): Promise<Client> {
    const client = new Client({ name: "bench", version: "1" })
    // Read anew on each attempt: the profile starts out empty, so an early attempt may come before
    // there is a token.
    const requestInit = { headers: authHeader(readMcpToken(profile) ?? "") }
    await client.connect(new StreamableHTTPClientTransport(new URL(`http://127.0.0.1:${port}/mcp`), { requestInit }))
    return client
  }

  return {
    pid: app.pid!,
    home,
    client: await untilItAnswers(connect),
    connect,
    async stop() {
      app.kill()
      // Deleting waits for the exit, as a running app could still write into the folder.
      await once(app, "exit")
      await rm(home, { recursive: true, force: true })
    },
  }
}

/**
 * Any error counts as not ready yet and leads to another attempt 200 ms later.
 */
async function untilItAnswers(connect: () => Promise<Client>): Promise<Client> {
  for (;;) {
    try {
      return await connect()
    } catch {
      await sleep(200)
    }
  }
}

async function freePort(): Promise<number> {
  // Port 0 lets the system choose a free one. The server closes again so that the app can take
  // that number.
  const server = createServer().listen(0, "127.0.0.1")
  await once(server, "listening")
  const { port } = server.address() as { port: number }
  server.close()
  return port
}
