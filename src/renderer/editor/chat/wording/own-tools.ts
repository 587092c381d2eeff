/*
 * Words the calls to the editor's own tools: a verb for running and one for finished, a kind, and
 * the subject taken from the input. Most tools are a row in a table that ownWords looks up;
 * youtube, reddit and skill have functions of their own, because their verbs depend on the input.
 * captureWords is a separate, more exact wording that the caller tries before ownWords. Input is
 * treated as unknown throughout, and undefined means that there are no words here, so the caller
 * goes on to its next wording.
 */
import { fileNameOf } from "../session/draft"
import { channelName } from "./channel-name"
import { type Phrase, type ToolKind, textIn, type Verbs } from "./words"

/**
 * Undefined means that the call names nothing, and the verb then stands alone.
 */
type Subject = (input: unknown) => string | undefined

/**
 * Makes a subject from the input's text fields; with several names, as for fonts, any of them can
 * supply it.
 */
const field =
  (...names: string[]): Subject =>
  (input) =>
    textIn(input, ...names)
/**
 * Shows the file's name in place of the full path, which is kept only if no name can be got from
 * it.
 */
const fileIn =
  (name: string): Subject =>
  (input) => {
    const path = textIn(input, name)
    return path && (fileNameOf(path) || path)
  }
const file = fileIn("path")

/** The editor's own tools, by their names: how a call reads while it runs and after, and what it is about. */
const TOOLS: Readonly<Record<string, readonly [...verbs: Verbs, kind: ToolKind, subject?: Subject, writes?: true]>> = {
  projects: ["Listing projects", "Listed projects", "look"],
  open: ["Opening project", "Opened project", "look", fileIn("dir")],
  context: ["Reading the project", "Read the project", "look"],
  check: ["Checking", "Checked", "look", (input) => textIn(input, "id") ?? "the project"],
  capture: ["Capturing frames of", "Captured frames of", "look", field("id")],
  review: ["Reviewing", "Reviewed", "look", (input) => textIn(input, "id") ?? "the edit"],
  export: [
    "Exporting",
    "Exported",
    "media",
    (input) => {
      // With the id "intro" and the path "renders/out.mp4" this reads "intro to out.mp4". The "to"
      // appears only if both are there; with one of them it stands alone, and with neither the
      // subject is undefined.
      const [scene, path] = [textIn(input, "id"), file(input)]
      return [scene, scene && path && "to", path].filter(Boolean).join(" ") || undefined
    },
    true,
  ],
  export_jobs: ["Checking exports", "Checked exports", "media"],
  export_cancel: ["Cancelling an export", "Cancelled an export", "media"],
  audio_duck: ["Ducking music in", "Ducked music in", "media", field("scene"), true],
  user_edits: ["Reading your edits", "Read your edits", "look"],
  media_probe: ["Inspecting", "Inspected", "media", file],
  media_grab: ["Grabbing frames from", "Grabbed frames from", "media", file],
  media_filmstrip: ["Making a filmstrip of", "Made a filmstrip of", "media", file],
  media_waveform: ["Drawing the waveform of", "Drew the waveform of", "media", file],
  media_beats: ["Finding beats in", "Found beats in", "media", file],
  media_segment: ["Cutting out subjects in", "Cut out subjects in", "media", file],
  media_transcribe: ["Transcribing", "Transcribed", "media", file],
  media_listen: ["Listening to", "Listened to", "media", file],
  footage_index: ["Indexing footage", "Indexed footage", "media"],
  footage_search: ["Searching footage for", "Searched footage for", "search", field("query")],
  media_download: ["Downloading", "Downloaded", "web", field("url"), true],
  media_search: ["Searching media for", "Searched media for", "search", field("query")],
  media_stock_search: ["Searching stock media for", "Searched stock media for", "web", field("query")],
  media_stock_download: ["Downloading stock media", "Downloaded stock media", "web", undefined, true],
  media_credits: ["Listing credits", "Listed credits", "look"],
  sfx_list: ["Listing sound effects", "Listed sound effects", "media"],
  sfx_render: ["Making a sound effect", "Made a sound effect", "media", undefined, true],
  fonts: ["Looking up fonts", "Looked up fonts", "look", field("family", "query")],
  logs: ["Reading the app log", "Read the app log", "look"],
  screenshot: ["Taking a screenshot", "Took a screenshot", "look"],
  whoami: ["Checking the connection", "Checked the connection", "look"],
  models: ["Listing models", "Listed models", "look"],
  voices: ["Listing voices", "Listed voices", "media"],
  voiceover: ["Generating a voiceover", "Generated a voiceover", "media", undefined, true],
  feedback: ["Sending feedback", "Sent feedback", "other"],
  memory: ["Updating memory", "Updated memory", "plan"],
  chat_search: ["Searching earlier chats", "Searched earlier chats", "search", field("query")],
  hacker_news: ["Searching Hacker News for", "Searched Hacker News for", "web", field("query")],
  research_submit: ["Handing in topics", "Handed in topics", "plan"],
}

