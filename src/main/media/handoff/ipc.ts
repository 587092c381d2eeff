/*
 * Answers a window's request to export a scene for another program; the format comes as plain
 * text, so an unknown one is refused as invalid input before the export starts.
 */
import { invalidInput } from "../../../shared/failure"
import { HANDOFF_FORMATS } from "../../../shared/handoff/format"
import type { Calls } from "../../../shell/shell"
import { exportHandoff, type HandoffHost } from "./export-handoff"

export function installHandoffIpc(calls: Pick<Calls, "handle">, host: HandoffHost): void {
  calls.handle("project:handoff", (_caller, project: string, scene: string, asked: string, path?: string) => {
    const format = HANDOFF_FORMATS.find((known) => known === asked)
    if (!format) throw invalidInput(`${asked} is not a captions or timeline format.`)
    return exportHandoff(host, project, scene, format, path)
  })
}
