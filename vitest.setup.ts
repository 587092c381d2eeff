import { afterAll, vi } from "vitest"

const LONGEST_WAIT_MS = 60_000

// What a test waits for may take long on a busy machine: a wait ends when the thing happens, and fails when it never does.
const { waitFor } = vi
vi.waitFor = (callback, options) =>
  waitFor(callback, { timeout: LONGEST_WAIT_MS, ...(typeof options === "number" ? { timeout: options } : options) })

afterAll(async () => (await import("./src/main/compiler/thread-calls")).endInPlace())
