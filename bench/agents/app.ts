import { type ChildProcess, spawn } from "node:child_process"
import { once } from "node:events"
import { createServer } from "node:net"
import { setTimeout as sleep } from "node:timers/promises"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js"
import { authHeader, readMcpToken } from "../../src/main/endpoint/token"

/** A hidden Pelmor with a film in this folder. */
export async function startApp(profile: string, film: string) {
  const free = createServer().listen(0, "127.0.0.1")
  await once(free, "listening")
  const { port } = free.address() as { port: number }
  free.close()
  const url = `http://127.0.0.1:${port}/mcp`
  let app: ChildProcess

  async function connect(): Promise<Client> {
    for (;;) {
      const client = new Client({ name: "trial", version: "1" })
      const requestInit = { headers: authHeader(readMcpToken(profile) ?? "") }
      try {
        await client.connect(new StreamableHTTPClientTransport(new URL(url), { requestInit }))
        return client
      } catch {
        await sleep(200)
      }
    }
  }

  const call = async (name: string, args: object) => {
    const client = await connect()
    const result = await client.callTool({ name, arguments: { ...args } })
    await client.close()
    return result.structuredContent as Record<string, unknown>
  }

  const start = async () => {
    const env = { ...process.env, HOME: profile, PELMOR_USER_DATA: profile, PELMOR_MCP_PORT: `${port}` }
    app = spawn(process.execPath, ["dist/main.js", "--hidden"], { env, stdio: "ignore" })
    return String((await call("open", { dir: film })).id)
  }
  const stop = async () => {
    app.kill()
    await once(app, "exit")
  }

  const projectId = await start()
  return {
    url,
    projectId,
    token: readMcpToken(profile)!,
    stop,
    restart: async () => {
      await stop()
      await start()
    },
    compiles: async () => !(await call("context", { projectId })).compileError,
  }
}