/** What a call names in the project, so that the editor can show it. */
const ELEMENTS: Readonly<Record<string, string>> = {
  check: "id",
  capture: "id",
  review: "id",
  export: "id",
  audio_duck: "scene",
}

/**
 * Expects the bare tool name, without the server prefix that the caller has cut off.
 */
export function ownWords(tool: string, input: unknown): Phrase | undefined {
  if (tool === "youtube") return youtubeWords(input)
  if (tool === "reddit") return redditWords(input)
  if (tool === "skill") return skillWords(input)
  // The own-property check keeps a tool called "constructor" from finding something inherited by
  // the table object.
  const row = Object.hasOwn(TOOLS, tool) ? TOOLS[tool] : undefined
  if (!row) return undefined
  // Rows may end after the kind, so subject and writes can be undefined here.
  const [running, done, kind, subject, writes] = row
  // The element is separate from the subject: a check without an id reads "the project" but names
  // no element to show.
  const named = ELEMENTS[tool]
  return {
    verbs: [running, done],
    kind,
    subject: subject?.(input),
    element: named && textIn(input, named),
    writes,
  }
}

/** A few frames of a scene; they count as captured only once they are there. */
export function captureWords(input: unknown, isDone: boolean): Phrase | undefined {
  // Object() turns null or undefined into an empty object, so the destructuring can't throw.
  const { times } = Object(input) as { times?: unknown }
  // Without listed times the caller falls through to the table's general "Capturing frames of".
  if (!Array.isArray(times) || times.length === 0) return undefined
  const what = times.length === 1 ? "a frame of" : `${times.length} frames of`
  // Both verbs are the same because the tense is settled here by isDone. With the usual pair, a
  // failed call would read "Captured", since the caller takes the second verb for every status but
  // running.
  const verb = `${isDone ? "Captured" : "Capturing"} ${what}`
  const element = textIn(input, "id")
  return { verbs: [verb, verb], kind: "look", subject: element ?? "the scene", element }
}

/** What agents write down of the person's ways is never told as reading. */
function skillWords(input: unknown): Phrase {
  const { operations } = Object(input) as { operations?: unknown }
  // Operations mean a change; without them the call is a reading of the skill in "name".
  if (!Array.isArray(operations) || operations.length === 0) {
    return { verbs: ["Reading skill", "Read skill"], kind: "plan", subject: textIn(input, "name") }
  }
  // Several operations on one skill name it once: two on "captions" and one on "titles" read
  // "captions, titles".
  const names = new Set(operations.map((operation) => textIn(operation, "name")).filter(Boolean))
  return { verbs: ["Changing skill", "Changed skill"], kind: "plan", subject: [...names].join(", ") }
}

function youtubeWords(input: unknown): Phrase {
  const query = textIn(input, "query")
  const web = (verbs: Verbs, subject?: string): Phrase => ({ verbs, kind: "web", subject })
  // A missing or unknown action is worded as a search.
  switch (textIn(input, "action")) {
    case "channel":
      // A missing channel becomes empty text, for which channelName answers "a channel".
      return web(["Reading the uploads of", "Read the uploads of"], channelName(textIn(input, "channel") ?? ""))
    case "suggest":
      return web(["Looking up YouTube searches for", "Looked up YouTube searches for"], query)
    default:
      return web(["Searching YouTube for", "Searched YouTube for"], query)
  }
}

function redditWords(input: unknown): Phrase {
  // Takes off a prefix that the agent may have sent, so "VideoEditing", "r/VideoEditing" and
  // "/r/VideoEditing" all end up as "r/VideoEditing".
  const named = textIn(input, "subreddit")?.replace(/^\/?r\//i, "")
  const place = named && `r/${named}`
  const action = textIn(input, "action")
  if (action === "comments") return { verbs: ["Reading a Reddit thread", "Read a Reddit thread"], kind: "web" }
  // The place is the subject for these lists, while a search below puts it into the verb, since
  // its subject is the query.
  if (action === "top" || action === "hot") {
    return { verbs: [`Reading the ${action} posts of`, `Read the ${action} posts of`], kind: "web", subject: place }
  }
  // Without a subreddit the search reads "Searching Reddit for".
  const where = place ?? "Reddit"
  return { verbs: [`Searching ${where} for`, `Searched ${where} for`], kind: "web", subject: textIn(input, "query") }
}
