import { dirname } from "node:path"
import type { ExportRange } from "../../../shared/export/plan"
import type { HandoffFormat, HandoffResult } from "../../../shared/handoff/format"
import { serial } from "../../files/serial"
import { log } from "../../log/log"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import { exportTarget, freePath } from "../target"
import { writeHandoff } from "./write-handoff"

/** What a handoff needs of the app. */
export interface HandoffHost {
  projects: Pick<Projects, "get" | "ensureCompiles">
  worker: Worker
  exporter: { queue: { pathTaken: (path: string) => boolean } }
}

interface HandoffOptions {
  /** Writes over a file at the path, which is kept otherwise. */
  replace?: boolean
  range?: ExportRange
}

/** Hands a scene to another program: the worker resolves it, and nothing is rendered. */
export async function exportHandoff(
  host: HandoffHost,
  projectId: string,
  sceneId: string,
  format: HandoffFormat,
  path?: string,
  { replace, range }: HandoffOptions = {},
): Promise<HandoffResult> {
  await host.projects.ensureCompiles(projectId)
  const { id, dir } = host.projects.get(projectId)
  const asked = await exportTarget(dir, sceneId, format, path)
  const plan = await host.worker.ask("handoff", { projectId: id, id: sceneId, range })
  // Two at once must not find the same name free.
  const result = await serial(`handoff ${dirname(asked)}`, () =>
    writeHandoff(plan, format, replace ? asked : freePath(asked, host.exporter.queue.pathTaken)),
  )
  log("info", `[handoff] wrote ${format} for ${id}/${sceneId}: ${result.path}`)
  return result.path === asked ? result : { ...result, keptExisting: asked }
}
