/*
 * Takes a page's calls about reports and hands them to CrashReports and ProblemReports. The
 * declared parameter types are not checked at run time, so input is narrowed first: crash reports
 * and the machine's details count as wanted only when the value is exactly true.
 */
import { isRecord } from "../../shared/is-record"
import { log } from "../log/log"
import type { CrashReports } from "./crash-reports"
import type { ProblemReports } from "./problem-reports"
import type { ReportInput } from "./report"

interface Reports {
  crashReports: CrashReports
  problemReports: ProblemReports
}

export function reportHandlers({ crashReports, problemReports }: Reports) {
  return {
    "app:diagnostics": async () => ({
      ...(await crashReports.status()),
      /** Where people mail their reports to. */
      supportAddress: problemReports.address,
    }),
    "app:set-crash-reports": async (isOn: boolean) => ({
      ...(await crashReports.setCrashReports(isOn === true)),
      supportAddress: problemReports.address,
    }),
    "app:renderer-error": (error: { message?: string; stack?: string; source?: string }) => {
      // Ends up as the event's process tag, so whatever isn't "worker" counts as "editor".
      const source = error.source === "worker" ? "worker" : "editor"
      // Logged even while crash reports are off, when the capture below does nothing.
      log("error", error.stack || error.message || "error", source)
      crashReports.captureRendererError({ ...error, message: String(error.message ?? "error"), source })
    },
    "app:report-preview": (input: ReportInput) => problemReports.preview(checked(input)),
    "app:report-send": (input: ReportInput) => problemReports.send(checked(input)),
    "app:report-email": (input: ReportInput) => problemReports.email(checked(input)),
  }
}

/** The report itself takes nothing but texts. */
function checked(input: unknown): ReportInput {
  // What isn't a record becomes an empty input, which still builds a report, headed "(no
  // description)".
  const given = isRecord(input) ? input : {}
  return { ...given, includeDiagnostics: given.includeDiagnostics === true }
}
