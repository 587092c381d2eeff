import { serveComposition } from "./serve"

// The host hands over the one port of this page; whoever else sends a message here is not heard.
addEventListener("message", function connect({ source, data, ports: [port] }) {
  if (source !== parent || data?.type !== "pelmor-connect" || !port) return
  removeEventListener("message", connect)
  serveComposition(port)
})
