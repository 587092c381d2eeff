import { homedir } from "node:os"
import { sep } from "node:path"
import { isEnded } from "../../shared/export/job"
import { Failure } from "../../shared/failure"
import type { Label, LabelColor } from "../../shared/plan/labels"
import type { PlanPatch } from "../../shared/plan/plan"
import { DEFAULT_PUBLISH_TIME } from "../../shared/plan/publish-date"
import type { Dialogs } from "../../shell/shell"
import { exampleCards } from "../examples/examples"
import { openExample } from "../examples/open-example"
import type { Exporter } from "../export/exporter"
import { ifUnreadable } from "../files/if-missing"
import { borrowersOf } from "../library/links/borrowers"
import type { LinkedMedia } from "../library/links/linked-media"
import { warmProbe } from "../media/ffmpeg"
import { duplicateProject } from "../projects/new/duplicate"
import type { Projects } from "../projects/projects"
import { shownDates } from "../publish/dates/dates"
import type { ProjectRecord, ProjectSummary } from "../registry/registry"
import type { Versions } from "../versions/versions"
import type { Workspaces } from "../workspaces/workspaces"
import type { Posters } from "./posters"

interface NewProject {
  width?: number
  height?: number
  fps?: number
  parent?: string
}

/** A project's history starts after its first compile, not ahead of it. */
const HISTORY_AFTER_MS = 3000

interface ListUses {
  workspaces: Workspaces
  projects: Projects
  linkedMedia: LinkedMedia
  versions: Versions
  exporter: Exporter
  posters: Posters
  /** The folder of the app's handbook, with the examples. */
  docsDir: string
}

/** Which projects there are, and what becomes of each as a whole. */
export function listHandlers(
  { workspaces, projects, linkedMedia, versions, exporter, posters, docsDir }: ListUses,
  dialogs: Dialogs,
) {
  const openWatched = async (folder: string): Promise<ProjectRecord> => {
    const record = await projects.open(folder)
    projects.watch(record.id)
    return record
  }
  const pickFolder = async (title: string, startIn: string): Promise<string | undefined> =>
    (await dialogs.open({ pick: "folder", title, startIn }))[0]

  return {
    "project:list": async () => {
      const [rows, posterOf] = await Promise.all([projects.list(), posters.known()])
      const times = new Map(
        await Promise.all(
          workspaces
            .list()
            .map(async ({ id }) => [id, await workspaces.publishTime(id).catch(ifUnreadable(undefined))] as const),
        ),
      )
      const labels = workspaces
        .list()
        .map(async ({ id }) => [id, await workspaces.labels(id).catch(ifUnreadable([]))] as const)
      return {
        root: projects.rootDir,
        newProjectDir: projects.newProjectDir(),
        workspace: workspaces.current()?.id,
        home: homedir(),
        examples: exampleCards(docsDir),
        projects: await Promise.all(
          rows.map(async (row) => {
            const time = times.get(workspaces.of(row.id)?.id ?? "") ?? DEFAULT_PUBLISH_TIME
            const dates = row.available ? await shownDates(row.dir, row.plan, time) : undefined
            return { ...row, poster: posterOf(row.id), ...dates }
          }),
        ),
        labels: Object.fromEntries(await Promise.all(labels)),
      }
    },
    /** One project alone: who has it open asks with each change of the list. */
    "project:info": (project: string) => {
      const { id, name, dir } = projects.get(project)
      return { id, name, dir, workspace: projects.workspaceOf(id)?.id }
    },
    "project:summary": (project: string, seen: Partial<ProjectSummary>) => projects.setSummary(project, seen),
    "project:poster": async (project: string, jpeg: unknown) => {
      await posters.write(projects.get(project).id, jpeg)
      projects.emit("list")
    },

    "project:create": (name: string, { width, height, fps, parent }: NewProject = {}) =>
      projects.create(name, { width, height, fps, parent }),
    "project:pick-location": async (current?: string) => {
      const startIn = current || projects.newProjectDir()
      const title = "Choose where the project goes"
      return (await dialogs.open({ pick: "folder", title, button: "Choose", startIn }))[0] ?? null
    },
    "project:open-example": async (slug: string) => {
      const record = await openExample(projects, docsDir, slug)
      projects.watch(record.id)
      return record
    },
    "project:open": openWatched,
    "project:pick-folder": async () => {
      const folder = await pickFolder("Open a project's folder", projects.newProjectDir())
      return folder ? openWatched(folder) : null
    },
    "project:set-root": async () => {
      const folder = await pickFolder("Choose where projects go", projects.rootDir)
      if (folder) await projects.setRoot(folder)
      return projects.rootDir
    },
    "project:watch": async (project: string) => {
      // The window reads the film meanwhile: what changes from then on has to be told.
      projects.watch(project, { isShown: true })
      void warmProbe()
      await projects.touch(project).catch(() => {})
      setTimeout(() => versions.ensure(project), HISTORY_AFTER_MS).unref()
    },

    "project:rename": async (project: string, name: string) => {
      const old = projects.get(project)
      // The folder takes the new name, and the encoder would lose its file.
      if (exporter.queue.exportJobs().some((job) => !isEnded(job) && job.path.startsWith(old.dir + sep))) {
        throw new Failure("busy", `${old.name} is being exported. Rename it once that is done.`)
      }
      const { record, ...folder } = await projects.renameProject(old.id, name)
      return { id: record.id, name: record.name, dir: record.dir, ...folder }
    },
    "project:duplicate": (project: string) => duplicateProject(projects, project),
    "project:remove": (project: string, deleteFiles?: boolean) => projects.remove(project, deleteFiles === true),
    "project:borrowers": (project: string) => borrowersOf(projects, linkedMedia, project),
    "project:trash": async (project: string) => {
      await projects.remove(project, true)
      return true
    },

    "project:refresh-plans": () => projects.refreshPlans(),
    "project:set-plan": (project: string, patch: PlanPatch) => projects.setPlan(project, patch),
    "project:label-add": (workspace: string, name: string, color?: LabelColor) =>
      workspaces.addLabel(workspace, name, color),
    "project:label-update": (workspace: string, name: string, patch: Partial<Label>) =>
      workspaces.updateLabel(workspace, name, patch),
    "project:label-remove": (workspace: string, name: string) => workspaces.removeLabel(workspace, name),
  }
}
