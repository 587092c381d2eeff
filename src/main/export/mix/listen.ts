import { randomUUID } from "node:crypto"
import { canceled } from "../../../shared/failure"
import { isBuilt, runThread } from "../../processes/run-thread"
import { WorkProcess } from "../../processes/work-process"
import type { ListenWork } from "./listen-thread"
import type { MixOrder, MixReading } from "./meter-mix"

// Hours of sound take the processor for many seconds, so whoever only listens to a mix has a thread for it.

const listener = new WorkProcess<ListenWork>({
  name: "The sound meter",
  start: (heard) => runThread(new URL("listen-thread.js", import.meta.url), heard),
  idleMs: 30_000,
})

/** Listens to a whole mix, without its master. */
export async function listenTo(
  order: MixOrder,
  signal?: AbortSignal,
  onProgress?: (done: number) => void,
): Promise<MixReading> {
  if (!isBuilt) return (await import("./meter-mix")).meterMix(order, signal, onProgress)
  if (signal?.aborted) throw canceled()
  const id = randomUUID()
  // The thread ends the programs that it has started, and goes on for others.
  const stop = () => void listener.call("stop", id).catch(() => {})
  signal?.addEventListener("abort", stop)
  try {
    return await listener.call("meter", { id, ...order }, { tell: ({ done = 0 }) => onProgress?.(done) })
  } finally {
    signal?.removeEventListener("abort", stop)
  }
}
