/*
 * Runs `followProxy` against three local servers, two of them acting as proxies, and tells from
 * their answers and from `asked` which way a request went. Names like films.test resolve nowhere,
 * so an answer proves that a proxy was used, and a rejected fetch that none was. The tests share
 * the process's environment, which is reset before each.
 */
import { spawnSync } from "node:child_process"
import { createServer, type Server } from "node:http"
import type { AddressInfo } from "node:net"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import type { SystemProxy } from "../shell/shell"
import { hostEnv } from "./programs/host-env"
import { followProxy } from "./proxy"

const servers: Server[] = []
const asked: string[] = []

/** Notes what it is asked for, and says who it is. */
async function serve(name: string): Promise<string> {
  const server = createServer(({ url, headers }, answer) => {
    asked.push(`${name} ${url} ${headers["proxy-authorization"] ?? ""}`.trim())
    answer.end(name)
  }).listen(0, "127.0.0.1")
  servers.push(server)
  await new Promise((resolve) => server.once("listening", resolve))
  return `127.0.0.1:${(server.address() as AddressInfo).port}`
}

let here: string
let proxy: string
let other: string
beforeAll(async () => {
  here = await serve("here")
  proxy = await serve("proxy")
  other = await serve("other")
})
beforeEach(() => {
  asked.length = 0
  // `followProxy` sets this past the stubs. Left over from an earlier test, it would have
  // HTTP_PROXY ignored and the settings read instead.
  vi.stubEnv("PELMOR_PROXY_FROM_SETTINGS", undefined)
  for (const name of ["http", "https", "all", "no"]) {
    vi.stubEnv(`${name}_proxy`, undefined)
    vi.stubEnv(`${name.toUpperCase()}_PROXY`, undefined)
  }
})
afterAll(() => {
  vi.unstubAllEnvs()
  for (const server of servers) server.close()
})

const ask = async (address: string) => (await fetch(address)).text()

test("requests and programs go through the system's proxy, also after it changed; this machine is reached directly", async () => {
  let set: SystemProxy | undefined = { http: `http://me:a%40b@${proxy}`, direct: [".lan"] }
  const clock = vi.spyOn(performance, "now")
  await followProxy(async () => set)
  expect([await ask("http://films.test/a"), await ask(`http://${here}/b`)]).toEqual(["proxy", "here"])
  // A proxy is sent the whole URL, a server reached directly only the path. The password `a%40b`
  // arrives decoded, as `a@b`.
  expect(asked).toEqual([`proxy http://films.test/a Basic ${btoa("me:a@b")}`, "here /b"])
  await expect(ask("http://films.lan/")).rejects.toThrow()

  const { env } = await hostEnv()
  const child = spawnSync("/bin/sh", ["-c", "echo $http_proxy $HTTP_PROXY $NO_PROXY"], { env, encoding: "utf8" })
  const all = `http://me:a%40b@${proxy}`
  expect(child.stdout).toBe(`${all} ${all} .lan,localhost,127.0.0.1,::1,[::1]\n`)

  // The app started anew from here.
  const again = vi.fn(async () => set)
  // The proxy variables are set by now, but the mark beside them has the settings read again.
  await followProxy(again)
  expect(again).toHaveBeenCalledOnce()

  set = { http: other, direct: [] }
  // 60 seconds exceed the 30 that settings stay fresh. The next request sets off the new reading
  // without waiting for it, so it may still take the old proxy; hence the repeated asking below.
  clock.mockReturnValue(performance.now() + 60_000)
  await ask("http://films.test/")
  await vi.waitFor(async () => expect(await ask("http://films.test/")).toBe("other"))
  set = undefined
  clock.mockReturnValue(performance.now() + 60_000)
  await ask("http://films.test/")
  await vi.waitFor(() => expect(process.env.http_proxy).toBeUndefined())
  await expect(ask("http://films.test/")).rejects.toThrow()
  clock.mockRestore()
})

test("the environment comes before the system's settings", async () => {
  vi.stubEnv("HTTP_PROXY", proxy)
  const read = vi.fn()
  await followProxy(read)
  expect([await ask("http://films.test/"), await ask(`http://${here}/`)]).toEqual(["proxy", "here"])
  expect(read).not.toHaveBeenCalled()
})
