import type { Span } from "../../../../runtime/timing/spans"

/** Seconds of its file for each second of the scene, in which the clip lasts so long. What it stands in can play faster. */
export function mediaSpeed({ start, end, rate }: Pick<Span, "start" | "end" | "rate">, seconds: number): number {
  return ((rate || 1) * (end - start)) / Math.max(1e-9, seconds)
}
