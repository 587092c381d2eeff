import { canceled } from "../../shared/failure"

/** Whoever gives up hears so at once, whatever goes on for others. */
export function untilAborted<T>(work: Promise<T>, signal?: AbortSignal): Promise<T> {
  if (!signal) return work
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(canceled())
    signal.addEventListener("abort", giveUp, { once: true })
    const settled = () => signal.removeEventListener("abort", giveUp)
    work.finally(settled).then(resolve, reject)
  })
}
