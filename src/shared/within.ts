const SECOND_MS = 1000

/**
 * What the work comes to or, once that takes longer, what `late` does instead. The time is counted second by second: while
 * the machine stood still, nothing was done either.
 */
export async function within<Done, Late = undefined>(
  ms: number,
  work: Promise<Done>,
  late?: () => Late,
): Promise<Done | Late> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const end = new Promise<void>((resolve) => {
    const wait = (leftMs: number) => {
      const next = () => (leftMs > SECOND_MS ? wait(leftMs - SECOND_MS) : resolve())
      timer = setTimeout(next, Math.min(leftMs, SECOND_MS))
    }
    wait(ms)
  })
  try {
    return await Promise.race([work, end.then(() => late?.() as Late)])
  } finally {
    clearTimeout(timer)
  }
}
