import type { ExportRange } from "../../../shared/export/plan"
import type { HandoffFormat, HandoffResult } from "../../../shared/handoff/format"
import { isTaken } from "../../files/paths"
import { log } from "../../log/log"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import type { Exporter } from "../exporter"
import { exportTarget, requireNotPlayed } from "../target"
import { writeHandoff } from "./write-handoff"

/** What a handoff needs of the app. */
export interface HandoffHost {
  projects: Pick<Projects, "get" | "ensureCompiles">
  worker: Worker
  exporter: Pick<Exporter, "makeWay">
}

interface HandoffOptions {
  /** A file at the path goes to the trash. It is kept otherwise. */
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
  if (replace) await requireNotPlayed(asked, plan.plays)
  const isOver = replace && (await isTaken(asked)) && (await host.exporter.makeWay(asked))
  const result = await writeHandoff(plan, format, asked, isOver)
  log("info", `[handoff] wrote ${format} for ${id}/${sceneId}: ${result.path}`)
  return result.path === asked ? result : { ...result, keptExisting: asked }
}
