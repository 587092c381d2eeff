// The app's services, without its windows: built in order, each from those that it uses, connected, and closed here.
// A new one joins in three lines, by what it takes and not by this record:
//
//   here                  const speech = new Speech({ models, modelProcess, resolveSrc: sources.resolveSrc })
//   ipc/install-ipc.ts    speechHandlers(services)        its calls for the windows: { "speech:words": (project) => … }
//   mcp/catalog.ts        ...speechTools(services)        its tools for agents
//
// What it tells of goes to the windows in `ipc/broadcasts.ts`.

import { join } from "node:path"
import { appEnv } from "../shared/env"
import { isEnded } from "../shared/export/job"
import type { Drawing } from "../shell/shell"
import { Chats } from "./chats/chats"
import { Posters } from "./dashboard/posters"
import { SessionKeys } from "./endpoint/session-keys"
import { forgetExportsOf } from "./export/export-scene"
import { Exporter } from "./export/exporter"
import { UserPresets } from "./export/user-presets"
import { rebase } from "./files/paths"
import { FrameModels } from "./footage/frame-models"
import { IndexKeeper } from "./footage/index-keeper"
import { AssetLibrary } from "./library/asset-library"
import { LinkedMedia } from "./library/links/linked-media"
import { SharedLibraries } from "./library/scoped/shared-libraries"
import { Sources } from "./library/sources"
import { log } from "./log/log"
import { keepProbes } from "./media/probe"
import { ProbeStore } from "./media/probe-store"
import { Memory } from "./memory/memory"
import { ModelProcess } from "./model-process/model-process"
import { Models } from "./models/models"
import { Projects } from "./projects/projects"
import { pruneView } from "./projects/prune-view"
import { ViewState } from "./projects/view-state"
import { Publishing } from "./publish/publishing"
import { waitForExport } from "./publish/queue/wait-for-export"
import { trialUrls } from "./publish/youtube/google"
import { CrashReports } from "./reports/crash-reports"
import { ProblemReports } from "./reports/problem-reports"
import { reportContext } from "./reports/report"
import { systemDetails } from "./reports/system-details"
import { Research } from "./research/research"
import { ResearchSources, researchUserAgent } from "./research/sources/sources"
import type { Cipher } from "./secrets"
import { Segmenter } from "./segmentation/segmenter"
import { SkillLibrary } from "./skills/library/skill-library"
import { mentionLine, resolveMentions } from "./skills/resolve-mentions"
import { Skills } from "./skills/skills"
import { Transcriber } from "./speech/transcriber"
import { Openverse } from "./stock/openverse"
import { Program } from "./stock/yt-dlp/program"
import { YtDlp } from "./stock/yt-dlp/yt-dlp"
import { Terminals } from "./terminal/terminals"
import { Updates } from "./updates/updates"
import { packageType, updateWay } from "./updates/way"
import { ExternalRuns } from "./versions/external-runs"
import { Overwrites } from "./versions/overwrites"
import { Versions } from "./versions/versions"
import { LocalSpeaker } from "./voices/local-speaker"
import { Scripts } from "./voices/narration/scripts"
import { VoiceSettingsStore } from "./voices/settings"
import type { Speaker } from "./voices/voiceover/voiceover"
import { Voices } from "./voices/voices"
import type { Worker } from "./windows/worker"
import { Workspaces } from "./workspaces/workspaces"

interface Surroundings {
  /** The profile folder. */
  userData: string
  /** The app's own version. */
  version: string
  /** What is shipped with the app. */
  resources: string
  /** The folder of the built scripts. */
  dist: string
  /** Draws frames, in the hidden window. */
  worker: Worker
  /** Moves a file or folder to the system's trash. */
  trash(path: string): Promise<void>
  /** Seals keys of accounts at rest. */
  cipher: Cipher
  /** Opens a page in the person's browser. */
  openAddress(address: string): Promise<void>
  /** Shows a file in the system's file manager. */
  reveal(path: string): Promise<void>
  /** Tells what draws the windows. */
  drawing(): Promise<Drawing>
  /** Quits the app and starts it again. */
  restart(): void
}

export type Services = ReturnType<typeof createServices>

