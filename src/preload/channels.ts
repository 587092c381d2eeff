// What a page may name at all. The main process checks each call again.

const FAMILIES = [
  "app",
  "project",
  "media",
  "export",
  "jobs",
  "chat",
  "rpc",
  "worker",
  "skills",
  "skill-library",
  "updates",
  "terminal",
  "social",
  "publish",
  "workspace",
  "research",
]

/**
 * Events are let through by full name, not by family, so a new event stays unheard until it is
 * added here: `on` in the preload script throws for a name that is missing.
 */
const EVENTS = new Set([
  "rpc:call",
  "rpc:cancel",
  "research:step",
  "research:changed",
  "project:changed",
  "project:assets-changed",
  "project:list-changed",
  "project:script-changed",
  "project:script-progress",
  "project:script-progress",
  "project:skills-changed",
  "project:files-changed",
  "project:versions-changed",
  "project:edits-kept",
  "project:asset-library-changed",
  "app:transcriber-progress",
  "app:model-progress",
  "media:transcribing",
  "jobs:update",
  "jobs:removed",
  "skills:changed",
  "skill-library:changed",
  "chat:event",
  "chat:harnesses",
  "app:show-project",
  "mcp:activity",
  "social:changed",
  "publish:update",
  "publish:removed",
  "publish:draft-changed",
  "app:file-troubles",
  "updates:changed",
  "terminal:data",
  "terminal:exit",
  "terminal:window",
  "terminal:run",
  "workspace:changed",
])

/**
 * Both ends are anchored, so the whole name has to fit: `project:apply-edits` passes, while
 * `project:` and `project:a:b` fail.
 */
const CHANNEL = new RegExp(`^(${FAMILIES.join("|")}):[\\w-]+$`)

export const mayInvoke = (channel: string) => CHANNEL.test(channel)
/**
 * A refused send is dropped silently by the preload script, whereas a refused call or event throws
 * there.
 */
export const maySend = (channel: string) => channel === "worker:ready"
export const mayHear = (event: string) => EVENTS.has(event)
