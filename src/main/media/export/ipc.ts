import type { ExportPlan } from "../../../shared/export/plan"
import type { Calls } from "../../../shell/shell"
import type { Exporter } from "./exporter"

/** The hidden worker hands over what it draws; `release` gets back the memory of what is written. */
export function installExportIpc(calls: Pick<Calls, "handle">, exporter: Exporter, release: Calls["release"]): void {
  calls.handle("export:begin", (_caller, job: string, plan: ExportPlan) => exporter.beginExport(job, plan))
  calls.handle("export:frame", async (_caller, job: string, frame: Uint8Array, index: number) => {
    const reply = await exporter.writeFrame(job, frame, index)
    release(frame)
    return reply
  })
  calls.handle("export:end", (_caller, job: string) => exporter.endExport(job))
}
