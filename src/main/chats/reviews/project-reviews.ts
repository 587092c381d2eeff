/*
 * Carries a review order through to a verdict: it finds the brief, compiles the project, picks a
 * scene and a harness, renders the scene, has the reviewer run on the result and reads its answer.
 * Cheap checks come before the slow rendering. The render lives in a temporary folder and the
 * reviewer's access hangs on a session key, and both end with the review however it ends. One set
 * of project ids keeps two reviews of the same project from running at once.
 */
import { mkdtemp, readFile, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import type { ReviewHarness } from "../../../shared/chat/chat"
import { Failure, invalidInput } from "../../../shared/failure"
import { mcpUrl } from "../../endpoint/address"
import type { SessionKeys } from "../../endpoint/session-keys"
import type { ExportHost } from "../../export/export-scene"
import { renderScene } from "../../export/tools/render-scene"
import { ifUnreadable } from "../../files/if-missing"
import { harnessLabel } from "../../harness/harnesses"
import type { HarnessRegistry } from "../../harness/registry"
import type { LinkedMedia } from "../../library/links/linked-media"
import { timeLimit } from "../../processes/time-limit"
import { requireProject } from "../../projects/known-project"
import type { Projects } from "../../projects/projects"
import type { Transcriber } from "../../speech/transcriber"
import { pickReviewHarness } from "./pass/harnesses"
import { REVIEW_BUDGET_MS } from "./pass/launch"
import { type ReviewBrief, type ReviewedScene, reviewPrompt } from "./pass/prompt"
import { reviewCanceled, runReviewPass } from "./pass/run-pass"
import { compileVerdict, type ReviewVerdict, readVerdict } from "./pass/verdict"

const BRIEF_FILE = "brief.md"
/**
 * In characters. A brief.md that is longer is refused, while a brief handed in with the order is
 * cut.
 */
const BRIEF_MAX = 32_000
/**
 * The prompt tells the reviewer that the render is 720p, so the two have to change together.
 */
const RENDER_LINES = 720
/**
 * The message in #render names the 8 minutes as plain text and has to follow a change here.
 */
const RENDER_MAX_MS = 8 * 60_000

export interface ReviewOrder {
  projectId: string
  /** The scene's id. */
  scene?: string
  harness?: ReviewHarness
  model?: string
  /** In place of the project's own. */
  brief?: ReviewBrief
  /** Of several scenes, takes the active one, or the first of these where that is none of them. */
  activeScene?: boolean
  /**
   * Matters only together with activeScene, since several scenes without it are refused.
   */
  editedScenes?: readonly string[]
  /** Whom to try, the best first. */
  order?: readonly ReviewHarness[]
  /** Gives source that doesn't compile as a finding, not as a failure. */
  compileErrorAsFinding?: boolean
  /** The name under which the reviewer's looks are told. */
  runId?: string
  /**
   * Source that doesn't compile goes from "preparing" straight to "verdict" and gives no reviewer
   * or scene.
   */
  onStage?(stage: ReviewStage, who?: { reviewer: string; scene: string }): void
  signal: AbortSignal
}

type ReviewStage = "preparing" | "rendering" | "starting" | "verdict"

export interface ProjectReview extends ReviewVerdict {
  compileError: string | null
  /** None for source that doesn't compile: nobody reviewed it. */
  harness: ReviewHarness | null
  label: string
  scene: string | null
  sceneName: string | null
}

interface ReviewsPlace extends ExportHost {
  projects: Projects
  transcriber: Pick<Transcriber, "status">
  harnesses: HarnessRegistry
  sessionKeys: SessionKeys
  linkedMedia: Pick<LinkedMedia, "of">
}

/** Has films judged by an agent that knows nothing of how they were made. */
export class ProjectReviews {
  /**
   * Ids of the projects under review. It is held in memory, so it guards only calls to the same
   * instance.
   */
  readonly #running = new Set<string>()

  constructor(private readonly place: ReviewsPlace) {}

  async review(order: ReviewOrder): Promise<ProjectReview> {
    // The budget runs from here, so compiling and rendering take their time out of what the
    // reviewer gets.
    const deadlineMs = performance.now() + REVIEW_BUDGET_MS
    const { id, dir } = requireProject(this.place.projects, order.projectId)
    order.onStage?.("preparing")
    const brief = order.brief ? givenBrief(order.brief) : await briefOf(dir)
    // No await stands between this check and the add, so two calls at the same moment can't both
    // get through. The brief is read before it for that reason: a missing brief then fails without
    // the project ever being marked.
    if (this.#running.has(id)) {
      const advice = "Wait for its result rather than starting another."
      throw new Failure("busy", "A review of this project is already running.", { advice })
    }
    this.#running.add(id)
    try {
      // The await is needed: without it the finally block would free the project while the review
      // is still running.
      return await this.#review(id, dir, brief, order, deadlineMs)
    } finally {
      this.#running.delete(id)
    }
  }

  async #review(
    projectId: string,
    projectDir: string,
    brief: ReviewBrief,
    order: ReviewOrder,
    deadlineMs: number,
  ): Promise<ProjectReview> {
    const { projects, worker, harnesses, transcriber, sessionKeys, linkedMedia } = this.place
    const { signal, onStage, runId, model } = order
    const { ok, error = "" } = await projects.compile(projectId)
    // Returned before a harness is chosen or a folder made, so there is nothing to clean up.
    if (!ok && order.compileErrorAsFinding) {
      onStage?.("verdict")
      return { ...compileVerdict(error), harness: null, label: "Pelmor", scene: null, sceneName: null }
    }
    if (!ok) {
      throw new Failure("failed", "The project does not compile, so there is nothing to review.", {
        advice: "Read compileError from context, fix it, then call review.",
        doesNotCompile: true,
      })
    }
    const { scenes } = await worker.ask("context", { projectId }, signal)
    // Scenes without an id are left out, since they could be neither asked for nor rendered by
    // one. A name that is set is turned into a string.
    const named = scenes.flatMap(({ id, name, ...scene }) => (id ? { ...scene, id, name: name && String(name) } : []))
    const scene = pickScene(named, order)
    // Before anything is rendered, which takes minutes.
    const harness = await pickReviewHarness(harnesses, order.harness, order.order)
    const label = harnessLabel(harness)
    const program = await harnesses.resolve(harness)
    const { installed: hasSpeechModels } = await transcriber.status()
    const folder = await mkdtemp(join(tmpdir(), "pelmor-review-"))
    // The project, the review's own folder and the folders of linked media, which lie elsewhere
    // but belong to what the reviewer has to look at.
    const folders = [projectDir, folder, ...(await linkedMedia.of(projectId))]
    const key = sessionKeys.open({ reviewPass: true, run: runId, folders, output: folder })
    try {
      const who = { reviewer: label, scene: scene.id }
      onStage?.("rendering", who)
      const render = await this.#render(projectId, scene.id, join(folder, "review.mp4"), signal)
      const prompt = reviewPrompt({ brief, projectId, projectDir, scene, render, hasSpeechModels })
      onStage?.("starting", who)
      // The program is spread first, so the fields after it win over any of the same name.
      const output = await runReviewPass({
        ...{ ...program, harness, projectDir, cwd: folder, prompt, model, signal },
        ...{ mcpUrl: mcpUrl(), mcpToken: key.token },
        timeoutMs: deadlineMs - performance.now(),
      })
      onStage?.("verdict", who)
      const verdict = readVerdict(output, label)
      // An empty name becomes null, so there is one way to say that a scene has none.
      return { ...verdict, compileError: null, harness, label, scene: scene.id, sceneName: scene.name || null }
    } finally {
      // Runs after a verdict, a failure and a cancellation alike. By then runReviewPass has waited
      // for its program to end, so the folder is no longer in use by it.
      key.end()
      await rm(folder, { recursive: true, force: true })
    }
  }

  async #render(projectId: string, sceneId: string, path: string, signal: AbortSignal): Promise<string> {
    // Kept apart from the caller's signal, so that the catch below can tell running out of time
    // from being canceled.
    const limit = timeLimit(RENDER_MAX_MS)
    const config = { video: { resolution: RENDER_LINES } }
    // Missing media shows as a slate, which the reviewer then reports.
    const request = { projectId, sceneId, path, config, scratch: true, allowOffline: true }
    try {
      await renderScene(this.place, request, { signal: AbortSignal.any([signal, limit]), progress: () => {} })
      return path
    } catch (error) {
      // Asked first, so when both signals have fired the cancellation is what gets reported.
      if (signal.aborted) throw reviewCanceled()
      if (limit.aborted) {
        const advice = "Review a shorter scene."
        throw new Failure("failed", "Rendering the scene for review took over 8 minutes, so it was stopped.", {
          advice,
        })
      }
      // The trailing full stop is cut because the sentence below adds its own.
      const why = (error as Error).message.replace(/[.\s]+$/, "")
      const advice = "Run check on it and fix that first."
      throw new Failure("failed", `The scene could not be rendered for review: ${why}.`, { advice })
    }
  }
}

