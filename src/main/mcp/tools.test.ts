import { existsSync } from "node:fs"
import { copyFile, mkdir, readdir, readFile, stat, symlink, writeFile } from "node:fs/promises"
import { basename, dirname, join, resolve } from "node:path"
import { Client } from "@modelcontextprotocol/sdk/client/index.js"
import { StreamableHTTPClientTransport } from "@modelcontextprotocol/sdk/client/streamableHttp.js"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { reservePort } from "../../cli/test-endpoint"
import { authHeader } from "../endpoint/token"
import type { TestApp } from "../ipc/test-app"
import { ffmpeg } from "../media/ffmpeg"
import { testFolder } from "../media/test-media"

// An agent at work on the whole built app, over its endpoint.

const FILM = `export default function Film() {
  return (
    <stage id="stage">
      <scene id="main" width={320} height={180} fps={25} active>
        <rect id="ground" width={320} height={180} fill="#ff0000" end={2} />
        <rect id="box" x={0} y={0} width={160} height={180} fill="#0000ff" start={1} end={2} />
        <text id="title" x={180} y={20} fontSize={40} fill="white" end={2}>Hi</text>
      </scene>
    </stage>
  )
}
`

const media = testFolder()
let on: TestApp
let client: Client
let dir: string
let projectId: string

interface Answer {
  // biome-ignore lint/suspicious/noExplicitAny: each tool answers in its own form
  data: any
  pictures: Buffer[]
  refusal?: string
}

async function call(name: string, args: object = {}, onprogress?: (told: { message?: string }) => void) {
  const result = await client.callTool({ name, arguments: { ...args } }, undefined, { timeout: 120_000, onprogress })
  const content = result.content as { type: string; text?: string; data?: string }[]
  const answer: Answer = {
    data: result.structuredContent,
    pictures: content.flatMap(({ data }) => (data ? [Buffer.from(data, "base64")] : [])),
    refusal: result.isError ? content[0]!.text : undefined,
  }
  return answer
}

/** The answer of a call that has to go well. */
async function done(...given: Parameters<typeof call>): Promise<Answer> {
  const answer = await call(...given)
  expect(answer.refusal).toBeUndefined()
  return answer
}

/** The colour of a picture's pixel. */
async function colorAt(png: Buffer, x: number, y: number): Promise<number[]> {
  const crop = ["-vf", `crop=1:1:${x}:${y},format=rgb24`, "-f", "rawvideo", "pipe:1"]
  return [...(await ffmpeg(["-f", "png_pipe", "-i", "pipe:0", ...crop], { input: png }))]
}

const sizeOf = async (png: Buffer) => [png.readUInt32BE(16), png.readUInt32BE(20)]

beforeAll(async () => {
  await reservePort()
  const { startTestApp } = await import("../ipc/test-app")
  on = await startTestApp({ dialogs: {} as never, system: {} as never }, resolve("dist"))
  // Pictures that no agent wants in a place of their own go with the app.
  vi.stubEnv("TMPDIR", on.home)
  const url = new URL((await on.app.mcp.start())!)
  client = new Client({ name: "claude-code", version: "1" })
  await client.connect(
    new StreamableHTTPClientTransport(url, { requestInit: { headers: authHeader(on.app.mcpToken) } }),
  )
  dir = join(on.home, "Film")
  projectId = (await done("open", { dir })).data.id
  await mkdir(join(dir, "assets"))
  await copyFile(await media.numbered("clip.mp4", "25", 2), join(dir, "assets", "clip.mp4"))
})
beforeEach(() => writeFile(join(dir, "index.tsx"), FILM))
afterAll(async () => {
  await client.close()
  await on.close()
})

