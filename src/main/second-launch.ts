/** The waits before each ask after the first, in milliseconds. */
const SECOND_LAUNCH_ASKS: readonly number[] = [800, 1500, 2500]

interface SecondLaunchHost {
  /** True when this process now holds the lock; a refused request asks the running copy to show its editor. */
  lock(): Promise<boolean>
  quit(): void
  /** Starts a fresh copy of the app with the same arguments. */
  relaunch(): void
  later(run: () => void, ms: number): void
}

/**
 * Asks the running copy again, since it drops what reaches it while it is still starting; opening its editor twice
 * only focuses it. Takes the running copy's place if that has quit meanwhile.
 */
export async function askRunningCopy(host: SecondLaunchHost, delays = SECOND_LAUNCH_ASKS): Promise<void> {
  for (const delay of delays) {
    await new Promise<void>((resolve) => host.later(resolve, delay))
    if (await host.lock()) {
      host.relaunch()
      break
    }
  }
  host.quit()
}
