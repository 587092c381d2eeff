/** What a page reaches of the system: the global `pelmor`, fixed for the page's life. */
export interface WindowBridge {
  /** The operating system, as Node.js names it. */
  readonly platform: string
  /** Calls the main process; fails with its error's message and `code`. Values travel as structured copies. */
  invoke<Answer = unknown>(channel: string, ...values: unknown[]): Promise<Answer>
  /** Sends a one-way message; only `worker:ready` leaves the page. */
  send(channel: string, ...values: unknown[]): void
  /** Hears an event of the main process; gives the operation that stops listening. */
  on(event: string, listener: (...values: never[]) => void): () => void
  /** The path of a file that was dropped or picked. The desktop tells it only when asked, so it comes later. */
  getPathForFile(file: File): Promise<string>
}

declare global {
  var pelmor: WindowBridge
  /** Where the browser finds an address of the product; pages call it as `productAddress`. */
  var pelmorAddress: (address: string) => string
}
