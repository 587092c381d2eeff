/** How long the hidden worker may take for what a tool asks of it. */
export const WORKER_LIMITS_MS = {
  context: 120_000,
  check: 180_000,
  audioPlan: 180_000,
  capture: 300_000,
  render: 120_000,
  fontFaces: 30_000,
}
