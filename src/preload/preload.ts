import type { BridgeSettings } from "../shell/calls/bridge-settings"
import { schemeToBrowser } from "../shell/loopback/scheme-domains"
import type { UntypedBridge } from "./bridge"
import { mayHear, mayInvoke, maySend } from "./channels"
import { PageEnd } from "./page-end"
import { serveRing } from "./ring"

/** Stands around this script where it runs in a window's page; a worker has none. */
declare const bridgeSettings: BridgeSettings

if (typeof bridgeSettings === "undefined") {
  // Where the file can't be had, large arrays stay on the socket.
  self.onmessage = ({ data }) => void serveRing(data).catch(() => close())
} else {
  expose("pelmor", windowBridge(new PageEnd(bridgeSettings)))
  const domains = new Map(bridgeSettings.schemeDomains)
  expose("pelmorAddress", (address: string) => schemeToBrowser(address, domains))
}

function windowBridge(main: PageEnd): UntypedBridge {
  return Object.freeze<UntypedBridge>({
    platform: bridgeSettings.platform,
    invoke(channel, ...values) {
      if (!mayInvoke(channel)) throw new Error(`Blocked channel ${channel}`)
      return main.call(channel, values) as Promise<never>
    },
    send(channel, ...values) {
      if (maySend(channel)) main.send(channel, values)
    },
    on(event, listener) {
      if (!mayHear(event)) throw new Error(`Blocked event ${event}`)
      return main.on(event, listener)
    },
    getPathForFile: (file) => main.pathOf(file),
  })
}

/** What a page's script finds here stays what it is. */
function expose(name: string, value: unknown): void {
  Object.defineProperty(globalThis, name, { value, enumerable: true })
}
