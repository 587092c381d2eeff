const VERSION = /^v?(\d+)\.(\d+)\.(\d+)(?:-([\da-z.-]+))?(?:\+.*)?$/i
const byNumbers = new Intl.Collator("en", { numeric: true })

/** Whether a candidate is a version at all, and newer than the current one. */
export function newerVersion(candidate: string, current: string): boolean {
  const [next, now] = [candidate, current].map((text) => VERSION.exec(text.trim()))
  if (!next || !now) return false
  for (const part of [1, 2, 3]) {
    const difference = Number(next[part]) - Number(now[part])
    if (difference !== 0) return difference > 0
  }
  const [trial, currentTrial] = [next[4], now[4]]
  // The release itself is newer than all trials of it.
  if (!trial || !currentTrial) return trial === undefined && currentTrial !== undefined
  return byNumbers.compare(trial, currentTrial) > 0
}
