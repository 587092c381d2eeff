import { subscribe } from "node:diagnostics_channel"
import type { SystemProxy } from "../shell/shell"
import { log } from "./log/log"

// Everything that leaves this machine goes through the proxy that the person has set: what the app asks for itself, and
// what the programs ask for that it starts. Those read it from their environment, and so does the app.

/** Someone who moves to another network goes on without a new start. */
const FRESH_MS = 30_000
/** Agents reach the app itself there. */
const THIS_MACHINE = ["localhost", "127.0.0.1", "::1", "[::1]"]

/** Marks what comes from the settings: the app starts again with the environment that it had, and so from its terminals. */
const FROM_SETTINGS = "PELMOR_PROXY_FROM_SETTINGS"

/** Follows the environment that the app was started in, or else the system's settings, which `read` gives. */
export async function followProxy(read: () => Promise<SystemProxy | undefined>): Promise<void> {
  const own = fromEnvironment()
  if (own) return use(own)

  let readAt = Number.NEGATIVE_INFINITY
  let known = process.env[FROM_SETTINGS] ? "" : "undefined"
  const look = async () => {
    readAt = performance.now()
    const proxy = await read()
    if (JSON.stringify(proxy) === known) return
    known = `${JSON.stringify(proxy)}`
    process.env[FROM_SETTINGS] = "1"
    await use(proxy ?? { direct: [] })
  }
  subscribe("undici:request:create", () => {
    if (performance.now() - readAt > FRESH_MS) void look()
  })
  await look()
}

function fromEnvironment(): SystemProxy | undefined {
  if (process.env[FROM_SETTINGS]) return undefined
  const value = (name: string) =>
    process.env[`${name}_proxy`] || process.env[`${name.toUpperCase()}_PROXY`] || undefined
  const proxy = { http: value("http"), https: value("https"), all: value("all") }
  return Object.values(proxy).some(Boolean) ? { ...proxy, direct: value("no")?.split(/[,\s]+/) ?? [] } : undefined
}

/** Set once anything has gone through a proxy: until then nothing has to load for it. */
let isFollowed = false

async function use({ http, https, all, direct }: SystemProxy): Promise<void> {
  const hosts = [...new Set([...direct.filter(Boolean), ...THIS_MACHINE])].join(",")
  const isSet = http || https || all
  const values = { http: address(http), https: address(https), all: address(all), no: isSet && hosts }
  for (const [name, value] of Object.entries(values)) {
    for (const variable of [`${name}_proxy`, `${name.toUpperCase()}_PROXY`]) {
      if (value) process.env[variable] = value
      else delete process.env[variable]
    }
  }
  if (!isSet && !isFollowed) return
  isFollowed = true
  const { EnvHttpProxyAgent, setGlobalDispatcher } = await import("undici")
  try {
    // Names of hosts always go to the proxy here, which others write as "socks5h".
    const [httpProxy = "", httpsProxy = ""] = [values.http, values.https].map((own) =>
      (own ?? values.all)?.replace(/^socks5h:/i, "socks5:"),
    )
    setGlobalDispatcher(new EnvHttpProxyAgent({ httpProxy, httpsProxy, proxyTunnel: false }))
    log("info", isSet ? "[proxy] what goes out takes the system's proxy" : "[proxy] what goes out takes no proxy")
  } catch (error) {
    log("warn", `[proxy] the system's proxy can't be used: ${(error as Error).message}`)
  }
}

/** Many write it as `proxy.lan:3128`. */
const address = (proxy?: string) => (proxy && !proxy.includes("://") ? `http://${proxy}` : proxy)
