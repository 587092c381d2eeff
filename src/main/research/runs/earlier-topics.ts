/*
 * Gathers topics from a workspace's saved runs in two shapes: bare titles grouped by state, and
 * saved topics together with the run they came from. Both read through listRuns, so its
 * newest-first order carries over to the results.
 */
import type { ResearchRun, Topic } from "../../../shared/research/run"
import { listRuns } from "./run-files"

/** The titles of earlier research by what became of them, newest first. */
export interface EarlierTopics {
  dismissed: string[]
  saved: string[]
  started: string[]
  /** Those that nobody has touched. */
  earlier: string[]
}

const MAX_TITLES = 80

export async function earlierTopics(workspace: string): Promise<EarlierTopics> {
  const topics = (await listRuns(workspace)).flatMap((run) => run.topics)
  const titles = (state: Topic["state"]) => {
    const found = topics.filter((topic) => topic.state === state).map(({ title }) => title)
    // The Set keeps the first of equal titles, the one from the newest run, and works before the
    // cut: 100 finds with 30 repeats give 70 titles.
    return [...new Set(found)].slice(0, MAX_TITLES)
  }
  return {
    dismissed: titles("dismissed"),
    saved: titles("saved"),
    started: titles("started"),
    earlier: titles(undefined),
  }
}

export interface SavedTopic extends Pick<ResearchRun, "startedAt"> {
  runId: string
  topic: Topic
}

export async function savedTopics(workspace: string): Promise<SavedTopic[]> {
  return (await listRuns(workspace)).flatMap(({ id, startedAt, topics }) =>
    topics.filter(({ state }) => state === "saved").map((topic) => ({ runId: id, startedAt, topic })),
  )
}
