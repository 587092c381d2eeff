import type { RunSummary } from "../../../shared/research/run"

/**
 * The run that the page begins with: the newest that found something, or the newest at all. A newer one that broke off is
 * only named.
 */
export function openingRun(runs: readonly RunSummary[] = []): { shown?: RunSummary; unfinished?: RunSummary } {
  const [newest] = runs
  const shown = runs.find(({ status, topics }) => status === "done" && topics > 0) ?? newest
  return { shown, unfinished: newest !== shown && newest?.status !== "done" ? newest : undefined }
}
