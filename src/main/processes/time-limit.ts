/**
 * A signal that aborts after some time, also as a part of another one. Node.js forgets a limit of its own there when it
 * collects garbage, unless somebody listens to it.
 */
export function timeLimit(ms: number): AbortSignal {
  const limit = AbortSignal.timeout(ms)
  limit.addEventListener("abort", () => {})
  return limit
}
