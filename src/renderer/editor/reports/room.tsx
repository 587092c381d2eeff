/*
 * Gathers the reporting features into one Room: a Help command, dialogs, notices and a Privacy
 * setting.
 */
import type { Room } from "../commands/room"
import { CrashReportSettings } from "./crash-report-settings"
import { CrashReportsPrompt } from "./crash-reports-prompt"
import { fileTroubles } from "./file-troubles"
import { openReport, ReportDialog } from "./report-dialog"

export const REPORTS: Room = {
  commands: [
    {
      id: "help.report",
      title: "Report a Problem...",
      words: "bug feedback support crash",
      menu: "Help",
      group: 2,
      run: openReport,
    },
  ],
  // A function, so that the components are created when the caller renders them and not as the
  // module loads.
  dialogs: () => (
    <>
      <ReportDialog />
      <CrashReportsPrompt />
    </>
  ),
  waiting: fileTroubles,
  settings: [{ group: "Privacy", view: CrashReportSettings }],
}
