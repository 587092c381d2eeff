// A film with two faults, a title that runs out of the frame and a sound that is silent, is reviewed by a real agent
// program, and one turn mends it. The model behind it is scripted, but it finds the faults: in the pictures and in the
// measurements that the reviewer's tools give it. Run it as `chat`.
import { execFileSync } from "node:child_process"
import { mkdir } from "node:fs/promises"
import { join } from "node:path"
import type { ChangesItem, HarnessId, ReviewItem } from "../src/shared/chat/transcript"
import { expect, finish, lineOf, startChatApp } from "./agents/chat-app"
import { type Block, script } from "./agents/scripted-model"

// biome-ignore lint/suspicious/noExplicitAny: what the program sends to its model
type Json = any

const TIMES = [0.5, 1.5]
/**
 * improvise is hoisted, but it reads program, index, film and project, which get their values
 * below. Its scripted answers can therefore be given only after those lines have run.
 */
const on = await startChatApp((process.argv[3] ?? "claude") as HarnessId, improvise)
const { chats, projects, program, project, chat, items, turn } = on
const index = join(project.dir, "index.tsx")

const film = (title: string, sound: string) => `export default () => (
  <stage id="stage">
    <scene id="main" width={640} height={360} fill="#000" active>
      <text id="title" x={40} y={120} fontSize={40} fill="#fff" end={2}>${title}</text>
      <audio id="sound" src="${sound}" end={2} />
    </scene>
  </stage>
)
`
await mkdir(join(project.dir, "assets"), { recursive: true })
const sounds = { "silent.wav": "anullsrc=r=48000:cl=mono", "tone.wav": "sine=frequency=440:sample_rate=48000" }
for (const [name, source] of Object.entries(sounds)) {
  // Two seconds of sound, as long as the film's audio element plays.
  execFileSync("ffmpeg", ["-v", "error", "-f", "lavfi", "-i", source, "-t", "2", join(project.dir, "assets", name)])
}

const faulty = film("A caption that is far too long for its frame", "silent.wav")
await turn(`Add a title and a sound. ${script(program.read(index), program.write(index, faulty), "Done.")}`)
const startedMs = performance.now()
// The order matters: the turn that mends comes out of the review, so the chat is asked for its
// turn only after the pass is done. Where there is no pass or turn, the await goes on at once.
await chats.store.get(chat.id).pass?.done
await chats.store.get(chat.id).turn?.done
console.log(`\nreviewed and mended in ${Math.round(performance.now() - startedMs)} ms`)
const came = await items()
for (const item of came) console.log(`    ${lineOf(item)}`)

const reviews = () => items().then((items) => items.filter((item): item is ReviewItem => item.kind === "review"))
const [first] = await reviews()
const found = first?.issues ?? []
expect(
  "the review finds the title",
  found.some(({ type, time }) => type === "caption" && time === TIMES[0]),
)
expect(
  "and the silence",
  found.some(({ type }) => type === "audio"),
)
// One item of changes is from the turn that wrote the faulty film, the other from the turn that
// mended it.
expect("one turn mends them", came.filter((item): item is ChangesItem => item.kind === "changes").length === 2)
expect("it is not reviewed by itself", (await reviews()).length === 1 && !chats.store.get(chat.id).pass)
expect("the film compiles", (await projects.compile(project.id)).ok)

await chats.reviews.request(chat.id)
await chats.store.get(chat.id).pass?.done
const [, second] = await reviews()
console.log(`\n    ${second && lineOf(second)}`)
expect("asked again, it passes", second?.status === "passed")

await on.stop()
finish()

async function improvise(body: Json): Promise<Block[] | undefined> {
  // Messages are flattened into one list of parts, a plain string becoming a text part. Only the
  // user's are kept, as tool results come back in that role too.
  const parts: Json[] = (body.messages ?? []).flatMap(({ role, content }: Json) =>
    role !== "user" ? [] : typeof content === "string" ? [{ text: content }] : content,
  )
  const prompt = parts.findLast(({ text }) => text?.includes("You are an outside reviewer"))
  const findings = parts.findLast(({ text }) => text?.includes("Pelmor had an independent reviewer"))
  // The number of tool results since the last prompt tells which step is next, so no state is kept
  // between requests. A review prompt takes precedence over findings.
  const since = parts.slice(parts.indexOf(prompt ?? findings) + 1).filter(({ type }) => type === "tool_result")
  if (prompt) return review(since)
  // Neither a review nor its findings: undefined leaves the answer to the script in the message.
  if (!findings) return undefined
  // No results yet: read the file. One: write the mended film. Two: say so. Past that the index
  // gives undefined.
  return [[program.read(index)], [program.write(index, film("Short", "tone.wav"))], [{ text: "Both are mended." }]][
    since.length
  ]
}

function review(results: Json[]): Block[] {
  const scene = { projectId: project.id, id: "main" }
  // The reviewer goes through the same steps: check first, then capture, then a verdict from both
  // results. The last step relies on this order, as it takes results[0] for the measurements and
  // results[1] for the pictures.
  if (results.length === 0) return [program.pelmor("check", scene)]
  if (results.length === 1) return [program.pelmor("capture", { ...scene, times: TIMES, separate: true })]
  const checked = JSON.stringify(results[0])
  const pictures = (results[1].content as Json[]).filter(({ type }) => type === "image")
  // Pictures are matched to TIMES by position. If none runs out, findIndex gives -1, TIMES[-1] is
  // undefined, and no caption issue is made.
  const time = TIMES[pictures.findIndex(({ source }) => runsOut(Buffer.from(source.data, "base64")))]
  const issues = [
    ...(time === undefined
      ? []
      : [
          { severity: "major", type: "caption", time, problem: "The title runs out of the frame.", fix: "Shorten it." },
        ]),
    ...(checked.includes("audio-silent")
      ? [{ severity: "major", type: "audio", time: null, problem: "The sound is silent.", fix: "Use another one." }]
      : []),
  ]
  const verdict = issues.length > 0 ? "fail" : "pass"
  return [{ text: JSON.stringify({ verdict, summary: `${issues.length} faults.`, issues, notChecked: [] }) }]
}

/** Whether something bright stands at the right edge of the picture. */
function runsOut(png: Buffer): boolean {
  // A strip a twentieth of the width, at the right edge of the upper half: in a picture of 640 by
  // 360, 32 by 180 pixels from x 608. The title at y 120 crosses it if it is too long, and the
  // scene behind is black.
  const crop = "crop=iw/20:ih/2:iw*19/20:0,format=gray"
  const grays = execFileSync("ffmpeg", ["-v", "error", "-i", "-", "-vf", crop, "-f", "rawvideo", "-"], { input: png })
  // Raw gray video has one byte for each pixel, so any byte above 128 is a bright pixel.
  return grays.some((gray) => gray > 128)
}
