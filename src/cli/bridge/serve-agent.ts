import { StdioServerTransport } from "@modelcontextprotocol/sdk/server/stdio.js"
import { mcpUrl } from "../../main/endpoint/address"
import { MAX_BODY_BYTES } from "../../main/mcp/body"
import { appEnv } from "../../shared/env"
import { ensureApp, keyHeaders } from "../running-app"
import { agentProcess, parentAlive } from "./agent"
import { Bridge } from "./bridge"

const PARENT_CHECK_MS = 5000

/** Bridges the agent that started this process to the app, until the agent leaves. */
export async function serveAgent(): Promise<void> {
  const log = (line: string) => void process.stderr.write(`${line}\n`)
  // What is too large is for the endpoint to refuse, with its reason; the pipe would only end.
  const stdio = new StdioServerTransport(process.stdin, process.stdout, { maxBufferSize: 4 * MAX_BODY_BYTES })
  const bridge = new Bridge({
    stdio,
    url: `${mcpUrl()}?client=${encodeURIComponent(appEnv("CLIENT") ?? "external")}`,
    headers: keyHeaders,
    ensureApp,
    log,
  })

  let isLeaving = false
  const leave = async () => {
    if (isLeaving) return
    isLeaving = true
    await bridge.shutdown()
    process.exit(0)
  }
  stdio.onclose = leave
  process.stdin.on("end", leave)
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"] as const) process.on(signal, leave)
  // An agent that is gone reads nothing more; one that only closed the log is still there.
  process.stdout.on("error", leave)
  process.stderr.on("error", () => {})
  await bridge.start()

  const parent = process.ppid
  const watched = { parent, agent: await agentProcess(parent) }
  setInterval(() => {
    if (parentAlive(watched)) return
    log("[pelmor] the agent that started this bridge is gone; exiting")
    leave()
  }, PARENT_CHECK_MS).unref()
}
