/*
 * Stores research runs as JSON files in the workspace and reads them back leniently. saveRun picks
 * a free id from the start time and writes the file; readRun and listRuns mend or drop what
 * doesn't fit the types; updateTopic swaps one topic in the raw content and writes it back. An id
 * doubles as the file name, so readFileOf checks its form before it becomes a path to read.
 */
import { readdir } from "node:fs/promises"
import { join } from "node:path"
import { Failure, invalidInput } from "../../../shared/failure"
import { isRecord } from "../../../shared/is-record"
import type { Evidence, ResearchRun, Topic } from "../../../shared/research/run"
import { jsonText } from "../../files/content/json"
import { ifUnreadable } from "../../files/if-missing"
import { isTaken } from "../../files/paths"
import { ownFile, ownFolder, readOwnJson } from "../../files/project/own-files"
import { serial } from "../../files/serial"
import { writeFileAtomic } from "../../files/writing/write-file"

// Each set of topics is a file in its workspace, named by when its research began. People and agents read and edit them
// too, so whatever stands there is read as far as it makes sense.

const FOLDER = join(".pelmor", "research")
/**
 * Anchored at both ends and without slashes or further dots, so an id that passes names one file
 * directly in FOLDER.
 */
const RUN_ID = /^\d{4}-\d{2}-\d{2}T\d{2}-\d{2}-\d{2}Z(-\d+)?$/

const placeOf = (id: string) => join(FOLDER, `${id}.json`)

export function saveRun(workspace: string, run: Omit<ResearchRun, "id">): Promise<ResearchRun> {
  return serial(`research#${join(workspace, FOLDER)}`, async () => {
    // A time like 05:06:07.089Z loses its fraction and its colons and ends as 05-06-07Z, which
    // RUN_ID accepts.
    const stem = new Date(run.startedAt).toISOString().replace(/\.\d+/, "").replaceAll(":", "-")
    let id = stem
    // Runs begun in the same second share a stem, so the second gets -2 and the third -3. The
    // check and the write belong in one serial task, since two saves that interleave could settle
    // on the same free id.
    for (let count = 2; await isTaken(join(workspace, placeOf(id))); count++) id = `${stem}-${count}`
    const saved = { ...run, id }
    await writeFileAtomic(await ownFile(workspace, placeOf(id)), jsonText(saved))
    return saved
  })
}

/** Null for a run that isn't there or can't be read. */
export async function readRun(workspace: string, id: string): Promise<ResearchRun | null> {
  const file = await readFileOf(workspace, id)
  if (!file) return null
  const { startedAt, durationMs, label } = file
  // Number also takes digits kept as text, such as "1500", and whatever gives NaN becomes 0. The
  // id comes last, so the file's name wins over an id written inside it.
  return {
    ...file,
    startedAt: Number(startedAt) || 0,
    durationMs: Number(durationMs) || 0,
    label: typeof label === "string" ? label : "",
    topics: file.topics.filter(isTopic).map(withEvidence),
    id,
  } as ResearchRun
}

/** Newest first. */
export async function listRuns(workspace: string): Promise<ResearchRun[]> {
  const folder = await ownFolder(workspace, FOLDER).catch(ifUnreadable(undefined))
  const names = folder ? await readdir(folder).catch(ifUnreadable([])) : []
  const ids = names.filter((name) => name.endsWith(".json")).map((name) => name.slice(0, -".json".length))
  const runs = await Promise.all(ids.map((id) => readRun(workspace, id).catch(ifUnreadable(null))))
  // Equal start times fall back to the ids as text, the greater first, which puts a -2 run ahead
  // of the bare stem.
  return runs.filter((run) => run !== null).sort((a, b) => b.startedAt - a.startedAt || (a.id < b.id ? 1 : -1))
}

/** Changes one topic and leaves all else in the file as it stands. */
export async function updateTopic(
  workspace: string,
  id: string,
  topicId: string,
  change: (topic: Topic) => Topic,
): Promise<Topic> {
  // Without this check a malformed id would be reported below as a run that is gone.
  if (!RUN_ID.test(id)) throw invalidInput(`"${id}" is not a research run id; list the runs to find one.`)
  return serial(`research#${join(workspace, placeOf(id))}`, async () => {
    const file = await readFileOf(workspace, id)
    if (!file) throw new Failure("not-found", "That research run is gone; its file was moved or deleted.")
    // The index counts in the raw list, entries that aren't topics included, because with()
    // replaces by position in that same list.
    const at = file.topics.findIndex((topic) => isTopic(topic) && topic.id === topicId)
    if (at < 0) throw topicGone()
    const topic = change(file.topics[at] as Topic)
    const text = jsonText({ ...file, topics: file.topics.with(at, topic) })
    await writeFileAtomic(await ownFile(workspace, placeOf(id)), text)
    return withEvidence(topic)
  })
}

export const topicGone = () => new Failure("not-found", "That topic is not in this run any more.")

type RunFile = Record<string, unknown> & { topics: unknown[] }

async function readFileOf(workspace: string, id: string): Promise<RunFile | null> {
  const file = RUN_ID.test(id) ? await readOwnJson<unknown>(workspace, placeOf(id), null) : null
  return isRecord(file) && Array.isArray(file.topics) ? (file as RunFile) : null
}

const isTopic = (topic: unknown): topic is Topic =>
  isRecord(topic) && typeof topic.id === "string" && typeof topic.title === "string"

/**
 * Lets callers map over evidence whatever the file held: anything but an array becomes an empty
 * list.
 */
function withEvidence(topic: Topic): Topic {
  const { evidence } = topic as { evidence: unknown }
  return { ...topic, evidence: (Array.isArray(evidence) ? evidence.filter(isRecord) : []) as unknown as Evidence[] }
}
