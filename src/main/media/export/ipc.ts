import type { ExportPlan } from "../../../shared/export/plan"
import type { Calls } from "../../../shell/shell"
import type { Exporter } from "./exporter"

/** The hidden worker hands over what it draws. */
export function installExportIpc(calls: Pick<Calls, "handle">, exporter: Exporter): void {
  calls.handle("export:begin", (_caller, job: string, plan: ExportPlan) => exporter.beginExport(job, plan))
  calls.handle("export:frame", (_caller, job: string, frame: Uint8Array, index: number) =>
    exporter.writeFrame(job, frame, index),
  )
  calls.handle("export:end", (_caller, job: string) => exporter.endExport(job))
}
