import { Failure } from "../../shared/failure"
import type { Caller, Calls } from "../../shell/shell"
import { toldPlainly } from "../files/writing/disk-errors"
import { log } from "../log/log"

/** What answers each channel, given the values of the call. */
export type Handlers = Record<string, (...values: never[]) => unknown>

/** The same for channels that depend on which page calls. */
type PageHandlers = Record<string, (caller: Caller, ...values: never[]) => unknown>

/** The calls that a room shares with one before it. */
type Twice<Rooms extends readonly object[], Known = never> = Rooms extends readonly [
  infer Room extends object,
  ...infer Others extends readonly object[],
]
  ? (keyof Room & Known) | Twice<Others, Known | keyof Room>
  : never

type Joined<Rooms extends readonly object[]> = Rooms extends readonly [
  infer Room,
  ...infer Others extends readonly object[],
]
  ? Room & Joined<Others>
  : unknown

/** The calls of several rooms as one record. Where two of them answer the same call, it doesn't compile. */
export function joinCalls<const Rooms extends readonly object[]>(
  rooms: Rooms & ([Twice<Rooms>] extends [never] ? unknown : { answeredTwice: Twice<Rooms> }),
): { [Name in keyof Joined<Rooms>]: Joined<Rooms>[Name] } {
  return Object.assign({}, ...rooms)
}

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
          throw isFault(error) ? reported(channel, error) : toldPlainly(error)
        }
      }),
  }
}

/** The app's own mistake. What it says is for whoever mends it, and stands in the log. */
const isFault = (error: unknown): error is Error =>
  error instanceof ReferenceError || (error instanceof TypeError && error.cause === undefined)

function reported(channel: string, { stack }: Error): Failure {
  log("error", `[app] ${channel}: ${stack}`)
  return new Failure("failed", "Something went wrong inside Pelmor. Help > Report a Problem tells its makers.")
}
