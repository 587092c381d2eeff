import type { Holder } from "../calls/held-files"
import type { Tool } from "../calls/tool"
import type { ReviewLook } from "../chats/reviews/looks"
import type { SessionKeys } from "../endpoint/session-keys"
import type { OutsideReach, Reach } from "../harness/folder-rule/gate"
import type { Sources } from "../library/sources"
import type { Projects } from "../projects/projects"
import type { WorkspaceRecord } from "../registry/registry"
import type { ExternalRuns } from "../versions/external-runs"
import type { Overwrites } from "../versions/overwrites"

/** What the endpoint needs of the app. */
export interface McpHost {
  version: string
  /** The profile folder. */
  userData: string
  /** The app's handbook for agents. */
  docsDir: string
  /** The key that agents from outside show. */
  mcpToken: string
  /** Those of the app's own sessions. */
  sessionKeys: Pick<SessionKeys, "holder" | "proofs">
  projects: Pick<Projects, "get" | "watch">
  externalRuns: Pick<ExternalRuns, "begin" | "finish" | "endSession">
  overwrites: Pick<Overwrites, "take">
  /** All tools, always the same list. */
  tools(): Promise<readonly Tool[]>
  /** Finds the media that agents name. */
  sources: Pick<Sources, "resolveSrc">
  /** What of this an in-app chat may not reach before the person allows it. */
  chatOutside(chat: string, reaches: readonly Reach[]): Promise<OutsideReach[]>
  /** Asks the person for that; fails when the answer is no. */
  askForChat(chat: string, reaches: OutsideReach[], signal: AbortSignal): Promise<void>
  /** What an in-app chat may read and write as it is now, for whoever can't wait. */
  chatHolder(chat: string): Promise<Holder>
  /** Where a path leads that an in-app chat's agent names: in its cage it has some folders of its own. */
  chatPath(chat: string, path: string): string
  /** Where an in-app chat belongs. */
  chatWorkspace(chat: string): WorkspaceRecord | undefined
  /** What an in-app chat gets besides, by what it is for. */
  chatTools(chat: string): Promise<readonly Tool[]>
  /** What agents from outside are told of skills. Those of in-app chats know them. */
  skillInstructions(): Promise<string>
  /** Hears how many more calls of outside agents are under way. */
  agentActivity(delta: number): void
  /** Hears of each look that the reviewer of a run takes. */
  reviewLook(run: string, look: ReviewLook): void
  /** Hears of the first agent from outside. */
  onExternalAgent(): void
}
