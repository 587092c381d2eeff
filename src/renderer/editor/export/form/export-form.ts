import { type Accessor, createEffect, createRoot, createSignal, on } from "solid-js"
import type { Answered } from "../../../../main/ipc/channels"
import { type OfflineMedia, offlineFiles } from "../../../../shared/export/offline"
import { type ExportConfig, normalizeExport } from "../../../../shared/export/settings"
import { failureData } from "../../../../shared/failure"
import type { EditorProject } from "../../project/editor-project"
import type { Main } from "../../project/main"
import { errText } from "../../ui/toast"
import {
  defaultStem,
  fileName,
  type KeptBoth,
  pathForFormat,
  settledPath,
  withExtension,
  withoutExtension,
} from "../file-path"
import { exportJobs } from "../jobs/export-jobs"
import { isRunning, startFailure } from "../jobs/job-status"
import { createKeptForms } from "../kept-forms"
import { patched } from "../settings/changes"

/** A file is there already, or another export writes it. */
export type Clash = Answered<"project:export-clash">

/** What to do about it. */
type ClashAnswer = "replace" | "keep"

/**
 * How one scene is exported: the settings that lie in the project, where agents read and change them, too, and the file
 * to write. Starting can raise two questions, about missing media and about a file that is there; each waits for its answer.
 */
export interface ExportForm {
  /** Nothing until they are read. */
  settings: Accessor<ExportConfig | null>
  path: Accessor<string>
  error: Accessor<string | null>
  isStarting: Accessor<boolean>
  clash: Accessor<Clash | null>
  /** Media in the exported range that can't be read, as far as is known. */
  offline: Accessor<readonly OfflineMedia[]>
  /** The same, while the person is asked whether to export anyway. */
  offlineAsked: Accessor<readonly OfflineMedia[] | null>
  reload(): Promise<void>
  checkOffline(): Promise<readonly OfflineMedia[]>
  /** An absent member goes back to its default. */
  change(change: ExportConfig): Promise<void>
  /** Takes a preset's settings whole. */
  replaceSettings(settings: ExportConfig): Promise<void>
  setPath(path: string): void
  /** Asks where to save. */
  choosePath(): Promise<void>
  start(answer?: ClashAnswer): Promise<void>
  exportAnyway(): Promise<void>
  /** Leaves the questions at that: nothing is exported. */
  stepBack(): void
}

const kept = createKeptForms<ExportForm>()

export const exportFormOf = (project: EditorProject, scene: string): ExportForm =>
  kept(project, scene, () => createRoot(() => createExportForm(project, scene)))

export const openedExportForm = kept.opened

