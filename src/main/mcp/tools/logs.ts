/*
 * Serves the app's log as a read-only tool with a small default size. The schema checks the
 * filter, run settles how many lines to ask for, readLogs finds them, and each entry is trimmed
 * before it goes out. A failure while reading comes back as invalid input.
 */
import { z } from "zod"
import { invalidInput } from "../../../shared/failure"
import { tool } from "../../calls/tool"
import { readLogs } from "../../log/log"

const TAIL_MAX = 2000
/** More of them would cost an agent thousands of tokens that it didn't ask for. */
const TAIL = 30

export const logs = tool({
  name: "logs",
  title: "Read the app's log",
  description:
    'Gives the last lines of Pelmor\'s own log, oldest first. Use it to find out why something failed. Messages begin with their area: "[export]", "[compile]", "[mcp]". Several filters must all match.',
  example: { level: "warn", tail: 20 },
  input: {
    tail: z
      .number()
      .int()
      .min(1)
      .max(TAIL_MAX)
      .optional()
      .describe("How many of the last matching lines. Defaults to 30."),
    level: z.enum(["debug", "info", "warn", "warning", "error"]).optional().describe("The lowest level to give."),
    since: z.number().optional().describe("Only lines after the ts of an earlier one."),
    contains: z.string().optional().describe("Only lines that hold this text."),
    grep: z.string().optional().describe("Only lines that match this regular expression."),
    source: z
      .enum(["main", "editor", "worker", "agent"])
      .optional()
      .describe('"worker" draws captures and exports, "editor" is the user\'s window.'),
    limit: z.number().int().min(1).max(TAIL_MAX).optional().describe("Another name for tail."),
  },
  readOnly: true,
  async run(filter) {
    try {
      // The order decides: tail wins over limit, and 30 applies when both are missing. With limit
      // 5 alone, tail becomes 5. The spread must come first, or an undefined tail in the filter
      // could undo this.
      const found = readLogs({ ...filter, tail: filter.tail ?? filter.limit ?? TAIL })
      // Drops time from each entry and leaves its other fields as they are.
      return { entries: found.map(({ time, ...entry }) => entry) }
    } catch (error) {
      throw invalidInput(`${(error as Error).message}. Fix the filter and call again.`)
    }
  },
})
