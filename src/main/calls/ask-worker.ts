import type { ToolContext } from "./tool"

/** How long the hidden worker may take for what a tool asks of it. */
const WORKER_LIMITS_MS = {
  context: 120_000,
  check: 180_000,
  "audio-plan": 180_000,
  capture: 300_000,
  sheets: 120_000,
  filmstrip: 120_000,
  waveform: 120_000,
  "font-faces": 30_000,
}

/** These open the project for themselves, so only a few run at once. */
const POOLED = ["context", "check", "audio-plan", "capture"]

export function askWorker<T>(
  { app, signal }: ToolContext,
  method: keyof typeof WORKER_LIMITS_MS,
  order?: object,
): Promise<T> {
  return app.worker.call<T>(method, order, {
    pooled: POOLED.includes(method),
    timeoutMs: WORKER_LIMITS_MS[method],
    signal,
  })
}