test("a film is made, looked at, exported, saved, broken and restored", async () => {
  expect((await done("projects")).data.projects).toMatchObject([{ id: projectId, dir, available: true }])
  const { data: now } = await done("context", { projectId })
  expect(now).toMatchObject({ compileError: null, scenes: [{ id: "main", fps: 25, duration: 2 }] })
  expect((await done("check", { projectId, id: "main" })).data).toMatchObject({ issues: [], stats: { nodes: 3 } })

  const { data, pictures } = await done("capture", { projectId, id: "main", times: [0, -0.5], separate: true })
  expect(data.images.map(({ path }: { path: string }) => basename(path))).toEqual(["0f.png", "01s13f.png"])
  expect(await colorAt(pictures[0]!, 10, 10)).toEqual([255, 0, 0])
  expect(await colorAt(pictures[1]!, 10, 10)).toEqual([0, 0, 255])

  const told: unknown[] = []
  // Agents fill in what they could leave out.
  const exported = await done("export", { projectId, id: "main", path: "" }, ({ message }) => told.push(message))
  expect(exported.data).toMatchObject({ path: join(dir, "exports", "main.mp4"), width: 320, height: 180, duration: 2 })
  expect(told).toContain("frame 16 of 50")
  const { data: probed } = await done("media_probe", { path: exported.data.path })
  expect(probed).toMatchObject({ format: "MP4", tracks: [{ codec: "h264", displayWidth: 320 }] })

  const { data: saved } = await done("versions", { projectId, action: "save", title: "Hi" })
  await writeFile(join(dir, "index.tsx"), FILM.replace("</scene>", ""))
  const { data: broken } = await done("context", { projectId })
  expect(broken).toMatchObject({ compileError: expect.stringContaining("index.tsx"), scenes: [] })
  expect((await call("capture", { projectId, id: "main" })).refusal).toContain("fix the source and retry")

  const { data: restored } = await done("versions", { projectId, action: "restore", version: saved.saved.id })
  expect(restored).toMatchObject({ restored: { title: "Hi", author: "Agent" }, filesWritten: 1 })
  expect(await readFile(join(dir, "index.tsx"), "utf8")).toBe(FILM)
  expect((await done("context", { projectId })).data.compileError).toBeNull()
})

test("an agent hears when its own code throws", async () => {
  await writeFile(
    join(dir, "index.tsx"),
    `const gone: any = undefined\n${FILM.replace("<rect", "<rect width={gone.size}")}`,
  )
  expect((await call("capture", { projectId, id: "main" })).refusal).toContain("look at what you changed last")
})

test("a check listens to a scene too", async () => {
  const hum = await media.make("hum.wav", "-f", "lavfi", "-i", "sine=d=2,volume=-20dB")
  const withSound = (src: string) => FILM.replace("<rect", `<audio id="hum" src="${src}" end={2} /><rect`)
  await writeFile(join(dir, "index.tsx"), withSound(hum))
  const { data: quiet } = await done("check", { projectId, id: "main" })
  expect(quiet.stats.audio).toMatchObject({ clips: 1, lufs: expect.any(Number) })
  expect(quiet.issues).toMatchObject([{ code: "audio-quiet" }])
  await writeFile(join(dir, "index.tsx"), withSound("/nowhere/hum.wav"))
  const { data: missing } = await done("check", { projectId, id: "main" })
  expect(missing.issues).toMatchObject([{ code: "source-error", node: "index.tsx:hum" }])
})