export function createServices(surroundings: Surroundings) {
  const { userData, version, resources, dist, worker, trash, cipher } = surroundings
  const docsDir = join(resources, "docs")
  const workspaces = new Workspaces(userData)
  const projects = new Projects({ workspaces, docsDir, jsxTypesDir: join(resources, "jsx-types"), trash })
  const view = new ViewState(userData)
  const posters = new Posters(userData)
  const probes = ProbeStore.in(userData)
  const sources = new Sources(projects)
  const assets = new AssetLibrary(projects, trash)
  const linkedMedia = new LinkedMedia(join(userData, "linked-media.json"))
  const libraries = new SharedLibraries(projects, workspaces, sources, trash)
  const versions = new Versions(projects, (project, chat) => chats.store.isBusy(project, chat))
  const agentPlaces = {
    root: () => projects.rootDir,
    workspaceDir: (projectDir?: string) => workspaces.of(projectDir)?.dir,
  }
  const memory = new Memory(agentPlaces)
  const skills = new Skills({ ...agentPlaces, bundled: join(docsDir, "skills") })
  const skillLibrary = new SkillLibrary({ root: agentPlaces.root, version })
  const externalRuns = new ExternalRuns({
    checkpoint: (project, request) => versions.checkpoint(project, request),
    outsideSinceVersion: async (project) => {
      await projects.settle(project).catch(() => {})
      return projects.outsideSinceVersion(project)
    },
  })
  const stock = new Openverse({
    indexFile: join(userData, "stock", "index.json"),
    userAgent: `Pelmor/${version}`,
    contact: appEnv("CONTACT_URL"),
  })
  const ytDlp = new YtDlp(new Program({ folder: join(userData, "bin") }))
  const overwrites = new Overwrites({ keep: (...edits) => versions.keep(...edits) })
  const terminals = new Terminals({ choiceFile: join(userData, "terminal.json") })
  const exportPresets = new UserPresets(join(userData, "export-presets.json"))
  const exporter = new Exporter(trash)
  const models = new Models(join(userData, "models"))
  const modelProcess = new ModelProcess(join(dist, "model-process.js"))
  const frameModels = new FrameModels({ modelProcess, models })
  const indexKeeper = new IndexKeeper({ projects, sources, assets, frameModels, models })
  const segmenter = new Segmenter({ models, worker, projects })
  const transcriber = new Transcriber({
    cacheDir: join(userData, "cache", "transcripts"),
    modelProcess,
    models,
  })

  const localSpeaker = new LocalSpeaker({ modelProcess, models })
  const voiceSettings = new VoiceSettingsStore(join(userData, "voice.json"), cipher)
  const voices = new Voices({ settings: voiceSettings, local: localSpeaker })
  const speaker: Speaker = {
    speak: (request) => voices.speak(request),
    transcribe: (path, options) => transcriber.transcribe(path, options),
  }
  const scripts = new Scripts({
    dir: (project) => projects.get(project).dir,
    voices,
    speaker,
    changed: (project) => projects.emit("script", project),
    rights: (project, path, { engine, model }) => assets.setAssetRights(project, path, engine.rights(model)),
    write: (...change) => projects.writeText(...change),
  })

  const sessionKeys = new SessionKeys()
  const chats = new Chats({
    ...{ userData, docsDir, version, sessionKeys, linkedMedia, projects, workspaces, versions, memory, skills },
    ...{ overwrites, worker, exporter, transcriber },
  })

  const researchSources = new ResearchSources({
    userAgent: researchUserAgent(version, appEnv("CONTACT_URL")),
    list: (target, limit, signal) => ytDlp.flatList(target, limit, signal),
  })
  const research = new Research({
    ...{ workspaces, projects, chats },
    async mentions(workspace, ...texts) {
      const places = { root: () => projects.rootDir, workspace: (id: string) => workspaces.get(id), skills }
      return (await resolveMentions(places, workspace, ...texts)).map(mentionLine)
    },
  })

  const trial = trialUrls()
  const publishing = new Publishing({
    // What was allowed at Google is never sent to a stand-in, nor the other way round.
    userData: trial ? join(userData, "publish-trial") : userData,
    urls: trial,
    cipher,
    open: surroundings.openAddress,
    waitForExport: (id) => waitForExport(exporter, id),
    projectDir: (project) => projects.get(project).dir,
    plan: (project) => projects.plan(project),
    setPlan: (project, patch) => projects.setPlan(project, patch),
    publishTime: (project) => workspaces.publishTime(workspaces.of(project)?.id ?? ""),
    datesChanged: () => projects.emit("list"),
  })

  const personalFolders = () => [...projects.dirs(), ...workspaces.dirs()]
  const personalNames = () => [...projects.records, ...workspaces.list()].map(({ name }) => name)
  const crashReports = new CrashReports({
    ...{ userData, version },
    isInstalled: packageType(resources) !== undefined,
    address: appEnv("REPORTS_URL"),
    context: () => reportContext([projects.rootDir, ...personalFolders()], personalNames()),
  })
  const problemReports = new ProblemReports({
    crashReports,
    folder: join(userData, "reports"),
    address: appEnv("SUPPORT_EMAIL"),
    sources: () => ({
      workspace: projects.rootDir,
      projectDirs: personalFolders(),
      names: personalNames(),
      system: () => systemDetails({ version, harnesses: chats.harnesses.list(), drawing: surroundings.drawing }),
    }),
    openAddress: surroundings.openAddress,
    reveal: surroundings.reveal,
  })
  const updates = new Updates({
    userData,
    current: version,
    way: updateWay({
      ...{ platform: process.platform, arch: process.arch, resources, current: version },
      feed: appEnv("UPDATE_URL"),
      folder: join(userData, "updates"),
      restart: surroundings.restart,
    }),
    open: surroundings.openAddress,
    site: appEnv("SITE_URL"),
    restart: surroundings.restart,
  })

  // What they do for one another.
  projects.view = view
  projects.assetLibrary = assets
  projects.outsideWriter = (project) => chats.store.writers(project)[0] ?? externalRuns.writer(project)
  projects.outsideWriters = (project) => [...chats.store.writers(project), ...externalRuns.writers(project)]
  projects.isExported = (project) => exporter.queue.isExported(project)
  sources.records = assets
  assets.linked = (project, targets) => linkedMedia.note(project, targets)
  keepProbes(probes)
  exporter.queue
    .keepHistory(join(userData, "export-queue.json"))
    .catch((error) => log("warn", `[export] could not read the export queue: ${error.message}`))
  projects.on("moved", (from, to) => exporter.queue.rebaseJobPaths((path) => rebase(path, from, to)))
  projects.on("assets", (id) => indexKeeper.noteChange(id))
  projects.on("compiled", (id, result) => {
    if (result) pruneView(projects, id, result).catch(() => {})
  })
  projects.on("overwritten", (id, write) => overwrites.note(id, write))
  projects.on("removed", (id) => {
    void posters.remove(id)
    forgetExportsOf({ projects, exporter, worker }, id).catch((error) => {
      log("warn", `[export] could not drop the exports of ${id}: ${error.message}`)
    })
  })

  return {
    docsDir,
    worker,
    workspaces,
    projects,
    view,
    posters,
    sources,
    assets,
    linkedMedia,
    libraries,
    versions,
    memory,
    skills,
    skillLibrary,
    externalRuns,
    stock,
    ytDlp,
    overwrites,
    terminals,
    exportPresets,
    exporter,
    publishing,
    models,
    modelProcess,
    transcriber,
    frameModels,
    indexKeeper,
    segmenter,
    localSpeaker,
    voices,
    voicePreviews: join(userData, "voice-previews"),
    speaker,
    scripts,
    sessionKeys,
    chats,
    crashReports,
    problemReports,
    updates,

    /** Whether something is under way that somebody waits for. */
    isAtWork: () =>
      exporter.queue.exportJobs().some((job) => !isEnded(job)) ||
      chats.store.all().some(({ turn, pass }) => turn || pass),
    research,
    researchSources,

    /** What is under way is finished or given up, and everything is on disk. */
    async close(): Promise<void> {
      updates.stop()
      terminals.closeAll()
      skillLibrary.stop()
      libraries.close()
      await indexKeeper.close()
      modelProcess.stop()
      // Side by side: an export's disk that hangs costs nothing else.
      await Promise.all([
        // What agents have done is kept in a version while their projects are open.
        externalRuns.endAll({ quick: true }).then(() => projects.closeAll()),
        exporter.close(),
        publishing.stop(),
        this.landed(),
        probes.flush(),
      ])
    },
    /** Ends when what people did is on disk. The last edit may still be on its way into the source, and it changes the view too. */
    landed: () => projects.landed().then(() => view.flush()),
  }
}
