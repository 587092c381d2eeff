// What pages may call, with the types of every value. Only types: pages take them from here.

import type { appCalls, pageCalls } from "./install-ipc"

type PageCalls = ReturnType<typeof pageCalls>

type FromPage<Answer> = Answer extends (caller: infer _Caller, ...values: infer Values) => infer Result
  ? (...values: Values) => Result
  : never

/** Every call, by its channel. */
export type Channels = ReturnType<typeof appCalls> & { [Name in keyof PageCalls]: FromPage<PageCalls[Name]> } & {
  /** Answers a call that came as `rpc:call`. */
  "rpc:reply": (id: string, ok: boolean, value: unknown) => void
}

export type ChannelName = keyof Channels
export type Asked<Name extends ChannelName> = Parameters<Channels[Name]>
export type Answered<Name extends ChannelName> = Awaited<ReturnType<Channels[Name]>>
