/*
 * Serves the app's log as a read-only tool. The input schema bounds the filter, readLogs picks the
 * lines, and run wraps them as entries or turns a failure into an invalid-input answer. No state
 * is kept here between calls.
 */
import { z } from "zod"
import { invalidInput } from "../../../../shared/failure"
import { readLogs } from "../../../log"
import { tool } from "../../tool"

/**
 * Bounds both tail and limit, so neither name lets a call ask for more than 2000 lines.
 */
const TAIL_MAX = 2000

export const logs = tool({
  name: "logs",
  title: "Read the app's log",
  description:
    'Gives the last lines of Pelmor\'s own log, oldest first. Use it to find out why something failed: an export that stopped, an app that started anew, a composition that throws while it runs. Messages begin with their area in brackets, such as "[export]", "[compile]" or "[mcp]"; several filters must all match.',
  input: {
    tail: z
      .number()
      .int()
      .min(1)
      .max(TAIL_MAX)
      .optional()
      .describe("How many of the last matching lines. Default 100."),
    level: z
      .enum(["debug", "info", "warn", "warning", "error"])
      .optional()
      .describe("The lowest level: warn gives warnings and errors."),
    since: z.number().optional().describe("Only lines after this time: the ts of an earlier line (milliseconds)."),
    contains: z.string().optional().describe("Only lines that hold this text, whatever its case."),
    grep: z.string().optional().describe("Only lines that match this regular expression, whatever their case."),
    source: z
      .enum(["main", "editor", "worker", "agent"])
      .optional()
      .describe(
        'Only lines of one part of the app: "worker" draws captures and exports, "editor" is the user\'s window.',
      ),
    limit: z.number().int().min(1).max(TAIL_MAX).optional().describe("Another name for tail."),
  },
  readOnly: true,
  async run(filter) {
    try {
      // The filter goes on as it came: with neither tail nor limit given, the number of lines is
      // left to readLogs.
      return { entries: readLogs(filter) }
    } catch (error) {
      // Whatever readLogs throws is answered as a fault of the input, with its message kept.
      throw invalidInput(`${(error as Error).message}. Fix the filter and call again.`)
    }
  },
})
