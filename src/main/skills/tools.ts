/*
 * Gives agents a single tool to list, read and change skills. A call first settles whose skills
 * are meant, then answers a question or checks the operations before anything is written. Changes
 * of text go to the skills service as one step that lands whole or not at all; file operations
 * follow one by one and stay when a later one fails. Whoever listens for changed hears of it in
 * either case.
 */
import { z } from "zod"
import { invalidInput } from "../../shared/failure"
import { optionalProjectId } from "../calls/fields"
import { reads } from "../calls/named-files"
import { type Tool, tool } from "../calls/tool"
import { requireProject } from "../projects/known-project"
import { FILE_OPERATIONS, type FileAction, type MaterialUses } from "./material/file-operations"
import type { SkillOp } from "./operations"
import { WRITABLE } from "./scopes"

/**
 * The prefix alone forbids nothing: a name is refused only when a bundled skill has it too.
 */
const OWN_PREFIX = "pelmor-"

const TEXT_OPS = ["create", "rewrite", "patch", "write_file", "remove_file", "delete"] as const
/** They run in order behind the changes of text. */
const FILE_OPS = Object.keys(FILE_OPERATIONS) as [FileAction, ...FileAction[]]

/**
 * One shape serves all actions, so most fields are optional here and textOp checks what an action
 * of text needs. An unknown field is refused rather than dropped.
 */
const operationField = z.strictObject({
  action: z.enum([...TEXT_OPS, ...FILE_OPS]),
  name: z.string().min(1).describe("The skill's name: lowercase letters, digits and hyphens."),
  content: z.string().optional().describe("The whole SKILL.md, for create and rewrite."),
  oldString: z.string().optional().describe("For patch: the text to replace, exactly as it stands."),
  newString: z.string().optional().describe("For patch."),
  replaceAll: z.boolean().optional().describe("For patch: every place, not just one."),
  filePath: z.string().optional().describe("A supporting file, such as references/look.md."),
  fileContent: z.string().optional().describe("For write_file."),
  source: reads(
    z
      .string()
      .optional()
      .describe(
        "For add_reference: the absolute path of a video, picture or sound, or a link to download. For add_example: a project's folder; defaults to the project's.",
      ),
  ),
  element: z.string().optional().describe("For add_motion: the id of the element that moves, in the project."),
  file: z.string().optional().describe("For study_reference: one video of references/. Defaults to all."),
  as: z.string().optional().describe("The name of what is added or copied."),
})

type Asked = z.output<typeof operationField>
/**
 * Narrows the action as well, so that it can index FILE_OPERATIONS.
 */
const isFileOp = (operation: Asked): operation is Asked & { action: FileAction } =>
  FILE_OPS.some((action) => action === operation.action)