test("exports keep off each other's files, take a part of the scene, and keep what is missing out of a file", async () => {
  const path = join(dir, "exports", "cut.mp4")
  const scene = { projectId, id: "main", path }
  const vertical = await done("export", { ...scene, range: ["25f", 2], preset: "vertical-1080", loudness: -20 })
  expect(vertical.data).toMatchObject({
    path,
    width: 1080,
    height: 1920,
    duration: 1,
    config: { audio: { loudness: -20 } },
  })
  const second = await done("export", { ...scene, range: [0, -1.5] })
  expect(second.data).toMatchObject({ path: join(dir, "exports", "cut 2.mp4"), duration: 0.52, keptExisting: path })
  expect((await done("export", { ...scene, range: [0, 0.2], overwrite: true })).data).toMatchObject({
    path,
    width: 320,
  })

  const late = await call("export", { ...scene, range: [7, 9] })
  expect(late.refusal).toBe("The range starts at 7 s, but the scene lasts only 2 s. Pass a start inside it.")
  await writeFile(join(dir, "index.tsx"), FILM.replace("<rect", '<video id="clip" src="gone.mp4" end={2} /><rect'))
  const missing = await call("export", scene)
  expect(missing.refusal).toMatch(
    /Nothing was written\. Tell the user: 1 clip is offline: gone\.mp4 \(gone\.mp4: .*allowOffline/,
  )

  const { data } = await done("export_jobs", { projectId })
  expect(data.jobs.map((job: { path: string }) => basename(job.path))).toEqual(["cut.mp4", "cut 2.mp4", "main.mp4"])
  expect((await done("export_cancel", { projectId, jobId: data.jobs[0].jobId })).data).toEqual({ canceled: false })
})

test("a scene leaves as a cut for other editors", async () => {
  await writeFile(join(dir, "index.tsx"), FILM.replace("<rect", '<video id="clip" src="clip.mp4" end={2} /><rect'))
  const path = join(dir, "exports", "cut.fcpxml")
  expect((await done("export", { projectId, id: "main", path })).data).toMatchObject({
    path,
    format: "fcpxml",
    clips: 1,
  })
  const again = (overwrite: boolean) => done("export", { projectId, id: "main", path, overwrite })
  expect((await again(false)).data).toMatchObject({ path: join(dir, "exports", "cut 2.fcpxml"), keptExisting: path })
  expect((await again(true)).data.path).toBe(path)
  const refused = await call("export", { projectId, id: "main", path, format: "srt" })
  expect(refused.refusal).toContain("path ends in .fcpxml but format is srt. End path in .srt")
})

test("an export ends with the call that asked for it", async () => {
  await writeFile(join(dir, "index.tsx"), FILM.replaceAll("end={2}", "end={600}"))
  const path = join(dir, "exports", "long.mp4")
  const abort = new AbortController()
  const exporting = client.callTool({ name: "export", arguments: { projectId, id: "main", path } }, undefined, {
    signal: abort.signal,
    onprogress: ({ progress }) => progress > 0 && abort.abort(),
  })
  await expect(exporting).rejects.toThrow()
  await vi.waitFor(async () => {
    const { data } = await done("export_jobs", { projectId })
    expect(data.jobs[0]).toMatchObject({ path, status: "canceled" })
  })
  expect(await readdir(join(dir, "exports"))).not.toContain("long.mp4")
})

test("an agent hears what others changed, and what it changed itself", async () => {
  const { data: first } = await done("user_edits", { projectId })
  expect(first).toEqual({ seq: expect.any(Number), changes: [], complete: true })
  await writeFile(join(dir, "index.tsx"), FILM.replace("Hi", "Ho"))
  const { data: own } = await done("user_edits", { projectId, since: first.seq })
  expect(own.changes).toMatchObject([{ file: "index.tsx", source: "yours", agent: "Claude Code" }])
  const { data: sinceLastRun } = await done("user_edits", { projectId, since: first.seq - 60_000 })
  // The tests before may have changed it, too.
  expect(sinceLastRun.changes).toContainEqual(expect.objectContaining({ file: "index.tsx" }))
  expect(sinceLastRun.complete).toBe(false)
  const edits = [{ kind: "set" as const, source: "index.tsx:box", props: { x: 40 } }]
  await on.app.services.projects.edit(projectId, edits)
  const { data: theirs } = await done("user_edits", { projectId, since: own.seq })
  expect(theirs.changes).toMatchObject([
    { source: "editor", patch: expect.stringContaining('+        <rect id="box" x={40}') },
  ])
})

test("footage can be looked at and listened to", async () => {
  const path = await media.make(
    "talk.mp4",
    ...["-f", "lavfi", "-i", "testsrc2=s=1920x1080:r=10:d=2"],
    ...["-f", "lavfi", "-i", "sine=d=2,volume='if(lt(t,1),0,1)':eval=frame"],
  )
  const separate = await done("media_grab", { path, times: [-0.5], separate: true, output: join(on.home, "frames") })
  expect(separate.data.images).toEqual([{ timecode: "01s05f", path: join(on.home, "frames", "01s05f.png") }])
  expect(await sizeOf(separate.pictures[0]!)).toEqual([512, 288])
  const large = await done("media_grab", { path, times: [], separate: true, quality: "fullres" })
  expect(await sizeOf(large.pictures[0]!)).toEqual([1920, 1080])
  const sheet = await done("media_grab", { path, count: 2 })
  expect(sheet.data.images).toMatchObject([{ timecode: "0f-01s" }])

  const strip = await done("media_filmstrip", { path, output: on.home })
  expect(strip.data.path).toMatch(/pelmor-filmstrip-[\da-f]{8}\.png$/)
  expect(existsSync(strip.data.path)).toBe(true)
  const { data: sound, pictures } = await done("media_waveform", { path, start: 0.5 })
  expect(sound).toMatchObject({ silences: [{ start: 0.5, end: expect.closeTo(1, 1) }], peak: expect.closeTo(-18, 0) })
  expect(pictures).toHaveLength(1)
  // Other users of the machine share the temporary folder.
  expect((await stat(dirname(sound.path))).mode & 0o77).toBe(0)
})

test("no tool writes over what it reads, nor over a file that somebody else made", async () => {
  const talk = await media.make("own.wav", "-f", "lavfi", "-i", "sine=d=1")
  const path = join(on.home, "talk.wav")
  const [link, letter] = [join(on.home, "link.wav"), join(on.home, "letter.png")]
  await copyFile(talk, path)
  await symlink(path, link)
  for (const name of ["audio_enhance", "media_waveform", "media_transcribe", "media_filmstrip", "media_segment"]) {
    for (const output of [path, link]) {
      expect((await call(name, { path, output })).refusal).toContain("is what the tool reads, and stays as it is.")
    }
  }
  expect((await readFile(path)).equals(await readFile(talk))).toBe(true)

  for (const output of [join(dir, ".pelmor", "media"), join(dir, ".pelmor", "media", "clip.png")]) {
    expect((await call("media_waveform", { path, output })).refusal).toContain("where versions keep their footage")
  }

  await writeFile(letter, "Dear all")
  const beside = join(on.home, "letter 2.png")
  for (const _time of [1, 2]) expect((await done("media_waveform", { path, output: letter })).data.path).toBe(beside)
  expect(await readFile(letter, "utf8")).toBe("Dear all")
  // The agent's own picture makes room for its next one.
  for (const _time of [1, 2]) expect((await done("media_waveform", { path, output: beside })).data.path).toBe(beside)

  const clip = join(dir, "assets", "clip.mp4")
  await writeFile(join(dir, "index.tsx"), FILM.replace("<rect", '<video id="clip" src="clip.mp4" end={2} /><rect'))
  const size = (await stat(clip)).size
  const words = join(dir, "assets", "talk.srt")
  await writeFile(words, "1\n00:00:00,000 --> 00:00:01,000\nHello\n")
  const { refusal } = await call("export", { projectId, id: "main", path: clip, overwrite: true })
  expect(refusal).toContain("clip.mp4 is a file that the film plays, and the export would replace it.")
  expect((await stat(clip)).size).toBe(size)
  await writeFile(join(dir, "index.tsx"), FILM.replace("<rect", '<captions id="words" src="talk.srt" end={2} /><rect'))
  const captions = await call("export", { projectId, id: "main", path: words, overwrite: true })
  expect(captions.refusal).toContain("talk.srt is a file that the film plays")
})

test.skipIf(!process.env.DISPLAY)("the editor window can be seen", async () => {
  await done("open", { dir, show: true })
  const { data, pictures } = await done("screenshot", { output: on.home })
  expect(data.path).toMatch(/pelmor_\d{4}-\d\d-\d\d_\d\d-\d\d-\d\d\.png$/)
  expect(await sizeOf(pictures[0]!)).toEqual([data.width, data.height])
  on.app.editor?.close()
  await vi.waitUntil(() => !on.app.editor)
})

test("fonts and logs are found", async () => {
  const { data: inter } = await done("fonts", { family: "INTER", weights: ["700"], style: "normal", limit: 1 })
  expect(inter.families).toMatchObject([{ family: "Inter" }])
  const { data: log } = await done("logs", { contains: "[mcp] claude-code fonts OK", tail: 1 })
  expect(log.entries).toMatchObject([{ level: "info", source: "main" }])
  expect((await done("whoami")).data).toMatchObject({ version: "1.2.3", workspace: { dir: expect.any(String) } })
})

test.each<[tool: string, args: object, sentence: string]>([
  ["context", {}, "Pass projectId; use projects to list"],
  ["context", { projectId: "nope" }, 'No project "nope" is registered. Use projects to list them'],
  ["open", { dir: "Film" }, "The project folder must be an absolute path. Pass the full path."],
  ["open", { dir: "/" }, "holds all that is the user's, so it can't be a project."],
  ["capture", { id: "main", times: ["junk"] }, "times[0]: expected a time"],
  ["capture", { id: "main", separate: true, perSheet: 2 }, "Pass only one of them."],
  ["capture", { id: "box" }, 'it plays in scene "main", so pass that id'],
  ["capture", { id: "main", output: "here" }, 'output must be an absolute path, and "here" is not.'],
  ["check", { id: "nope" }, "Call context for the scenes' ids"],
  ["check", { id: "stage" }, "Pass a scene, or an element that plays in one."],
  ["export", { id: "main", path: "out.mp4" }, 'path must be an absolute path, and "out.mp4" is not.'],
  ["export", { id: "main", range: [4, 2] }, "Pass [start, end] with end after start."],
  ["export", { id: "main", range: [-1, 2] }, "Pass a start of 0 or later"],
  ["export", { id: "main", preset: "tape" }, 'There is no export preset "tape". Use one of youtube-1080,'],
  ["export", { id: "nope" }, `No element has id "nope". Call context for the scenes' ids.`],
  ["export", { id: "main", path: "/proc/nowhere/out.mp4" }, "Pass another path, or leave path out."],
  ["export", { id: "main", path: "/tmp/out.avi" }, "needs a container extension: .mp4,"],
  ["export_cancel", { jobId: "nope" }, "Use export_jobs to see its jobs."],
  ["workspace", { action: "get", workspace: "nope" }, '"nope" is the id or name of no workspace. Use the'],
  ["versions", { action: "save", title: " " }, "Pass title, a few words"],
  ["versions", { action: "restore", version: "abcdef1" }, "List the versions and pass one of their ids."],
  ["media_probe", { path: "https://example.org/a.mp4" }, "Fetch it with media_download first"],
  ["media_probe", { path: "/nowhere/a.mp4" }, "There is no file at /nowhere/a.mp4. Check the path"],
  ["media_probe", { path: "../a.mp4" }, "Pass a path inside the project"],
  ["media_grab", { path: "clip.mp4", times: [1], count: 2 }, "Pass one or the other."],
  ["media_grab", { path: "clip.mp4", start: 1 }, "Pass one of those too"],
  ["media_grab", { path: "clip.mp4", times: [5] }, "times[0] (5 s) falls outside the file, which lasts 2 s."],
  ["media_grab", { path: "clip.mp4", count: 101 }, "more than the 100 allowed"],
  ["media_filmstrip", { path: "clip.mp4", start: 3 }, "That window is empty: start is 2 s"],
  ["media_waveform", { path: "clip.mp4" }, "clip.mp4 has no audio track. Use media_probe"],
  ["logs", { grep: "(" }, "Fix the filter and call again."],
  ["screenshot", {}, "Open a project with show: true first"],
  ["edit", {}, 'There is no tool "edit". Use one of projects, open, context, check, capture, review,'],
])("%s %j is refused with what to do next", async (tool, args, sentence) => {
  const takesProject = !["open", "context", "logs", "screenshot", "edit"].includes(tool)
  const { refusal } = await call(tool, takesProject ? { projectId, ...args } : args)
  expect(refusal).toContain(sentence)
  // What an agent asked for in vain is nothing for the person's list.
  if (tool === "export") expect(JSON.stringify(await done("export_jobs", { projectId }))).not.toMatch(/nope|nowhere/)
})
