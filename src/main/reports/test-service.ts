import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { buffer } from "node:stream/consumers"
import { gunzipSync } from "node:zlib"

/** What a client sent at once: an event, and what is attached to it. */
export type Received = { type: string; text: string }[]

/** Receives reports as the crash-report service does: lines of JSON, each item behind a line that tells its length. */
export async function startReportService() {
  const received: Received[] = []
  const state = { status: 200 }
  const server = createServer(async (request, response) => {
    const sent = await buffer(request)
    const bytes = request.headers["content-encoding"] === "gzip" ? gunzipSync(sent) : sent
    if (state.status === 200) received.push(itemsOf(bytes))
    response.writeHead(state.status, { "content-type": "application/json" }).end("{}")
  })
  await new Promise<void>((done) => server.listen(0, "127.0.0.1", done))
  const { port } = server.address() as AddressInfo
  return {
    /** Where clients send to. */
    address: `http://${"0".repeat(32)}@127.0.0.1:${port}/1`,
    received,
    /** What it answers from now on. */
    answer(status: number) {
      state.status = status
    },
    close: () => new Promise((done) => server.close(done).closeAllConnections()),
  }
}

function itemsOf(bytes: Buffer): Received {
  const items: Received = []
  // The first line is about all of them.
  let at = bytes.indexOf(10) + 1
  while (at > 0 && at < bytes.length) {
    const end = bytes.indexOf(10, at)
    const { type, length } = JSON.parse(bytes.toString("utf8", at, end))
    const close = length === undefined ? bytes.indexOf(10, end + 1) : end + 1 + length
    items.push({ type, text: bytes.toString("utf8", end + 1, close < 0 ? bytes.length : close) })
    at = close < 0 ? bytes.length : close + 1
  }
  return items
}