/**
 * Keeps the end of a brief that is too long: of 40,000 characters the first 8,000 go. In a brief
 * from a chat the newest messages stand last, and they are the ones that win.
 */
function givenBrief({ text, source }: ReviewBrief): ReviewBrief {
  const whole = text.trim()
  if (whole) return { text: whole.slice(-BRIEF_MAX), source }
  const advice = "Write brief.md, then call review again."
  throw new Failure("not-found", "There is nothing to review against: the brief is empty.", { advice })
}

async function briefOf(dir: string): Promise<ReviewBrief> {
  const path = join(dir, BRIEF_FILE)
  // An empty file and one of nothing but spaces are treated like a missing one.
  const text = (await readFile(path, "utf8").catch(ifUnreadable(""))).trim()
  if (!text) {
    throw new Failure("not-found", `There is no brief.md to review against at ${path}.`, {
      advice: "Write the goal, the delivery format and what the user asked for there, then call review again.",
    })
  }
  // Refused and not cut, because the file can be shortened and a silent cut could hide a request
  // from the reviewer.
  if (text.length > BRIEF_MAX) {
    throw invalidInput(`brief.md has ${text.length} characters and the limit is ${BRIEF_MAX}.`, {
      advice: "Shorten it to what was asked for, then call review again.",
    })
  }
  return { text, source: "file" }
}

