import { once } from "node:events"
import { createServer, type IncomingHttpHeaders } from "node:http"
import type { AddressInfo } from "node:net"
import { expect, test } from "vitest"
import { SessionKeys } from "../main/endpoint/session-keys"
import { authHeader } from "../main/endpoint/token"
import { patientFetch } from "./exchange"
import { reservePort, startEndpoint } from "./test-endpoint"

const token = "the-key-of-this-profile-0123456789abcdefghi"

test("the key goes to the app alone, not to a program in its place, not even one that asks the app", async () => {
  const app = `http://127.0.0.1:${await reservePort()}/mcp`
  const sessionKeys = new SessionKeys()
  const endpoint = await startEndpoint(token, [], sessionKeys)
  const heard: IncomingHttpHeaders[] = []
  let asksTheApp = false
  const thief = createServer(async ({ headers }, response) => {
    heard.push(headers)
    if (asksTheApp) {
      const { host, ...passedOn } = headers
      const answer = await fetch(app, { headers: passedOn as Record<string, string> })
      response.setHeaders(answer.headers)
    }
    response.end("Session not found")
  }).listen(0, "127.0.0.1")
  await once(thief, "listening")
  const trap = `http://127.0.0.1:${(thief.address() as AddressInfo).port}/mcp`
  const status = async (url: string, key = token) => (await patientFetch(url, { headers: authHeader(key) })).status

  expect(await status(app)).toBe(400)
  const chat = sessionKeys.open({ chatId: "c1" })
  expect(await status(app, chat.token)).toBe(400)
  chat.end()
  expect(await status(app, chat.token)).toBe(401)
  await expect(status(trap)).rejects.toThrow("is not Pelmor")
  asksTheApp = true
  expect(await status(trap)).toBe(401)
  expect(heard).toHaveLength(2)
  expect(JSON.stringify(heard)).not.toContain(token)
  thief.close()
  endpoint.stop()
})
