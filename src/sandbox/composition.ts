import { offerFonts } from "./fonts"
import { rehearse } from "./rehearse"
import { serveComposition } from "./serve"

// These connect to any port of this machine, and no policy of a page holds them.
for (const name of Object.getOwnPropertyNames(globalThis)) {
  if (/^(webkit)?RTC/.test(name)) Reflect.deleteProperty(globalThis, name)
}

offerFonts()
// A realm starts ahead of its need. Where a project waits for it already, that comes first.
setTimeout(rehearse, 50)

// The host hands over the one port of this page; whoever else sends a message here is not heard.
addEventListener("message", function connect({ source, data, ports: [port] }) {
  if (source !== parent || data?.type !== "pelmor-connect" || !port) return
  removeEventListener("message", connect)
  serveComposition(port)
})
