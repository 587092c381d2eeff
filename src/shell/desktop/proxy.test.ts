import { expect, test } from "vitest"
import { gnomeProxy, kdeProxy, macProxy, windowsProxy } from "./proxy"

const GNOME = `org.gnome.system.proxy autoconfig-url ''
org.gnome.system.proxy ignore-hosts ['localhost', '*.lan', '10.0.0.0/8']
org.gnome.system.proxy mode 'manual'
org.gnome.system.proxy.http authentication-password "it's"
org.gnome.system.proxy.http authentication-user 'me'
org.gnome.system.proxy.http host 'proxy.lan'
org.gnome.system.proxy.http port 3128
org.gnome.system.proxy.http use-authentication true
org.gnome.system.proxy.https host ''
org.gnome.system.proxy.https port 0
org.gnome.system.proxy.socks host 'socks.lan'
org.gnome.system.proxy.socks port 1080
`
const KDE = `[General]
ProxyType=2

[SystemProxy Settings]
NoProxyFor=localhost, .lan
ProxyType=1
httpProxy=http://proxy.lan 3128
httpsProxy=
socksProxy=socks://socks.lan 1080

[Other]
httpsProxy=http://wrong 1
`
const MAC = `<dictionary> {
  ExceptionsList : <array> {
    0 : *.lan
    1 : 169.254/16
  }
  HTTPEnable : 0
  HTTPSEnable : 1
  HTTPSPort : 3128
  HTTPSProxy : proxy.lan
}`
const windows = (ProxyServer: string) => JSON.stringify({ ProxyEnable: 1, ProxyServer, ProxyOverride: "*.lan;<local>" })

test.each([
  [
    "GNOME",
    gnomeProxy(GNOME),
    {
      http: "http://me:it's@proxy.lan:3128",
      all: "socks5://socks.lan:1080",
      direct: ["localhost", ".lan", "10.0.0.0/8"],
    },
  ],
  ["GNOME without one", gnomeProxy(GNOME.replace("'manual'", "'none'")), undefined],
  [
    "KDE",
    kdeProxy(KDE),
    { http: "http://proxy.lan:3128", all: "socks5://socks.lan:1080", direct: ["localhost", ".lan"] },
  ],
  ["KDE without one", kdeProxy(KDE.replace("ProxyType=1", "ProxyType=0")), undefined],
  ["macOS", macProxy(MAC), { https: "http://proxy.lan:3128", direct: [".lan", "169.254/16"] }],
  ["macOS without one", macProxy("<dictionary> {\n  HTTPEnable : 0\n}"), undefined],
  [
    "Windows",
    windowsProxy(windows("proxy.lan:3128")),
    { http: "proxy.lan:3128", https: "proxy.lan:3128", direct: [".lan"] },
  ],
  [
    "Windows, one for each",
    windowsProxy(windows("https=a.lan:1;socks=b.lan:2")),
    { https: "a.lan:1", all: "socks5://b.lan:2", direct: [".lan"] },
  ],
  [
    "Windows without one",
    windowsProxy('{"ProxyEnable":0,"ProxyServer":"proxy.lan:3128","ProxyOverride":null}'),
    undefined,
  ],
])("%s names its proxy", (_name, proxy, expected) => expect(proxy).toEqual(expected))
