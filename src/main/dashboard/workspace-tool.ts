import { isAbsolute, join } from "node:path"
import { z } from "zod"
import { Failure, invalidInput } from "../../shared/failure"
import { round } from "../../shared/numbers"
import { LABEL_COLORS } from "../../shared/plan/labels"
import { STAGES } from "../../shared/plan/plan"
import { optionalProjectId } from "../calls/fields"
import { reads } from "../calls/named-files"
import { type Tool, tool } from "../calls/tool"
import { jsonText } from "../files/content/json"
import { ifMissing, ifUnreadable } from "../files/if-missing"
import { readOwn } from "../files/project/own-files"
import { firstOther } from "../library/real-media"
import type { SharedLibraries } from "../library/scoped/shared-libraries"
import { requireProject } from "../projects/known-project"
import type { Projects } from "../projects/projects"
import { shownDates } from "../publish/dates/dates"
import type { WorkspaceRecord } from "../registry/registry"
import { resolveMentions } from "../skills/resolve-mentions"
import type { Skills } from "../skills/skills"
import { PLATFORMS } from "../workspaces/accounts"
import { ShownTexts } from "../workspaces/shown-texts"
import {
  identityTemplate,
  readIdentityFile,
  readMeta,
  shownIdentity,
  workspacePaths,
} from "../workspaces/workspace-files"
import type { Workspaces } from "../workspaces/workspaces"

interface Uses {
  workspaces: Workspaces
  projects: Projects
  libraries: SharedLibraries
  skills: Skills
}

const ACTIONS = [
  "list",
  "get",
  "create",
  "update",
  "set_identity",
  "link_account",
  "unlink_account",
  "move_project",
  "switch",
  "set_plan",
  "set_labels",
  "assets",
  "import_assets",
] as const

/** What of a workspace these change. */
const CHANGED: Partial<Record<(typeof ACTIONS)[number], "meta" | "identity" | "assets">> = {
  ...{ update: "meta", set_identity: "identity", link_account: "meta", unlink_account: "meta", set_labels: "meta" },
  ...{ move_project: "meta", import_assets: "assets" },
}

type Scope = "workspace" | "shared"
const SCOPES: readonly [Scope, Scope] = ["workspace", "shared"]
/** Files are listed with what is known of them by then. */
const PROBE_MS = 5000

/** What the `platform` of an account may be. */
const platformField = z.enum(PLATFORMS as unknown as [string, ...string[]]).optional()

