import type { MadeFrom } from "../../shared/export/made-from"
import type { OfflineMedia } from "../../shared/export/offline"
import type { ExportPlan } from "../../shared/export/plan"
import type { Calls } from "../../shell/shell"
import type { Exporter } from "./exporter"

/** The hidden worker hands over what it draws; `release` gets back the memory of what is written. */
export function frameStreamHandlers(exporter: Exporter, release: Calls["release"]) {
  return {
    "export:begin": (job: string, plan: ExportPlan) => exporter.beginExport(job, plan),
    "export:frame": async (job: string, frame: Uint8Array, index: number) => {
      const reply = await exporter.writeFrame(job, frame, index)
      release(frame)
      return reply
    },
    "export:lacks": (job: string, lack: OfflineMedia) => exporter.lackFound(job, lack),
    "export:end": (job: string, madeFrom?: MadeFrom) => exporter.endExport(job, madeFrom),
  }
}
