import { isRecord } from "../../shared/is-record"
import type { WorkerCalls } from "../../shared/worker/calls"
import { readingFilms } from "../calls/film-reader"
import { MODEL_IDLE_MS } from "../processes/work-process"
import type { RendererCalls } from "./renderer-calls"

type Order<Name extends keyof WorkerCalls> = Parameters<WorkerCalls[Name]>[0]

interface Rule<Name extends keyof WorkerCalls> {
  timeoutMs?: number | ((order: Order<Name>) => number)
  pooled?: boolean
  staysMs?: number
}

/** How the worker is asked. Where nothing stands, the call begins at once and may take as long as it needs. */
const RULES: { [Name in keyof WorkerCalls]?: Rule<Name> } = {
  // These open the project for themselves, so only a few run at once. Exports hold their places for as long as they run:
  // what a person waits for meanwhile (export:check, handoff) is not among them.
  context: { timeoutMs: 120_000, pooled: true },
  check: { timeoutMs: 180_000, pooled: true },
  "audio-plan": { timeoutMs: 180_000, pooled: true },
  capture: { timeoutMs: 300_000, pooled: true },
  motion: { timeoutMs: 300_000, pooled: true },
  export: { pooled: true },
  "scene-sound": { timeoutMs: 180_000 },
  // Exports and captures wait for it with their places taken: their captions show what the scene says.
  "spoken-scenes": { timeoutMs: 180_000 },
  sheets: { timeoutMs: 120_000 },
  filmstrip: { timeoutMs: 120_000 },
  waveform: { timeoutMs: 120_000 },
  // On the processor, a large model takes long for a frame.
  segment: {
    timeoutMs: ({ preview, count }) => (preview ? 600_000 : 300_000 + 20_000 * count),
    staysMs: MODEL_IDLE_MS,
  },
  "segment:preview-image": { timeoutMs: 60_000 },
  "segment:sheet": { timeoutMs: 60_000 },
  "font-faces": { timeoutMs: 30_000 },
}

/** The hidden window that draws frames, asked by the names and types of its calls. */
export interface Worker {
  ask<Name extends keyof WorkerCalls>(
    method: Name,
    order: Order<Name>,
    signal?: AbortSignal,
  ): Promise<ReturnType<WorkerCalls[Name]>>
}

export const workerBehind = (calls: Pick<RendererCalls, "call">): Worker => ({
  ask(method, order, signal) {
    const { timeoutMs, pooled, staysMs }: Rule<typeof method> = RULES[method] ?? {}
    const limit = typeof timeoutMs === "function" ? timeoutMs(order) : timeoutMs
    const call = (given: unknown) =>
      calls.call<ReturnType<WorkerCalls[typeof method]>>(method, given, { timeoutMs: limit, pooled, staysMs, signal })
    const isOfFilm = isRecord(order) && "projectId" in order
    // A file is written once: whoever exports has the film looked through before.
    const isOnce = method === "export"
    return isOfFilm ? readingFilms((reader) => call(reader ? { ...order, reader } : order), isOnce) : call(order)
  },
})
