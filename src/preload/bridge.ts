import type { Answered, Asked, ChannelName } from "../main/ipc/channels"
import type { AppEvents } from "../main/ipc/events"

/** What a page reaches of the system: the global `pelmor`, fixed for the page's life. */
export interface WindowBridge {
  /** The operating system, as Node.js names it. */
  readonly platform: string
  /** Calls the main process; fails with its error's message and `code`. Values travel as structured copies. */
  invoke<Name extends ChannelName>(channel: Name, ...values: Asked<Name>): Promise<Answered<Name>>
  /** Sends a one-way message; only `worker:ready` leaves the page. */
  send(channel: "worker:ready"): void
  /** Hears an event of the main process; gives the operation that stops listening. */
  on<Name extends keyof AppEvents>(event: Name, listener: (...values: AppEvents[Name]) => void): () => void
  /** The path of a file that was dropped or picked. The desktop tells it only when asked, so it comes later. */
  getPathForFile(file: File): Promise<string>
}

/** The bridge as a page has it whose channels are not the app's: tests of the bridge itself declare it so. */
export interface UntypedBridge extends Pick<WindowBridge, "platform" | "getPathForFile"> {
  invoke<Answer>(channel: string, ...values: unknown[]): Promise<Answer>
  send(channel: string, ...values: unknown[]): void
  on(event: string, listener: (...values: never[]) => void): () => void
}

declare global {
  var pelmor: WindowBridge
  /** Where the browser finds an address of the product; pages call it as `productAddress`. */
  var pelmorAddress: (address: string) => string
}
