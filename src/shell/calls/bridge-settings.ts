/** Where the page's worker finds the bridge's script, which in a worker serves the ring. */
export const RING_WORKER = "/-/ring.js"

/** What the window bridge needs to open its line; the script that carries it into the page shows it to nobody else. */
export interface BridgeSettings {
  /** Node.js's name of the operating system. */
  platform: string
  /** The host that the window's sockets lead to. */
  server: string
  /** The window's secret, which each of its sockets presents. */
  key: string
  /** The global under which the page keeps a file while its path is asked for. */
  holder: string
  schemeDomains: [scheme: string, domain: string][]
}
