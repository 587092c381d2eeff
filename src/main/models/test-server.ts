import { createServer, type ServerResponse } from "node:http"
import type { AddressInfo } from "node:net"
import { onTestFinished } from "vitest"

/** How a server of models behaves, and worse. */
export interface Behaviour {
  /** Hangs up after so many bytes of a reply. */
  cutAfter?: number
  ignoresRanges?: boolean
  /** Answers a request for the rest with the start. */
  sendsOtherRange?: boolean
  status?: number
  /** What it sends in place of a file, and of any part of it. */
  sends?: Uint8Array
  /** Doesn't say how much it sends. */
  hidesLength?: boolean
  type?: string
}

/** Serves files on this machine until the test ends; `behaves` is changed in between. */
export async function serveModels(files: Record<string, Uint8Array>) {
  const asked: string[] = []
  const server = { asked, behaves: {} as Behaviour, address: "" }
  const http = createServer((request, response) => {
    const [name = ""] = request.url!.slice(1).split("?")
    const { range } = request.headers
    asked.push(range ? `${name} ${range}` : name)
    const { status, sends = files[name], ignoresRanges, sendsOtherRange, cutAfter, hidesLength, type } = server.behaves
    if (status || !sends) return response.writeHead(status ?? 404).end("Not here.")
    const from = ignoresRanges || server.behaves.sends ? 0 : Number(/^bytes=(\d+)-$/.exec(range ?? "")?.[1] ?? 0)
    const start = sendsOtherRange ? 0 : from
    const body = sends.subarray(start)
    response.writeHead(from > 0 ? 206 : 200, {
      ...(!hidesLength && { "content-length": body.length }),
      ...(type && { "content-type": type }),
      ...(from > 0 && { "content-range": `bytes ${start}-${sends.length - 1}/${sends.length}` }),
    })
    send(response, body, cutAfter)
  })
  await new Promise<void>((listening) => http.listen(0, "127.0.0.1", listening))
  server.address = `http://127.0.0.1:${(http.address() as AddressInfo).port}`
  onTestFinished(() => {
    http.closeAllConnections()
    http.close()
  })
  return server
}

function send(response: ServerResponse, body: Uint8Array, cutAfter = Number.POSITIVE_INFINITY): void {
  if (body.length <= cutAfter) response.end(body)
  else response.write(body.subarray(0, cutAfter), () => response.destroy())
}
