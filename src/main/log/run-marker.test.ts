import { existsSync, mkdtempSync, rmSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeEach, expect, test } from "vitest"
import { log, readLogTail } from "./log"
import { startLogFile, stopLogFile } from "./log-file"
import { markQuit, markRunning, unfinishedRunLine } from "./run-marker"

const first = { pid: 41, version: "1.2.0", startedAt: "2026-11-09T09:00:00.000Z" }
const second = { pid: 42, version: "1.2.0", startedAt: "2026-11-09T10:00:00.000Z" }

let folder: string
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "pelmor-run-"))
})
afterEach(() => {
  stopLogFile()
  rmSync(folder, { recursive: true })
})

test("the start after a crash tells of it, with the last entries; the start after a quit does not", () => {
  startLogFile(folder)
  expect(markRunning(first)).toBeUndefined()
  for (let n = 1; n <= 5; n++) log("info", `[export] frame ${n}`, "worker")
  log("warn", "[app] memory is short\nvery short", "agent")
  stopLogFile()

  startLogFile(folder)
  const tail = readLogTail(60)
  expect(markRunning(second)).toEqual(first)
  const [heading, ...lines] = unfinishedRunLine(first, tail).split("\n")
  expect(heading).toBe(
    "[app] the last run (1.2.0, pid 41, started 2026-11-09T09:00:00.000Z) ended without quitting: it crashed, or the " +
      "system stopped it, for example when memory ran out. Its last log lines:",
  )
  expect(lines.map((line) => line.replace(/^ {2}\S+ /, ""))).toEqual([
    ...[2, 3, 4, 5].map((n) => `info  worker [export] frame ${n}`),
    "warn  agent  [app] memory is short",
  ])

  markQuit()
  expect(markRunning(first)).toBeUndefined()
})

test.each([
  ["{", undefined],
  ["null", undefined],
  ['{"pid":"41","startedAt":"then"}', undefined],
  ['{"pid":41,"startedAt":"then"}', { pid: 41, version: "?", startedAt: "then" }],
])("a marker that holds %s", (text, run) => {
  writeFileSync(join(folder, "running.json"), text)
  startLogFile(folder)
  expect(markRunning(first)).toEqual(run)
})

test("without a log file nothing is noted", () => {
  expect(markRunning(first)).toBeUndefined()
  expect(existsSync(join(folder, "running.json"))).toBe(false)
  expect(unfinishedRunLine(first, "no date here")).toMatch(/\n {2}\(none\)$/)
})
