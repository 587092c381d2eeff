/*
 * Writes a problem report to a JSON file in the shared data folder, along with the version, the
 * platform and recent log lines. The report's id is also its file name, and it comes from the
 * signature if there is one, otherwise from random bytes. That makes the file itself the record of
 * what was already reported: a second report with the same signature finds it and writes nothing.
 */
import { randomBytes } from "node:crypto"
import { platform, release } from "node:os"
import { join } from "node:path"
import { z } from "zod"
import { invalidInput } from "../../../shared/failure"
import { tool } from "../../calls/tool"
import { sha1 } from "../../files/content/sums"
import { exists } from "../../files/paths"
import { writeFileAtomic } from "../../files/writing/write-file"
import { readLogs } from "../../log/log"
import type { Projects } from "../../projects/projects"
import { sharedPaths } from "../../workspaces/workspace-files"

const LOG_LINES = 200
const ID_LENGTH = 12

export const feedback = (projects: Pick<Projects, "rootDir">, version: string) =>
  tool({
    name: "feedback",
    title: "Report a problem with Pelmor",
    description:
      "Keeps a report of a fault in Pelmor, or of something that it lacks, as a file on this machine; nothing is sent. Use it when a tool does not do what it says, not for mistakes in the user's project. Tell the user where the report is.",
    example: { title: "capture shows the frame before", category: "bug", initiatedBy: "agent" },
    input: {
      title: z.string().min(1).describe("The problem in one line."),
      category: z.enum(["bug", "idea", "docs", "performance", "other"]),
      initiatedBy: z.enum(["user", "agent"]).describe('"user" only if they asked for the report.'),
      quote: z.string().optional().describe("What the user said, in their words."),
      details: z.string().optional().describe("What you did, what happened, and what you expected."),
      signature: z
        .string()
        .optional()
        .describe("Names the fault in the same words each time, so that it is reported once: tool, code, cause."),
      files: z.array(z.string()).optional().describe("Files that show it, if the user asked to name them."),
    },
    async run(report) {
      const { initiatedBy, files, signature } = report
      // An empty list passes. The files are kept as the names given; their contents are not read
      // here.
      if (files?.length && initiatedBy !== "user") {
        throw invalidInput(
          "Only a report the user asked for may attach files. Describe the problem in details instead.",
        )
      }
      // The same signature gives the same digits each time, which the duplicate test relies on.
      // Without one, 8 random bytes give 16 hex digits, of which the first 12 are kept.
      const digits = signature ? sha1(signature) : randomBytes(8).toString("hex")
      const id = digits.slice(0, ID_LENGTH)
      const path = join(sharedPaths(projects.rootDir).data, "feedback", `${id}.json`)
      // Only a signed report can be a duplicate. The earlier file stays as it was, so new details
      // in the second report are not added to it.
      if (signature && (await exists(path))) return { id, duplicate: true, path }
      const about = { at: new Date().toISOString(), version, platform: `${platform()} ${release()}` }
      // Log lines are read only now, once it is clear that a file will be written.
      const kept = { id, ...report, ...about, logs: readLogs({ tail: LOG_LINES }) }
      await writeFileAtomic(path, `${JSON.stringify(kept, null, 1)}\n`)
      return { id, duplicate: false, path }
    },
  })
