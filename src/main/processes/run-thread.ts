import { Worker, type WorkerOptions } from "node:worker_threads"
import type { Listener, Running } from "./work-process"

/** Tests run from the sources, where no thread is built: what threads do is done in place. */
export const isBuilt = !import.meta.url.endsWith(".ts")

/** Runs a built script in a thread of this process; it does its work through `serve`. */
export function runThread(script: URL, listener: Listener, options?: WorkerOptions): Running {
  const worker = new Worker(script, options)
  worker.on("message", listener.reply)
  let why: string | undefined
  worker.on("error", (error) => {
    why = error.message
  })
  worker.on("exit", (code) => listener.ended(why ?? String(code)))
  // Last, since whoever listens for messages holds the process.
  worker.unref()
  return {
    post: (request) => worker.postMessage(request),
    kill: () => void worker.terminate(),
    hold: (isAwaited) => (isAwaited ? worker.ref() : worker.unref()),
  }
}
