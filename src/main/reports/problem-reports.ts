import { Failure } from "../../shared/failure"
import { log } from "../log/log"
import type { CrashReports } from "./crash-reports"
import { buildReport, type ReportInput, type ReportSources, saveReport } from "./report"

interface ProblemReportsOptions {
  crashReports: CrashReports
  /** Where reports lie that go with a mail. */
  folder: string
  /** Where people mail them to; without one they can't. */
  address?: string
  sources: () => Omit<ReportSources, "address">
  openAddress: (address: string) => Promise<void>
  reveal: (path: string) => Promise<void>
}

/** What a person wants the app's makers to know. They see it whole before anything leaves. */
export class ProblemReports {
  constructor(private readonly options: ProblemReportsOptions) {}

  get address(): string | undefined {
    return this.options.address
  }

  async preview(input: ReportInput): Promise<string> {
    return (await this.#build(input)).text
  }

  async send(input: ReportInput): Promise<string> {
    const { summary, text } = await this.#build(input)
    return this.options.crashReports.sendProblemReport(summary, text)
  }

  /** Writes the mail and shows the file to attach, whose path it gives; there is none without the machine's details. */
  async email(input: ReportInput): Promise<string | null> {
    const { address, folder, openAddress, reveal } = this.options
    if (!address) throw new Failure("unavailable", "This build of Pelmor has no address to send reports to.")
    const report = await this.#build(input)
    const path = input.includeDiagnostics ? await saveReport(folder, report) : null
    if (path) await reveal(path).catch((error) => log("warn", `[report] could not show ${path}: ${error.message}`))
    await openAddress(report.mailUrl).catch(() => {
      const attach = path ? `, and attach ${path}` : ""
      throw new Failure("unavailable", `No mail app opened. Write to ${address}${attach}.`)
    })
    return path
  }

  #build(input: ReportInput) {
    return buildReport(input, { ...this.options.sources(), address: this.options.address ?? "" })
  }
}
