import { mkdir, mkdtemp, rm, utimes, writeFile } from "node:fs/promises"
import { homedir, tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, expect, test, vi } from "vitest"
import { log } from "../log/log"
import { type RedactContext, redact } from "./redact"
import { buildReport, type ReportInput, type ReportSources, reportHeadline, reportSections } from "./report"
import { scrubEvent } from "./scrub"

const ADA: RedactContext = {
  home: "/Users/ada",
  username: "ada",
  folders: ["/Users/ada/Pelmor", "/Users/ada/Videos/Wedding Film", "/Users/ada/My Films/Client"],
}
const STRICT = { ...ADA, strictPaths: true }
const WINDOWS = { home: "C:\\Users\\Ada" }
const KEY = `sk-${"a1_".repeat(8)}`

test.each<[text: string, shown: string, context?: RedactContext]>([
  ["open /Users/ada/Videos/Wedding Film/src/Main.tsx", "open <project>/src/Main.tsx"],
  ["cache at /Users/ada/Library/Caches", "cache at ~/Library/Caches"],
  ["/Users/adam/x", "<folder>/…"],
  ["/Users/adam and ada", "<folder>/… and <user>"],
  ["on /media/ada/Red Stick/Anna and Bob.mp4, twice", "on <folder>/….mp4, twice"],
  ["saved to /mnt/films and it stopped. See the log.txt", "saved to <folder>/… and it stopped. See the log.txt"],
  ["D:\\Films\\Anna.mov or \\\\nas\\films\\b.mov", "<folder>/….mov or <folder>/….mov"],
  ["file:///Volumes/Anna%20Disk/a.mp4 of /usr/bin/ffmpeg", "file://<folder>/….mp4 of /usr/bin/ffmpeg"],
  ["https://x.org/a/b.mp4 and/or 16/9, 24/7 /mcp", "https://x.org/a/b.mp4 and/or 16/9, 24/7 /mcp"],
  ["left assets/Anna and Bob.mp4 where it is, not anna.wav", "left assets/….mp4 where it is, not ….wav", STRICT],
  ["C:\\Users\\Ada\\clip.mp4 and c:/users/ada/b.mp4", "~\\clip.mp4 and ~/b.mp4", WINDOWS],
  ["signed in as ada, not adamant", "signed in as <user>, not adamant"],
  ["file:///Users/ada/My%20Films/Client/a.mp4", "file://<project>/a.mp4"],
  [`(${encodeURIComponent("/Users/ada/a.mp4")})`, "(%2F~%2Fa.mp4)"],
  [`?file=${encodeURIComponent("/media/ada/stick")}`, "?file=<folder>/…"],
  ["reading /Users/ada/Movies/Secret Film/a.mp4 with key", "reading ~/….mp4 with key", STRICT],
  ["/Users/ada/Pelmor/Film/Main.tsx:12", "<project>/….tsx:12", STRICT],
  ["cd /Users/ada/Desktop then", "cd ~/… then", STRICT],
  ["app:///dist/main.js:3", "app:///dist/main.js:3", STRICT],
  ["in /Users/ada/Anna.Films/Anna.Smith.mp4", "in ~/….mp4", STRICT],
  [encodeURIComponent("/Users/ada/Anna Smith.mp4"), "%2F~/….mp4", STRICT],
  ['There is no scene "Marry me, Anna" in Main.tsx.', 'There is no scene "…" in Main.tsx.', STRICT],
  [`connected YouTube channel UC${"a-B_1".repeat(4)}xy`, "connected YouTube channel [channel]"],
  [
    "youtube video a-B_1c2D3e4 deleted: replaced by dQw4w9WgXcQ",
    "youtube video [video] deleted: replaced by [video]",
    STRICT,
  ],
  [`key ${KEY} of AIza${"x".repeat(35)}`, "key [key] of [key]"],
  [
    `sk_${"a1".repeat(24)} sk_car_${"aB3".repeat(7)} ya29.a0${"Ab_1-".repeat(8)} 1//0${"gAb-1".repeat(9)} GOCSPX-${"x1".repeat(9)}`,
    "[key] [key] [key] [key] [key]",
  ],
  [
    `at ${"aB-3_".repeat(9)} from https://abc1@o1.example.org/2`,
    "at [key] from https://[credentials]@o1.example.org/2",
  ],
  [
    `ghp_${"A1".repeat(12)} xoxb-123456789-abc eyJ${"abc".repeat(4)}.${"abc".repeat(4)}.${"abc".repeat(4)}`,
    "[key] [key] [token]",
  ],
  ["Authorization: Bearer abc.def-ghi", "Authorization: [redacted] [token]"],
  [`{"apiKey": "hush", "password":"hush"}`, `{"apiKey": "[redacted]", "password":"[redacted]"}`],
  ["https://x.org/a?b=1&sig=hush&c=2", "https://x.org/a?b=1&sig=[redacted]&c=2"],
  ["https://ada:hush@x.org/a, ada.l+x@mail.example.org", "https://[credentials]@x.org/a, [email]"],
  ["pelmor@0.1.0 in node_modules/solid-js@1.9", "pelmor@0.1.0 in node_modules/solid-js@1.9"],
])("%s names nobody", (text, shown, context = ADA) => {
  expect(redact(text, context)).toBe(shown)
})

