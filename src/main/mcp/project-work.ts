// What is done around a call because of the project that it works on.

import type { ToolResult } from "../calls/tool"
import { agentLabel, type RunKey, runKey } from "../versions/external-runs"
import type { McpHost } from "./host"
import { isOutsideAgent, type SessionProfile } from "./profile"

/**
 * Runs a call while the project that it names is watched. The calls of an agent from outside are one run of work, with a
 * version before and after it; `work` gets the key of that run.
 */
export async function workOnProject(
  host: McpHost,
  profile: SessionProfile,
  tool: string,
  args: Record<string, unknown>,
  work: (key?: RunKey) => Promise<ToolResult>,
): Promise<ToolResult> {
  const project = registered(host, args.projectId)
  // An agent may keep a project's id while the app starts anew, and then never opens it again.
  if (project) host.projects.watch(project)
  if (!isOutsideAgent(profile)) return work()

  const key = runKey(profile, profile.client, profile.agent)
  const agent = agentLabel(profile.agent)
  if (project) {
    await host.externalRuns.begin(project, key, agent)
    try {
      return await work(key)
    } finally {
      host.externalRuns.finish(project, key)
    }
  }
  const result = await work(key)
  // Only its answer tells which project the agent will work on.
  const opened = tool === "open" && registered(host, (result as { id?: unknown }).id)
  // Whoever opens a film from a shell writes nothing by that.
  const isAgent = profile.client !== "cli"
  // The version is saved while the agent reads the answer; its next call on the project waits for that.
  if (opened)
    void host.externalRuns.begin(opened, key, agent, isAgent).then(() => host.externalRuns.finish(opened, key))
  return result
}

function registered({ projects }: McpHost, project: unknown): string | undefined {
  try {
    return typeof project === "string" ? projects.get(project).id : undefined
  } catch {}
}