export function createExportForm({ id, main, info, picture }: EditorProject, scene: string): ExportForm {
  const jobs = exportJobs(main)
  const [settings, setSettings] = createSignal<ExportConfig | null>(null)
  const [path, setPath] = createSignal("")
  const [error, setError] = createSignal<string | null>(null)
  const [isStarting, setStarting] = createSignal(false)
  const [clash, setClash] = createSignal<Clash | null>(null)
  const [offlineAsked, setOfflineAsked] = createSignal<readonly OfflineMedia[] | null>(null)
  const { offline, checkOffline } = createOfflineCheck(
    main,
    id,
    scene,
    () => normalizeExport(settings()).video.enabled !== false,
  )
  let keptBoth: KeptBoth | undefined
  /** The file that a refusal said is still being written. */
  let busyPath: string | undefined
  /** The question about missing media comes first; this was said about the file before it. */
  let answerBefore: ClashAnswer | undefined
  let mayMissMedia = false

  /** A file that was being written is there now, and can be replaced; one whose export was canceled is free. */
  async function lookAgain(): Promise<void> {
    const found = await main.invoke("project:export-clash", id, scene, path() || null).catch(() => null)
    if (clash()?.writing) setClash(found && (found.exists || found.writing) ? found : null)
  }

  createEffect(
    on(
      () =>
        jobs
          .all()
          .filter(isRunning)
          .map((job) => job.path),
      (writing) => {
        if (clash()?.writing && !writing.includes(clash()!.path)) void lookAgain()
        if (busyPath === undefined || writing.includes(busyPath)) return
        busyPath = undefined
        setError(null)
      },
      { defer: true },
    ),
  )

  function forgetAnswers(): void {
    setClash(null)
    setOfflineAsked(null)
    answerBefore = undefined
    mayMissMedia = false
  }

  async function replaceSettings(next: ExportConfig): Promise<void> {
    const { format } = normalizeExport(next)
    if (path() && format !== normalizeExport(settings()).format) {
      setPath(pathForFormat(path(), keptBoth, format))
      keptBoth = undefined
    }
    setSettings(next)
    forgetAnswers()
    try {
      await main.invoke("project:export-settings", id, scene, next)
    } catch (failure) {
      setError(`Could not save the export settings: ${errText(failure)}`)
    }
  }

  function changePath(next: string): void {
    setPath(withExtension(next, normalizeExport(settings()).format))
    keptBoth = undefined
    forgetAnswers()
  }

  async function start(answer?: ClashAnswer): Promise<void> {
    if (isStarting()) return
    setStarting(true)
    setError(null)
    busyPath = undefined
    const isAnyway = mayMissMedia
    mayMissMedia = false
    try {
      const chosen = settings()
      if (chosen) await main.invoke("project:export-settings", id, scene, chosen)
      // A file may have moved since the page was opened.
      const missing = isAnyway ? [] : await checkOffline()
      setOfflineAsked(missing.length > 0 ? missing : null)
      if (missing.length > 0) {
        setClash(null)
        answerBefore = answer
        return
      }
      const found = await main.invoke("project:export-clash", id, scene, path() || null)
      if ((found.exists || found.writing) && !answer) {
        setClash(found)
        mayMissMedia = isAnyway
        return
      }
      if (answer === "keep" && (found.exists || found.writing)) {
        keptBoth = { chosen: found.path === keptBoth?.numbered ? keptBoth.chosen : found.path, numbered: found.free }
        setPath(found.free)
      }
      setClash(null)
      await main.invoke("project:export", id, scene, path() || null, answer === "replace", isAnyway)
    } catch (failure) {
      if (failureData(failure).job) busyPath = path()
      setError(startFailure(failure))
    } finally {
      setStarting(false)
    }
  }

  return {
    settings,
    path,
    error,
    isStarting,
    clash,
    offline,
    offlineAsked,
    async reload() {
      try {
        const stored = (await main.invoke("project:export-settings", id, scene)) ?? {}
        setSettings(stored)
        const { name = "project", dir } = info() ?? {}
        const sceneName = String(picture.scene()?.props.name || scene)
        setPath(settledPath(path(), stored, dir ? defaultStem(dir, name, sceneName) : ""))
      } catch (failure) {
        setError(`Could not read the export settings: ${errText(failure)}`)
      }
    },
    checkOffline,
    change: (change) => replaceSettings(patched(settings(), change)),
    replaceSettings,
    setPath: changePath,
    async choosePath() {
      const { format } = normalizeExport(settings())
      const name = withoutExtension(fileName(path()))
      const chosen = await main.invoke("project:export-dialog", id, name, format).catch(() => null)
      if (chosen) changePath(chosen)
    },
    start,
    exportAnyway() {
      const answer = answerBefore
      forgetAnswers()
      mayMissMedia = true
      return start(answer)
    },
    stepBack: forgetAnswers,
  }
}

/** The film's files that are away: an export would be without them. */
function createOfflineCheck(main: Main, id: string, scene: string, hasPicture: () => boolean) {
  const [missing, setMissing] = createSignal<readonly OfflineMedia[]>([])
  // A file of sound alone has no captions to miss.
  const offline = () => (hasPicture() ? missing() : offlineFiles(missing()))
  let checks = 0

  async function checkOffline(): Promise<readonly OfflineMedia[]> {
    const check = ++checks
    // A project that doesn't compile says so when it is exported.
    const { offline: found } = await main.invoke("project:export-check", id, scene).catch(() => ({ offline: [] }))
    if (check === checks) setMissing(found)
    return hasPicture() ? found : offlineFiles(found)
  }

  return { offline, checkOffline }
}
