import type { Caller, Calls } from "../../shell/shell"
import { toldPlainly } from "../files/disk-errors"

/** What answers each channel, given the values of the call. */
export type Handlers = Record<string, (...values: never[]) => unknown>

/** The same for channels that depend on which page calls. */
type PageHandlers = Record<string, (caller: Caller, ...values: never[]) => unknown>

export function handleAll(calls: Pick<Calls, "handle">, handlers: Handlers): void {
  for (const [channel, answer] of Object.entries(handlers)) {
    calls.handle(channel, (_caller, ...values: never[]) => answer(...values))
  }
}

export function handlePages(calls: Pick<Calls, "handle">, handlers: PageHandlers): void {
  for (const [channel, answer] of Object.entries(handlers)) calls.handle(channel, answer)
}

/** The calls with a trust check in front of every handler that is registered through it. */
export function trustedCalls(
  calls: Pick<Calls, "handle">,
  isTrusted: (caller: Caller) => boolean,
): Pick<Calls, "handle"> {
  return {
    handle: (channel, answer) =>
      calls.handle(channel, async (caller, ...values) => {
        if (!isTrusted(caller)) throw new Error(`Refused ${channel} from an untrusted sender`)
        try {
          return await answer(caller, ...values)
        } catch (error) {
          throw toldPlainly(error)
        }
      }),
  }
}
