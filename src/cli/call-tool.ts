import { setTimeout as sleep } from "node:timers/promises"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js"
import type { FetchLike } from "@modelcontextprotocol/sdk/shared/transport.js"
import { mcpUrl } from "../main/endpoint/address"
import { Failure } from "../shared/failure"
import { LOST_MID_CALL, SETTLE_MS } from "./bridge/bridge"
import { exchange } from "./exchange"
import { ensureApp, keyHeaders } from "./running-app"

/** The longest that a timer can be. An export may take a day, and who waits hears at once when the app is gone. */
const CALL_WITHIN_MS = 2 ** 31 - 1

export interface Answer {
  texts: string[]
  failed: boolean
}

/** Calls one tool of the app, which is started when needed; gives the texts of its answer. */
export async function callTool(
  name: string,
  args: Record<string, unknown>,
  onProgress?: (done: number, message: string) => void,
): Promise<Answer> {
  await ensureApp()
  const client = new Client({ name: "pelmor-cli", version: "0.1.0" })
  let lose = (_why: Failure) => {}
  const lost = new Promise<never>((_resolve, reject) => {
    lose = reject
  })
  lost.catch(() => {})
  // The client would wait for an app that has gone until the call's time is over.
  const fetch: FetchLike = async (url, init) => {
    const { response, ended } = await exchange(url, init)
    if (init?.method === "POST" && JSON.parse(String(init.body)).method === "tools/call") {
      const settled = ended.then(() => sleep(SETTLE_MS, undefined, { ref: false }))
      void settled.then(() => lose(new Failure("unavailable", LOST_MID_CALL)))
    }
    return response
  }
  const transport = new StreamableHTTPClientTransport(new URL(`${mcpUrl()}?client=cli`), {
    requestInit: { headers: keyHeaders() },
    fetch,
  })
  await client.connect(transport)
  try {
    const call = client.callTool({ name, arguments: args }, undefined, {
      timeout: CALL_WITHIN_MS,
      ...(onProgress && { onprogress: ({ progress, message = "" }) => onProgress(progress, message) }),
    })
    const result = await Promise.race([call, lost])
    const parts = result.content as { type: string; text: string }[]
    return {
      texts: parts.filter(({ type }) => type === "text").map(({ text }) => text),
      failed: result.isError === true,
    }
  } finally {
    await transport.terminateSession().catch(() => {})
    await client.close()
  }
}
