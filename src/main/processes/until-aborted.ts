import { canceled } from "../../shared/failure"

/** Whoever gives up hears so at once, whatever goes on for others. */
export function untilAborted<T>(work: Promise<T>, signal: AbortSignal | undefined, reason = canceled): Promise<T> {
  if (!signal) return work
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(reason())
    if (signal.aborted) giveUp()
    signal.addEventListener("abort", giveUp)
    work.finally(() => signal.removeEventListener("abort", giveUp)).then(resolve, reject)
  })
}
