import { within } from "../../../../shared/within"

/** A build whose code runs without end never comes on show, and a disk that is gone never answers. */
const LONGEST_MS = 10_000

/** Waits for something to end, in whichever way, but no longer than people would. */
export async function endOf(awaited: Promise<unknown>): Promise<void> {
  await within(
    LONGEST_MS,
    awaited.catch(() => {}),
  )
}
