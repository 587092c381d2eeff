import { extname } from "node:path"
import { z } from "zod"
import type { ExportRange } from "../../../shared/export/plan"
import { BUILTIN_PRESETS } from "../../../shared/export/presets"
import { invalidInput } from "../../../shared/failure"
import { HANDOFF_FORMATS, type HandoffFormat, handoffFormat } from "../../../shared/handoff/format"
import { projectIdField, timeField } from "../../calls/fields"
import { writes } from "../../calls/named-files"
import { requireAbsolute } from "../../calls/output"
import { type ToolContext, tool } from "../../calls/tool"
import { readPackageJson } from "../../files/project/package-json"
import { freePath } from "../../files/writing/free-name"
import { requireProject } from "../../projects/known-project"
import type { ProjectRecord } from "../../registry/registry"
import type { ExportHost } from "../export-scene"
import { exportSettings } from "../export-settings"
import { exportHandoff } from "../handoff/export-handoff"
import { exportTarget, normalizeConfig } from "../target"
import type { UserPresets } from "../user-presets"
import { renderScene } from "./render-scene"
import { exportRange, presetSettings } from "./settings"

interface Asked {
  scene: string
  path?: string
  range?: ExportRange
  overwrite?: boolean
  preset?: string
  loudness?: number | null
  allowOffline?: boolean
}

export interface ExportToolHost extends ExportHost {
  exportPresets: UserPresets
}

const PRESETS = BUILTIN_PRESETS.map(({ id }) => `"${id}"`).join(", ")

export const exportTool = (host: ExportToolHost) =>
  tool({
    name: "export",
    title: "Export a scene",
    description:
      "Renders a scene to a video or audio file, or writes its captions or its cut for other editors. Export only when the user asks for a file; to look at your work use capture. The call lasts until the file is finished, minutes for a long scene, and the export stops when the call is cancelled. One that takes longer than twelve minutes goes on by itself: the answer has its jobId for export_jobs. Tell the user where the file is, and the answer's warnings.",
    example: { projectId: "teaser", id: "main", preset: "youtube-1080" },
    input: {
      projectId: projectIdField,
      id: z.string().min(1).describe("The scene's id, from context."),
      path: writes(
        z
          .string()
          .optional()
          .describe(
            "The file, as an absolute path. Its extension chooses the format: .mp4, .mov, .webm, .ogg, .wav, .mp3, .m4a; .srt, .vtt (captions); .fcpxml, .xml (the cut). Defaults to exports/<scene id>.mp4 in the project.",
          ),
      ),
      range: z
        .array(timeField)
        .length(2)
        .optional()
        .describe(
          'Only a part of the scene: [start, end], written as the times of capture, but counted from the scene\'s own start whatever its work area, and frames at its own rate: "48f" is 2 s at 24 per second. Defaults to the work area.',
        ),
      overwrite: z
        .boolean()
        .optional()
        .describe('true: replaces the file at the path. Otherwise that stays, and the new one becomes "name 2.mp4".'),
      preset: z
        .string()
        .optional()
        .describe(
          `Where the file is going: ${PRESETS}, or the name of a preset that the user saved. Defaults to the settings that the scene keeps, else an H.264 MP4 of its size.`,
        ),
      allowOffline: z
        .boolean()
        .optional()
        .describe(
          "true: exports although media is missing, with a red slate in its place, or captions. Only when the user wants that.",
        ),
      loudness: z
        .number()
        .nullable()
        .optional()
        .describe("The loudness to reach, in LUFS: -14 for online video; null keeps the level of the mix.")
        .meta({ examples: [-14] }),
      format: z.enum(HANDOFF_FORMATS).optional().describe("Writes captions or the cut without a path."),
    },
    async run({ projectId, id: scene, format, range: times, ...asked }, context) {
      const project = requireProject(host.projects, projectId)
      if (asked.path) requireAbsolute(asked.path, "path")
      const order = { ...asked, scene, range: exportRange(times) }
      const handoff = format ?? handoffFormat(asked.path ?? "")
      return handoff ? handOff(host, project, handoff, order) : render(host, project, order, context)
    },
  })

async function render(host: ExportToolHost, project: ProjectRecord, asked: Asked, context: ToolContext) {
  const { scene, path, range, overwrite, allowOffline } = asked
  await host.projects.ensureCompiles(project.id)
  if (context.mayRead) await host.worker.ask("export:check", { projectId: project.id, id: scene, range })
  const config = normalizeConfig(await settingsFor(host.exportPresets, project, asked), path)
  const wanted = await exportTarget(project.dir, scene, config.format, path)
  // From here to the job's start nothing waits, so no other export can take the name.
  const free = overwrite ? wanted : freePath(wanted, host.exporter.queue.pathTaken)
  const request = { projectId: project.id, sceneId: scene, path: free, config, range, allowOffline }
  const finished = await renderScene(host, request, context)
  return finished.path === wanted ? finished : { ...finished, keptExisting: wanted }
}

async function settingsFor(presets: UserPresets, { dir }: ProjectRecord, { scene, preset, loudness }: Asked) {
  const settings = preset ? await presetSettings(presets, preset) : exportSettings(await readPackageJson(dir), scene)
  return loudness === undefined ? settings : { ...settings, audio: { ...settings?.audio, loudness } }
}

function handOff(host: ExportHost, project: ProjectRecord, format: HandoffFormat, asked: Asked) {
  const { scene, path, range, overwrite } = asked
  if (path && handoffFormat(path) !== format) {
    throw invalidInput(
      `path ends in ${extname(path) || "no extension"} but format is ${format}. End path in .${format}, or leave format out and let the extension choose.`,
    )
  }
  return exportHandoff(host, project.id, scene, format, path, { replace: overwrite, range })
}
