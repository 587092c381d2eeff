/** Waits until something has ended, but no longer than this. */
export function within(ms: number, end: Promise<unknown>): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, ms)
    void end.then(() => {
      clearTimeout(timer)
      resolve()
    })
  })
}
