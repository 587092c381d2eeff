import { defineConfig } from "vitest/config"

export default defineConfig({
  test: {
    include: ["src/**/*.test.ts"],
    globalSetup: "vitest.global.ts",
    setupFiles: "vitest.setup.ts",
    // These limits only end what hangs. Where a test waits, it waits for what happens, and a busy machine takes its time.
    testTimeout: 300_000,
    hookTimeout: 300_000,
    expect: { poll: { timeout: 60_000 } },
    // One line for each file that passes.
    slowTestThreshold: 60_000,
    silent: "passed-only",
  },
})