export const workspaceTools = (uses: Uses): Tool[] => {
  const { workspaces, projects, libraries } = uses
  const shown = new ShownTexts()
  return [
    tool({
      name: "workspace",
      title: "Work with workspaces",
      description:
        "A workspace is a channel or a client: its identity file says what its films are like, and its projects, labels, skills and media belong together. get describes one; read its identity before you plan a film. set_plan moves a project's stage and publish date. assets lists the media that several films share, import_assets adds to it.",
      example: { action: "get" },
      input: {
        action: z.enum(ACTIONS).optional().describe("Defaults to list."),
        workspace: z
          .string()
          .optional()
          .describe("Its id. Defaults to that of the project or this chat, else the open one."),
        scope: z.enum(SCOPES).optional().describe("Which library: this workspace's, or the one that all share."),
        files: reads(z.array(z.string()).optional().describe("For import_assets: absolute paths.")),
        projectId: optionalProjectId,
        name: z.string().optional(),
        icon: z.string().optional(),
        content: z.string().optional().describe("For set_identity: the whole workspace.md."),
        url: z.string().optional().describe("For accounts: the profile's address, or an @handle with platform."),
        platform: platformField,
        plan: z
          .strictObject({
            stage: z.enum([...STAGES, ""]).optional(),
            publishAt: z.string().optional().describe("YYYY-MM-DD, or a date and time with its offset."),
            labels: z.array(z.string()).optional(),
          })
          .optional(),
        labels: z
          .array(
            z.strictObject({ name: z.string(), color: z.enum(LABEL_COLORS).optional(), from: z.string().optional() }),
          )
          .optional()
          .describe("For set_labels: the whole list."),
      },
      async run({ action = "list", workspace: given, projectId, ...asked }, context) {
        const project = projectId ? requireProject(projects, projectId).id : undefined
        const reader = context.chatId ?? context.runKey
        const describe = async (id: string) => {
          const found = await describeWorkspace(uses, id)
          shown.note(reader, identityOf(id), found.identity)
          shown.note(reader, labelsOf(id), jsonText(found.labels))
          return found
        }
        const need = <T>(value: T | undefined, sentence: string): T => {
          if (value === undefined || value === "") throw invalidInput(sentence)
          return value
        }
        if (action === "list") {
          const rows = workspaces.list().map(({ id, name, icon, dir, projects }) => ({
            ...{ id, name, icon, dir, projects },
            current: workspaces.current()?.id === id,
          }))
          return { workspaces: rows }
        }
        if (action === "create") {
          const name = need(asked.name, "Pass name, the new workspace's name.")
          return { created: await describe((await workspaces.create(name, { icon: asked.icon })).id) }
        }
        const own = project ? workspaces.of(project) : context.workspace
        const target = given ? workspaces.get(given) : (own ?? workspaces.of())
        if (!target) throw new Failure("not-found", "There is no workspace yet. Make one with action create.")
        const { id } = target
        const changed = asked.scope === "shared" ? undefined : CHANGED[action]
        // A chat's agent changes its own workspace, and others when the person allows it.
        if (changed && id !== context.workspace?.id) await context.mayChange?.([workspacePaths(target.dir)[changed]])

        switch (action) {
          case "update": {
            if (!asked.name && !asked.icon) throw invalidInput("Pass name or icon to change.")
            const { name, icon } = asked
            return describe((await workspaces.update(id, { ...(name && { name }), ...(icon && { icon }) })).id)
          }
          case "set_identity": {
            const now = await readIdentityFile(target.dir)
            if (now.trim() && now !== identityTemplate(target.name)) shown.require(reader, identityOf(id), now)
            await workspaces.setIdentity(id, asked.content, now)
            return describe(id)
          }
          case "link_account":
          case "unlink_account": {
            const url = need(asked.url, "Pass url: the account's profile URL, or an @handle with platform.")
            const platform = PLATFORMS.find((one) => one === asked.platform)
            if (action === "link_account") await workspaces.linkAccount(id, url, platform)
            else await workspaces.unlinkAccount(id, url, platform)
            return describe(id)
          }
          case "move_project":
            if (!project || !given) {
              throw invalidInput("Pass projectId and workspace: the project to move and where it goes.")
            }
            await workspaces.moveProject(project, id)
            return { projectId: project, workspace: id, note: "Its folder stays where it is." }
          case "switch":
            await workspaces.open(id)
            return describe(id)
          case "set_plan": {
            if (!project || !asked.plan) {
              throw invalidInput(
                'Pass projectId and plan: { stage, publishAt, labels }, with "" or [] to clear a field.',
              )
            }
            const plan = await projects.setPlan(project, asked.plan)
            const { dir } = projects.get(project)
            const { movesTo, plan: held } = await shownDates(dir, plan, await workspaces.publishTime(own?.id ?? id))
            // Only people move what is on their channel.
            const note = `Its video still goes public on YouTube at ${held?.publishAt}. Only the user can move that: on the Export page.`
            return { projectId: project, plan, ...(movesTo !== undefined && { note }) }
          }
          case "set_labels": {
            const labels = need(
              asked.labels,
              "Pass labels: the workspace's whole list of { name, color }, with from to rename one.",
            )
            const changed = await workspaces.setLabels(id, (now) => {
              if (now.length > 0) shown.require(reader, labelsOf(id), jsonText(now))
              return labels
            })
            shown.note(reader, labelsOf(id), jsonText(changed.labels))
            const note = "These projects keep their old labels: their package.json could not be rewritten."
            return { workspace: id, ...changed, ...(changed.skipped.length > 0 && { note }) }
          }
          case "assets":
            return Object.fromEntries(
              await Promise.all(
                (asked.scope ? [asked.scope] : SCOPES).map(async (scope) => [
                  scope,
                  await listed(libraries, workspaces.get(id), scope),
                ]),
              ),
            )
          case "import_assets": {
            const files = need(asked.files, "Pass files: the absolute paths of the files to copy into the library.")
            for (const file of files) {
              const other = isAbsolute(file) ? await firstOther(file).catch(ifMissing(undefined)) : undefined
              if (other === undefined) continue
              throw invalidInput(`${other} holds no picture, sound or captions. Pass media files, or a folder of them.`)
            }
            const imported = await libraries.importToLibrary(workspaces.get(id), asked.scope ?? "workspace", files)
            return { imported, note: "Copies; the originals stay. Write each as a src." }
          }
          default:
            return describe(id)
        }
      },
    }),
  ]
}

const identityOf = (id: string) => `workspace.md of ${id}`
const labelsOf = (id: string) => `The list of labels of ${id}`

/** All that there is to know of a workspace before a film is planned. */
async function describeWorkspace({ workspaces, projects, skills }: Uses, id: string) {
  const { name, icon, dir } = workspaces.list().find((workspace) => workspace.id === id)!
  const current = workspaces.current()?.id === id
  const paths = workspacePaths(dir)
  const [identity, meta, method] = await Promise.all([
    shownIdentity(dir),
    readMeta(dir),
    readOwn(dir, ".pelmor/research.md").catch(ifUnreadable(null)),
  ])
  const places = { root: () => projects.rootDir, workspace: () => workspaces.get(id), skills }
  const mentions = await resolveMentions(places, id, identity, method ?? "").catch(ifUnreadable([]))
  return {
    ...{ id, name, icon, dir, current, identityFile: paths.identity, identity },
    accounts: meta?.accounts ?? [],
    labels: meta?.labels ?? [],
    skillsDir: paths.skills,
    assetsDir: paths.assets,
    researchMethod: join(paths.data, "research.md"),
    researchDir: join(paths.data, "research"),
    ...(mentions.length > 0 && { mentions }),
  }
}

/** What a library holds, as a `src` names it. */
async function listed(libraries: SharedLibraries, workspace: WorkspaceRecord, scope: Scope) {
  const { root, assets } = await libraries.library(workspace, scope, PROBE_MS)
  const files = assets.map(({ path, kind, size, probed }) => {
    const { duration, width, height } = probed ?? {}
    return {
      ...{ src: path, kind, bytes: size },
      ...(duration && { duration: round(duration, 2) }),
      ...(width && { width, height }),
    }
  })
  return { dir: root, files }
}