export const skillTools = ({ skills, projects, ...uses }: MaterialUses): Tool[] => [
  tool({
    name: "skill",
    title: "Read and write skills",
    description:
      "Skills are folders with a SKILL.md that tell how this user makes films: read each one that matches the task before you edit. action list shows them, read gives one with its files. operations change them, all or none: write down a way of working that the user confirmed, so that the next film starts with it. add_reference keeps a video whose style the skill describes, and study_reference measures it into notes and frame strips that you can read; add_motion keeps how an element of the project moves; add_example keeps the whole project.",
    example: { action: "read", name: "pelmor-editor" },
    input: {
      action: z.enum(["list", "read"]).optional(),
      name: z.string().optional().describe("The skill to read."),
      projectId: optionalProjectId,
      scope: z
        .enum(WRITABLE)
        .optional()
        .describe("Where to write. Defaults to where the skill is, and to the workspace for a new one."),
      operations: z.array(operationField).optional(),
    },
    async run({ action, name, projectId, scope, operations }, context) {
      const { review, createdInReview, expect } = context
      const project = projectId ? requireProject(projects, projectId) : undefined
      const projectDir = project?.dir
      // With a project only its folder is passed on, even when the context has a workspace; the
      // context's workspace counts only without one.
      const whose = { projectDir, ...(!project && { workspaceDir: context.workspace?.dir }) }
      // Stands before the reads, so listing or reading with this scope needs a project as well.
      if (scope === "project" && !projectDir) {
        throw invalidInput(
          `scope "project" writes to a project's skills/ folder, so it needs projectId. Pass the project's id from projects or open.`,
        )
      }
      // A question wins over operations: a call that has both action read and operations changes
      // nothing.
      if (action === "read") {
        if (!name) throw invalidInput("Pass name, the skill to read. action list shows them.")
        return skills.read(name, whose)
      }
      // A call without action and without operations is a list too.
      if (action === "list" || !operations) {
        const broken = await skills.broken(whose)
        return { ...skills.folders(whose), skills: await listed(), ...(broken.length > 0 && { broken }) }
      }
      if (operations.length === 0) {
        throw invalidInput("Pass operations with at least one change, or use action list or read.")
      }

      // One refused name stops the whole call before anything is written. A copy may name a
      // bundled skill, since it only reads it. A skill of the user's own that starts with the
      // prefix but isn't bundled passes.
      const shipped = new Set((await skills.catalog()).filter(({ bundled }) => bundled).map((entry) => entry.name))
      for (const { name, action } of operations) {
        if (action === "copy" || !name.startsWith(OWN_PREFIX) || !shipped.has(name)) continue
        throw invalidInput(
          `${name} ships with the app and cannot be changed here. Create a skill of your own with another name.`,
        )
      }
      // In a review a single file operation refuses the call with its changes of text, so none of
      // them land.
      const fileOps = operations.filter(isFileOp)
      if (review && fileOps.length > 0) {
        throw invalidInput(
          "A background review changes only skill text. Say which references, motion or examples are worth keeping in your reply instead.",
        )
      }
      // Fields that are missing show here, before the first write. The list may be empty, and the
      // change then still gives the folders and a list for the lines of the file operations.
      const textOps = operations.filter((operation) => !isFileOp(operation)).map(textOp)
      try {
        // Text goes first whatever the order asked: for add_reference followed by create of the
        // same skill, the create runs before the reference is added.
        const changed = await skills.change(textOps, { ...whose, scope, review, createdInReview, expect })
        const added: object[] = []
        // Each waits for the one before it, as study_reference may measure what add_reference has
        // just brought. A failure ends the call with its error, while the text and the earlier
        // files stay.
        for (const operation of fileOps) {
          const place = { ...context, project, scope }
          const { line, result } = await FILE_OPERATIONS[operation.action](operation, place, {
            skills,
            projects,
            ...uses,
          })
          // The lines join those of the text, so changes tells of both, while added holds results
          // of file operations alone.
          changed.changes.push(line)
          added.push(result)
        }
        return { ...changed, ...(added.length > 0 && { added }) }
      } finally {
        // Some of them may have landed before one failed.
        skills.emit("changed")
      }

      // The folder's path is taken out of each entry; reading a skill gives it.
      async function listed() {
        return (await skills.catalog(whose)).map(({ dir: _, ...entry }) => entry)
      }
    },
  }),
]

/** Each change with what it needs, or what to pass. */
function textOp(asked: Asked): SkillOp {
  // Only fields without which the action can't run are named; replaceAll, for one, may be left
  // out.
  const needed = {
    create: ["content"],
    rewrite: ["content"],
    patch: ["oldString", "newString"],
    write_file: ["filePath", "fileContent"],
    remove_file: ["filePath"],
    delete: [],
  }[asked.action as (typeof TEXT_OPS)[number]] as (keyof Asked)[]
  // Only undefined counts as missing. A patch with an empty newString passes, and so takes the old
  // text out. When several are missing, the first is named: a patch with neither string hears of
  // oldString.
  const missing = needed.find((field) => asked[field] === undefined)
  if (missing) throw invalidInput(`${asked.action} of ${asked.name} needs ${missing}. Pass it and call again.`)
  return asked as SkillOp
}
