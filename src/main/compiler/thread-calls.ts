import { MessageChannel, type MessagePort, Worker } from "node:worker_threads"
import type { EditPlan, PlanJob } from "../edit/plan-edits"
import { log } from "../log/log"
import type { Bundle, BundleJob } from "./bundle"
import type { DigestJob } from "./changed-files"

// Reading source takes the processor for hundreds of milliseconds at a time, so all that compiles and edits it has a
// thread of its own, which starts with the first compile. Whoever looks through all files of a project does so there,
// too: a thread that may wait for the disk reads them in a fifth of the time.

/** One bundle to make, batch of edits to plan or project to look through, and where to send what comes of it. */
export interface ThreadCall {
  job: BundleJob | PlanJob | DigestJob
  reply: MessagePort
}

/** The syntax tree of a long film fits, and is gone before anything is swept: that would take half of the time. */
const YOUNG_MB = 384

/** Tests run from the sources, where no thread is built. */
const isBuilt = !import.meta.url.endsWith(".ts")

let thread: Worker | undefined

/** Makes the first compile as quick as all others: whoever sees the projects will open one. */
export function warmCompiler(): void {
  if (isBuilt) thread ??= start()
}

export async function bundleInThread(job: BundleJob): Promise<Bundle> {
  return isBuilt ? inThread(job) : (await import("./bundle")).bundle(job)
}

export async function planInThread(job: PlanJob): Promise<EditPlan> {
  return isBuilt ? inThread(job) : (await import("../edit/plan-edits")).planEdits(job)
}

export async function changedInThread(job: DigestJob): Promise<string[]> {
  return isBuilt ? inThread(job) : (await import("./changed-files")).changedFiles(job)
}

async function inThread<Answer>(job: ThreadCall["job"]): Promise<Answer> {
  // A thread that ends while it works, for want of memory or of the bundler's own process, is replaced once.
  const answer = (await ask<Answer>(job)) ?? (await ask<Answer>(job))
  if (!answer) throw new Error("The compiler ended while it worked. Save a file to compile again.")
  return answer
}

function ask<Answer>(job: ThreadCall["job"]): Promise<Answer | undefined> {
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
    port.once("message", (made: Answer) => {
      port.off("close", ended)
      port.close()
      answer(made)
    })
  })
}

function start(): Worker {
  const worker = new Worker(new URL("compiler-thread.js", import.meta.url), {
    resourceLimits: { maxYoungGenerationSizeMb: YOUNG_MB },
  })
  worker.on("error", (error) => log("error", `[compile] the compiler's thread ended: ${error.message}`))
  let bundler: number | undefined
  worker.on("message", (pid: number | undefined) => {
    bundler = pid
  })
  // Left alone in the middle of a bundle, the bundler's own process would print a crash to the terminal.
  const endBundler = () => {
    try {
      if (bundler) process.kill(bundler, "SIGKILL")
    } catch {
      // It has ended by itself.
    }
  }
  process.on("exit", endBundler)
  worker.on("exit", () => process.off("exit", endBundler))
  // Last, since whoever listens for messages holds the process.
  worker.unref()
  return worker
}