test("a crash tells what failed where in the app, and nothing of whose machine it was", () => {
  const event = {
    message: "ENOENT /Users/ada/Pelmor/Film/Main.tsx",
    user: { ip_address: "1.2.3.4" },
    server_name: "adas-machine",
    request: { env: { HOME: "/Users/ada" }, url: "x" },
    contexts: { device: { name: "adas-machine", arch: "arm64" } },
    exception: {
      values: [{ value: KEY, stacktrace: { frames: [{ filename: "app:///dist/main.js", lineno: 3 }] } }],
    },
  }
  expect(scrubEvent(event, STRICT)).toEqual({
    message: "ENOENT <project>/….tsx",
    request: { url: "x" },
    contexts: { device: { arch: "arm64" } },
    exception: {
      values: [{ value: "[key]", stacktrace: { frames: [{ filename: "app:///dist/main.js", lineno: 3 }] } }],
    },
  })
  expect(event.user).toBeDefined()
})

let root: string
const sources = (): ReportSources => ({
  workspace: root,
  projectDirs: [join(root, "Wedding Film")],
  names: ["Harbour", "Our Big Day"],
  system: vi.fn(async (): Promise<[string, string][]> => [["Pelmor", "0.4.0"]]),
  address: "help@pelmor.example",
})

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), "pelmor-root-"))
  const folder = join(root, ".pelmor", "feedback")
  await mkdir(folder, { recursive: true })
  const filed = { title: "export froze", category: "bug", at: "today", version: "0.4.0", details: "one\ntwo" }
  await writeFile(join(folder, "new.json"), JSON.stringify(filed))
  await writeFile(join(folder, "old.json"), JSON.stringify({ ...filed, title: "older", initiatedBy: "user" }))
  await utimes(join(folder, "old.json"), 1, 1)
  await writeFile(join(folder, "bad.json"), "{")
  log("info", `[test] a line of the log in ${homedir()}/x`)
  log("info", "[project] Anna said yes", "editor")
  await mkdir(join(root, "Wedding Film/assets"), { recursive: true })
  await writeFile(join(root, "Wedding Film/assets/Clara and Tom.mp4"), "")
  const stick = await mkdtemp(join(tmpdir(), "pelmor stick of Dora "))
  log("warn", `[media] Clara and Tom went missing, so clara%20and%20tom.mp4 of our big day and Harbour lack sound`)
  log("warn", `[export] ${stick} is full, so nothing is written there`)
  log("error", "[compile] Unexpected token\n  7 | <text>Marry me, Anna</text>\n    at parse (main.js:1)")
})
afterAll(() => rm(root, { recursive: true }))

const bodyOf = (url: string) => decodeURIComponent(/&body=(.*)/.exec(url)![1]!)
const subjectOf = (url: string) => decodeURIComponent(/subject=([^&]*)/.exec(url)![1]!)

test("a report holds the machine, the agents' reports and the log, and names no folder", async () => {
  const actual = `Export hangs on ${join(root, "Wedding Film")}/Main.tsx`
  const { text, mailUrl } = await buildReport({ actual, includeDiagnostics: true }, sources())
  expect(text).toContain("\n## System\n\n- Pelmor: 0.4.0\n")
  expect(text).toContain(
    "- **export froze** (bug, filed by an agent, today, Pelmor 0.4.0)\n  one\n  two\n- **older** (bug, filed by the user",
  )
  expect(text).toMatch(/````text\n[^`]*a line of the log in ~\/…[^`]*````\n$/)
  expect(text).toContain("[compile] Unexpected token\n    at parse (main.js:1)\n")
  expect(text).toContain("[media] … went missing, so ….mp4 of … and … lack sound")
  expect(text).toMatch(/\[export\] \S+\/… is full, so nothing is written there/)
  for (const secret of ["Wedding", "Anna", "Clara", "Tom", "Dora", root, homedir()]) expect(text).not.toContain(secret)
  expect(subjectOf(mailUrl)).toBe("Pelmor problem: Export hangs on <project>/Main.tsx")
  expect(bodyOf(mailUrl)).toMatch(
    /^What happened:\n\nExport.*System:\n\nPelmor: 0.4.0\n\nThe full report is attached.$/s,
  )
  expect(mailUrl).not.toContain("+")
})

test("without the machine's details nobody asks for them", async () => {
  const from = sources()
  const { text } = await buildReport({ includeDiagnostics: false }, from)
  expect(text).toMatch(/^# Pelmor problem report\n\nMade \S+\n\n## What happened\n\n\(no description\)\n$/)
  expect(from.system).not.toHaveBeenCalled()
})

test("a long report fits into a link, whatever it is written with", async () => {
  const actual = `${"x".repeat(79)}🎬 and more\n${"a word 🎬 ".repeat(3000)}`
  const { text, mailUrl } = await buildReport({ actual, includeDiagnostics: false }, sources())
  expect(text.length).toBeGreaterThan(20_000)
  expect(mailUrl.length).toBeLessThanOrEqual(1800)
  expect(bodyOf(mailUrl)).toMatch(/\(cut short: the full text is in the attached report\)$/)
  expect(subjectOf(mailUrl)).toBe(`Pelmor problem: ${"x".repeat(79)}`)
})

test("only what the person said, and where they were, makes a section", () => {
  const where = [["Page", "project"], ["Left panel"], "x", ["Bottom tab", 3]] as unknown as ReportInput["where"]
  const input = { actual: " it broke ", steps: "  ", expected: "no", area: "Export", where, includeDiagnostics: true }
  expect(reportSections(input)).toEqual([
    ["What happened", "it broke"],
    ["What was expected", "no"],
    ["Where", "- Part of Pelmor: Export\n- Page: project"],
  ])
  expect(reportSections({ area: "Elsewhere", includeDiagnostics: true })).toEqual([])
  expect(reportHeadline({ steps: "press it\ntwice", includeDiagnostics: false })).toBe("press it")
})
