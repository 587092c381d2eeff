/*
 * Passes a scene to exportHandoff once the format that was asked for is known.
 */
import { invalidInput } from "../../../shared/failure"
import { HANDOFF_FORMATS, type HandoffFormat } from "../../../shared/handoff/format"
import { exportHandoff, type HandoffHost } from "../handoff/export-handoff"

export function handoffHandlers(host: HandoffHost) {
  return {
    "project:handoff": (project: string, scene: string, asked: HandoffFormat, path?: string) => {
      // Types check nothing at run time, so "mp4" can arrive here; it finds no match and is
      // refused.
      const format = HANDOFF_FORMATS.find((known) => known === asked)
      if (!format) throw invalidInput(`${asked} is not a captions or timeline format.`)
      return exportHandoff(host, project, scene, format, path)
    },
  }
}
