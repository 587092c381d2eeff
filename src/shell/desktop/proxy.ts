import type { SystemProxy } from "../shell"

// How each desktop writes down the proxy that its user has set. A script that chooses one for each address is not run.

/** From what `gsettings list-recursively` prints: a schema, a key and a value on each line. */
export function gnomeProxy(printed: string): SystemProxy | undefined {
  const values = new Map<string, string>()
  for (const line of printed.split("\n")) {
    const [, schema, key, value] = /^org\.gnome\.system\.proxy\.?(\S*) (\S+) (.*)$/.exec(line) ?? []
    if (key) values.set(`${schema} ${key}`, value!)
  }
  if (texts(values.get(" mode"))[0] !== "manual") return undefined
  const text = (key: string) => texts(values.get(key))[0] ?? ""
  const hasUser = values.get("http use-authentication") === "true"
  const user = hasUser
    ? `${["user", "password"].map((part) => encodeURIComponent(text(`http authentication-${part}`))).join(":")}@`
    : ""
  const address = (kind: string, scheme = "http", who = user) =>
    text(`${kind} host`) ? `${scheme}://${who}${text(`${kind} host`)}:${values.get(`${kind} port`)}` : undefined
  return proxy(
    { http: address("http"), https: address("https"), all: address("socks", "socks5", "") },
    texts(values.get(" ignore-hosts")),
  )
}

/** The texts in a value such as `['localhost', "it's"]`. */
function texts(value = ""): string[] {
  const found = value.matchAll(/'((?:[^'\\]|\\.)*)'|"((?:[^"\\]|\\.)*)"/g)
  return [...found].map(([, single, double]) => (single ?? double!).replace(/\\(.)/g, "$1"))
}

/** From the file `kioslaverc`, where an address may part its port by a space. */
export function kdeProxy(file: string): SystemProxy | undefined {
  const [, section = ""] = /^\[SystemProxy Settings\][^\n]*\n((?:(?!\[).*\n?)*)/m.exec(file) ?? []
  const value = (key: string) => new RegExp(`^${key}=(.*)$`, "m").exec(section)?.[1]?.trim().replace(/ +/, ":")
  if (value("ProxyType") !== "1") return undefined
  const socks = value("socksProxy")?.replace(/^(?:socks:\/\/)?(?=.)/, "socks5://")
  const direct = /^NoProxyFor=(.*)$/m.exec(section)?.[1]?.split(/[,\s]+/)
  return proxy({ http: value("httpProxy"), https: value("httpsProxy"), all: socks }, direct)
}

/** From what `scutil --proxy` prints. */
export function macProxy(printed: string): SystemProxy | undefined {
  const value = (key: string) => new RegExp(`^\\s*${key} : (.*)$`, "m").exec(printed)?.[1]
  const address = (kind: string, scheme: string) =>
    value(`${kind}Enable`) === "1" ? `${scheme}://${value(`${kind}Proxy`)}:${value(`${kind}Port`)}` : undefined
  const [, exceptions = ""] = /ExceptionsList : <array> \{([^}]*)\}/.exec(printed) ?? []
  return proxy(
    { http: address("HTTP", "http"), https: address("HTTPS", "http"), all: address("SOCKS", "socks5") },
    [...exceptions.matchAll(/\d+ : (\S+)/g)].map(([, host]) => host!),
  )
}

/** From the values of the registry: one address for all, or `http=proxy:80;https=proxy:443`. */
export function windowsProxy(printed: string): SystemProxy | undefined {
  const { ProxyEnable, ProxyServer, ProxyOverride } = JSON.parse(printed) as Record<string, string | number | null>
  if (!ProxyEnable || !ProxyServer) return undefined
  const all = String(ProxyServer)
  const each = new Map(all.split(";").map((part) => part.split("=", 2) as [string, string]))
  const socks = each.get("socks")
  const addresses = all.includes("=")
    ? { http: each.get("http"), https: each.get("https"), all: socks && `socks5://${socks}` }
    : { http: all, https: all }
  return proxy(addresses, String(ProxyOverride ?? "").split(";"))
}

/** None when no address is there. `*.lan` is what others call `.lan`. */
function proxy({ http, https, all }: Omit<SystemProxy, "direct">, direct: string[] = []): SystemProxy | undefined {
  if (!http && !https && !all) return undefined
  const hosts = direct.map((host) => host.trim().replace(/^\*\./, ".")).filter((host) => host && !host.startsWith("<"))
  return { http: http || undefined, https: https || undefined, all: all || undefined, direct: hosts }
}
