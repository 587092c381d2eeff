import { z } from "zod"
import { round } from "../../../shared/numbers"
import { projectIdField } from "../../calls/fields"
import { tool } from "../../calls/tool"
import { requireProject } from "../../projects/known-project"
import type { Projects } from "../../projects/projects"
import type { Worker } from "../../windows/worker"
import { checkMix } from "../mix/check-mix"

export const check = ({ projects, worker }: { projects: Projects; worker: Worker }) =>
  tool({
    name: "check",
    title: "Check for problems",
    description:
      "Looks for what would go wrong on screen or in an export: black frames, elements that never show, missing media, misspelt props and values, timing that is rarely meant, shader errors, and in a scene's sound clipping, clicks and music nobody can hear. Run it on the scene before you say that your work is done, and fix each error or know why it is meant. It draws nothing: look at the result with capture too.",
    example: { projectId: "teaser", id: "main" },
    input: {
      projectId: projectIdField,
      id: z.string().min(1).describe('The scene or element to check: its id, such as "main", or "<file>:<id>".'),
    },
    readOnly: true,
    async run({ projectId, id }, { signal }) {
      const project = requireProject(projects, projectId).id
      await projects.ensureCompiles(project)
      const order = { projectId: project, id }
      const checked = await worker.ask("check", order, signal)
      const { issues, stats } = checked
      if (!stats.frameRate) return checked
      try {
        const mix = await checkSound(worker, order, signal)
        return mix ? { issues: [...issues, ...mix.issues], stats: { ...stats, audio: mix.audio } } : checked
      } catch (error) {
        if (signal.aborted) throw error
        return { issues: [...issues, unchecked(error as Error)], stats }
      }
    },
  })

async function checkSound(worker: Worker, scene: { projectId: string; id: string }, signal: AbortSignal) {
  const { clips, duration } = await worker.ask("audio-plan", scene, signal)
  if (clips.length === 0) return undefined
  const { issues, peakDb, lufs, beds } = await checkMix(clips, duration, signal)
  const weighed = beds.map(({ clip, lufs, mixLufs }) => ({ clip, lufs: level(lufs), mixLufs: level(mixLufs) }))
  return {
    issues: issues.map(({ ranges, ...issue }) => ({
      ...issue,
      ...(ranges && { ranges: ranges.map(([start, end]) => ({ start, end })) }),
    })),
    audio: { clips: clips.length, peakDb: level(peakDb), lufs, ...(weighed.length > 0 && { beds: weighed }) },
  }
}

const unchecked = ({ message }: Error) => ({
  code: "audio-unchecked",
  severity: "warning",
  message: `The mix could not be measured (${message}). Look at each source with media_waveform instead.`,
})

/** JSON has no infinity, which is the level of silence. */
const level = (db: number | null) => (db !== null && Number.isFinite(db) ? round(db, 1) : null)