/**
 * A scene asked for by id is taken or refused, never replaced by another. Without an id, several
 * scenes are an error unless activeScene allows a choice.
 */
function pickScene<Scene extends ReviewedScene & { active: boolean }>(
  scenes: readonly Scene[],
  { scene: wanted, activeScene, editedScenes = [] }: ReviewOrder,
): Scene {
  const ids = scenes.map(({ id }) => id).join(", ")
  const [first] = scenes
  if (!first) {
    const advice = "Build one, confirm it with context, then call review."
    throw new Failure("not-found", "This project has no scene to review.", { advice })
  }
  if (wanted) {
    const found = scenes.find(({ id }) => id === wanted)
    if (found) return found
    throw new Failure("not-found", `There is no scene "${wanted}". Pass one of these as id: ${ids}.`)
  }
  if (scenes.length > 1 && !activeScene) {
    throw invalidInput(`This project has ${scenes.length} scenes (${ids}). Pass id to say which one to review.`)
  }
  // The filter keeps the order of the film's scenes, whatever the order of editedScenes.
  const edited = scenes.filter(({ id }) => editedScenes.includes(id))
  // Take scenes a, b and c with b active. Edits in b and c give b; edits in a and c give a, the
  // first one edited; no edits give b. The very first scene is left for when none is edited and
  // none is active.
  return (edited.length > 0 ? edited : scenes).find(({ active }) => active) ?? edited[0] ?? first
}
