import { MessageChannel, type MessagePort, Worker } from "node:worker_threads"
import { log } from "../log"
import type { Bundle, BundleJob } from "./bundle"

// Compiling takes the processor for hundreds of milliseconds at a time, so it has a thread of its own, which starts
// with the first compile.

/** One bundle to make, and where to send it. */
export interface ThreadCall {
  job: BundleJob
  reply: MessagePort
}

/** Tests run from the sources, where no thread is built. */
const isBuilt = !import.meta.url.endsWith(".ts")

let thread: Worker | undefined

export async function bundleInThread(job: BundleJob): Promise<Bundle> {
  if (!isBuilt) return (await import("./bundle")).bundle(job)
  // A thread that ends while it works, for want of memory or of the bundler's own process, is replaced once.
  const made = (await ask(job)) ?? (await ask(job))
  if (!made) throw new Error("The compiler ended while it worked. Save a file to compile again.")
  return made
}

function ask(job: BundleJob): Promise<Bundle | undefined> {
  thread ??= start()
  const asked = thread
  const { port1: port, port2: reply } = new MessageChannel()
  asked.postMessage({ job, reply } satisfies ThreadCall, [reply])
  return new Promise((answer) => {
    const ended = () => {
      if (thread === asked) thread = undefined
      answer(undefined)
    }
    port.once("close", ended)
    port.once("message", (made: Bundle) => {
      port.off("close", ended)
      port.close()
      answer(made)
    })
  })
}

function start(): Worker {
  const worker = new Worker(new URL("compiler-thread.js", import.meta.url))
  worker.unref()
  return worker.on("error", (error) => log("error", `[compile] the compiler's thread ended: ${error.message}`))
}
