import type { WindowBridge } from "../../preload/bridge"
import { Failure } from "../../shared/failure"

/** What a page offers the main process: each method gets its argument and a signal that ends when nobody waits. */
export type Methods = Record<string, (argument: never, signal: AbortSignal) => unknown>

/** The two operations of the window bridge that answering takes. */
export type CallBridge = Pick<WindowBridge, "invoke" | "on">

/** Answers the main process's calls by method name, each as it arrives and exactly once. */
export function answerCalls(bridge: CallBridge, methods: Methods): void {
  const live = new Map<string, AbortController>()
  // The main process asks now and then whether the page still hears.
  const all: Methods = { ping: () => true, ...methods }

  bridge.on("rpc:cancel", (id) => live.get(id)?.abort(new Failure("canceled", "The call was canceled.")))
  bridge.on("rpc:call", async (id, name, argument) => {
    const controller = new AbortController()
    live.set(id, controller)
    try {
      const method = all[name]
      if (!method) throw new Error(`Unknown worker method ${name}`)
      await bridge.invoke("rpc:reply", id, true, await method(argument, controller.signal))
    } catch (error) {
      const failure = failureOf(error)
      report(bridge, name, failure.code, error)
      await bridge.invoke("rpc:reply", id, false, failure)
    } finally {
      live.delete(id)
    }
  })
}

function failureOf(error: unknown): { message: string; code?: string; data?: unknown } {
  const { message, code, data } = Object(error) as { message?: unknown; code?: unknown; data?: unknown }
  return { message: String(message ?? error), code: typeof code === "string" ? code : undefined, data }
}

function report({ invoke }: CallBridge, method: string, code: string | undefined, error: unknown): void {
  const isCanceled = code === "canceled"
  const text = isCanceled ? "canceled" : (error as Error)?.stack || failureOf(error).message
  invoke("app:log", isCanceled ? "info" : "error", `[worker] ${method}: ${text}`, "worker").catch(() => {})
}
