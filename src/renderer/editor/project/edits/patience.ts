/** A build whose code runs without end never comes on show, and a disk that is gone never answers. */
const LONGEST_S = 10

/** Waits for something to end, in whichever way, but no longer than people would. */
export async function endOf(awaited: Promise<unknown>): Promise<void> {
  let waiting: ReturnType<typeof setInterval> | undefined
  // Second by second: while the machine stood still, nothing was done either.
  const late = new Promise<void>((end) => {
    let left = LONGEST_S
    waiting = setInterval(() => --left === 0 && end(), 1000)
  })
  await Promise.race([awaited.catch(() => {}), late])
  clearInterval(waiting)
}
