import type { ChatEvent } from "../../shared/chat/event"
import type { HarnessInfo } from "../../shared/chat/harness-info"
import type { PublishJobView } from "../../shared/publish/job"
import type { publicJob } from "../export/queue/job-views"
import type { FileTrouble } from "../files/app-state/trouble"
import type { InstallProgress, NeededModel } from "../models/models"
import type { Report } from "../processes/work"
import type { AccountsState } from "../publish/publishing"
import type { LibraryView } from "../skills/library/skill-library"
import type { PopOutState } from "../terminal/pop-out"
import type { UpdateState } from "../updates/updates"
import type { KeptEdits } from "../versions/overwrites"

/** What comes with each event that windows hear. */
export interface AppEvents {
  "app:show-project": [project: string]
  "app:file-troubles": [files: FileTrouble[]]
  "project:changed": [project: string]
  "project:assets-changed": [project: string]
  "project:script-changed": [project: string]
  /** How many beats of its script have been read aloud, of all; nulls once that has ended. */
  "project:script-progress": [project: string, done: number | null, total: number | null]
  "project:skills-changed": [project: string]
  /** An agent, or the person in another window, changed a skill of any scope. */
  "skills:changed": []
  "skill-library:changed": [view: LibraryView]
  "project:files-changed": [project: string]
  "project:versions-changed": [project: string]
  /** Another program wrote over a person's edits, which a version keeps. */
  "project:edits-kept": [project: string, edits: KeptEdits]
  "project:asset-library-changed": []
  "project:list-changed": []
  "workspace:changed": []
  /** How far a window's transcription is, by the name that it gave it. */
  "media:transcribing": [job: string, report: Report]
  "app:transcriber-progress": [progress: InstallProgress | null]
  /** A model that something needs is on its way. */
  "app:model-progress": [download: NeededModel | null]
  "jobs:update": [job: ReturnType<typeof publicJob>]
  "jobs:removed": [jobs: string[]]
  /** `seq` is the number of the chat's events until then. */
  "chat:event": [chat: string, event: ChatEvent, seq: number]
  "chat:harnesses": [list: HarnessInfo[]]
  /** A research chat's agent handed in topics. */
  "research:changed": [{ type: "changed"; workspace: string; runId: string }]
  /** How many tool calls of outside agents are under way. */
  "mcp:activity": [calls: number]
  "social:changed": [state: AccountsState]
  "publish:update": [job: PublishJobView]
  "publish:removed": [jobs: string[]]
  "publish:draft-changed": [project: string, scene: string]
  "updates:changed": [state: UpdateState]
  "terminal:data": [terminal: number, text: string]
  "terminal:exit": [terminal: number, code: number]
  "terminal:window": [out: PopOutState | null, back?: PopOutState]
  "terminal:run": [line: string]
  "rpc:call": [id: string, method: string, argument: never]
  "rpc:cancel": [id: string]
}
