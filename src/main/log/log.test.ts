import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest"
import { type LogFilter, log, readLogs, readLogTail } from "./log"
import { logDir, startLogFile, stopLogFile } from "./log-file"

const MIB = 1024 * 1024
const AT = Date.parse("2026-11-09T09:00:00.000Z")

let folder: string
const inFile = (name: string) => readFileSync(join(folder, name), "utf8")
const files = () => readdirSync(folder).sort()

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "pelmor-log-"))
  vi.useFakeTimers({ now: AT })
})

afterEach(() => {
  stopLogFile()
  rmSync(folder, { recursive: true })
  vi.useRealTimers()
  vi.restoreAllMocks()
})

describe("what is kept in memory", () => {
  test("the last 2000 entries, each cut to 4000 characters", () => {
    for (let n = 0; n <= 2000; n++) log("info", `${n} ${"x".repeat(5000)}`, "worker")
    const all = readLogs({ tail: 9999 })
    expect(all).toHaveLength(2000)
    expect(all[0]?.message).toMatch(/^1 x+$/)
    expect(all[0]?.message).toHaveLength(4000)
    expect(readLogs().map(({ message }) => Number.parseInt(message, 10))).toEqual(
      [...Array(100)].map((_, n) => n + 1901),
    )
  })

  test("the tail without a file", () => {
    log("info", "[app] up\nand away", "agent")
    expect(readLogTail(1)).toBe("2026-11-09T09:00:00.000Z info  agent  [app] up\nand away")
  })
})

describe("a reader's filter", () => {
  const later = AT + 60_000

  beforeAll(() => {
    vi.useFakeTimers({ now: later })
    const lines = [
      ["debug", "one", "editor"],
      ["info", "two", "agent"],
      ["warn", "Three", "editor"],
      ["error", "four", "worker"],
    ] as const
    for (const [level, message, source] of lines) {
      vi.advanceTimersByTime(1)
      log(level, message, source)
    }
  })

  test.each<[LogFilter, string[]]>([
    [{}, ["one", "two", "Three", "four"]],
    [{ level: "warning" }, ["Three", "four"]],
    [{ level: "loud" }, ["one", "two", "Three", "four"]],
    [{ source: "agent" }, ["two"]],
    [{ since: later + 2 }, ["Three", "four"]],
    [{ contains: "THRE" }, ["Three"]],
    [{ grep: "^T|r$" }, ["two", "Three", "four"]],
    [{ grep: "o", tail: 1 }, ["four"]],
    [{ limit: 2 }, ["Three", "four"]],
    [{ tail: 0 }, []],
  ])("%j", (filter, messages) => {
    expect(readLogs({ since: later, ...filter }).map(({ message }) => message)).toEqual(messages)
  })

  test("that is no regular expression, or takes for ever, is refused", () => {
    expect(() => readLogs({ grep: "(" })).toThrow("grep is not a valid regular expression")
    log("info", `${"a".repeat(40)}!`)
    expect(() => readLogs({ grep: "^(a+)+$" })).toThrow("grep takes far too long to match")
  })
})

describe("the log file", () => {
  test("holds whole messages, with later lines indented, as soon as they are logged", () => {
    const echo = vi.spyOn(console, "log").mockImplementation(() => {})
    startLogFile(join(folder, "logs"))
    log("info", "[app] quit")
    log("error", "two\r\nline error", "editor")
    log("warn", "y".repeat(5000), "worker")
    expect(inFile("logs/pelmor.log").split("\n")).toEqual([
      "2026-11-09T09:00:00.000Z info  main   [app] quit",
      "2026-11-09T09:00:00.000Z error editor two",
      "    line error",
      `2026-11-09T09:00:00.000Z warn  worker ${"y".repeat(5000)}`,
      "",
    ])
    expect(echo.mock.calls).toEqual([["[app] quit"]])
  })

  test("goes on over several starts, and moves aside once it is full", () => {
    startLogFile(folder)
    log("info", "first start", "agent")
    stopLogFile()
    startLogFile(folder)
    for (let n = 1; n <= 6; n++) log("info", `${n}${"ü".repeat(MIB / 2)}`, "agent")
    expect(files()).toEqual(["pelmor.1.log", "pelmor.log"])
    expect(inFile("pelmor.1.log").match(/(?<=agent {2})(\d|first start)/g)).toEqual(["first start", ..."12345"])
    expect(inFile("pelmor.log")).toMatch(/agent {2}6ü+\n$/)
    stopLogFile()
    expect(logDir()).toBeUndefined()
  })

  test("keeps three older ones", () => {
    for (const run of ["a", "b", "c", "d", "e"]) {
      writeFileSync(join(folder, "pelmor.log"), run.repeat(5 * MIB))
      startLogFile(folder)
      stopLogFile()
    }
    expect(files()).toEqual(["pelmor.1.log", "pelmor.2.log", "pelmor.3.log", "pelmor.log"])
    expect([1, 2, 3].map((age) => inFile(`pelmor.${age}.log`)[0])).toEqual(["e", "d", "c"])
    expect(inFile("pelmor.log")).toBe("")
  })

  test("gives its tail, from the older file too where the current one is short", () => {
    writeFileSync(join(folder, "pelmor.1.log"), "old 1\nold 2\n")
    writeFileSync(join(folder, "pelmor.log"), "new 1\n")
    startLogFile(folder)
    expect([1, 2, 9].map(readLogTail)).toEqual(["new 1", "old 2\nnew 1", "old 1\nold 2\nnew 1"])
  })

  describe("that fails leaves the log in memory", () => {
    const startsAndFails = (place: string, complaint: RegExp) => {
      const echo = vi.spyOn(console, "error").mockImplementation(() => {})
      startLogFile(place)
      log("error", "still here", "editor")
      expect(echo.mock.calls).toEqual([[expect.stringMatching(complaint)]])
      expect(logDir()).toBeUndefined()
      expect(readLogs({ tail: 1 })).toMatchObject([{ message: "still here" }])
    }

    test("when its folder cannot be made", () => {
      writeFileSync(join(folder, "logs"), "")
      startsAndFails(join(folder, "logs"), /^\[logs\] could not write logs to .*: EEXIST/)
    })

    test.runIf(existsSync("/dev/full"))("when the disk is full", () => {
      symlinkSync("/dev/full", join(folder, "pelmor.log"))
      startsAndFails(folder, /^\[logs\] log file failed: ENOSPC/)
    })
  })
})
