/*
 * Drives CrashReports through its public methods against a report service started here, and checks
 * what arrives there and what must be hidden in it. The tests share that service and one profile
 * folder, while each builds its own instances with the same made-up home, login name and project
 * folder. The first test has to stay first: it expects no diagnostics.json yet, and a client
 * module that nothing has loaded.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest"
import { log } from "../log/log"
import { CrashReports } from "./crash-reports"
import { startReportService } from "./test-service"

/**
 * Hoisted because vi.mock is moved above the imports, where its factory could not reach an
 * ordinary constant.
 */
const isLoaded = vi.hoisted(() => vi.fn())
// The factory runs when crash-client is first imported, which CrashReports puts off until it has
// something to start. It hands back the real module, so reports are still sent.
vi.mock("./crash-client", async (original) => {
  isLoaded()
  return original()
})

let service: Awaited<ReturnType<typeof startReportService>>
let userData: string
beforeAll(async () => {
  service = await startReportService()
  userData = await mkdtemp(join(tmpdir(), "pelmor-reports-"))
})
afterAll(async () => {
  await service.close()
  await rm(userData, { recursive: true })
})
beforeEach(() => {
  // A 500 set by one test would otherwise last into the next, and the counts of received reports
  // would add up.
  service.answer(200)
  service.received.length = 0
})

const context = () => ({ home: "/home/ada", username: "ada", folders: ["/home/ada/Wedding Film"] })
const reports = (address?: string) =>
  new CrashReports({ userData, version: "1.2.3", isInstalled: true, address, context })
const failure = {
  message: "No frame in /home/ada/Wedding Film/Anna.mp4",
  stack: "Error: x\n  at app.js:3:1",
  source: "editor",
}

test("nothing is loaded or sent until somebody says yes, and nothing after a no", async () => {
  const crashes = reports(service.address)
  await crashes.startIfAllowed()
  crashes.captureRendererError(failure)
  expect(await crashes.status()).toEqual({ available: true, crashReports: null, running: "off" })
  expect(isLoaded).not.toHaveBeenCalled()

  log("info", "[test] ada opened /home/ada/Wedding Film/Anna.mp4")
  // The last answer holds, however fast they come.
  const [, , status] = await Promise.all([true, false, true].map((isOn) => crashes.setCrashReports(isOn)))
  // The calls queue, so this status is read after yes, no and yes have each been carried out.
  expect(status).toEqual({ available: true, crashReports: true, running: "crashes" })
  crashes.captureRendererError(failure)
  const [event, recentLog] = await vi.waitFor(() => {
    expect(service.received).toHaveLength(1)
    return service.received[0]!
  })
  expect(JSON.parse(event!.text)).toMatchObject({
    release: "pelmor@1.2.3",
    environment: "production",
    tags: { process: "editor" },
    exception: { values: [{ value: "No frame in <project>/….mp4" }] },
  })
  // The login name becomes <user> and the folder <project>; the strict path rule then turns
  // "/Anna.mp4" into "/….mp4".
  expect(recentLog!.text).toContain("[test] <user> opened <project>/….mp4")
  // The random ids of events may spell a name, too.
  const said = service.received[0]!.map(({ text }) => text.replaceAll(/[0-9a-f]{16,}/g, ""))
  expect(said.join("\n")).not.toMatch(/ada|Wedding|Anna|server_name|ip_address/i)

  // The last to listen for what nobody handled.
  process.listeners("uncaughtException").at(-1)!(new Error("The app broke"), "uncaughtException")
  await vi.waitFor(() => expect(service.received).toHaveLength(2))
  expect(JSON.parse(service.received[1]![0]!.text)).toMatchObject({
    tags: { process: "main" },
    exception: { values: [{ type: "Error", value: "The app broke" }] },
  })

  expect(await crashes.setCrashReports(false)).toMatchObject({ crashReports: false, running: "off" })
  crashes.captureRendererError(failure)
  expect(await readFile(join(userData, "diagnostics.json"), "utf8")).toBe('{\n "crashReports": false\n}')
})

test("a problem is reported without turning crash reports on, and a report that is lost is no success", async () => {
  const crashes = reports(service.address)
  expect(await crashes.sendProblemReport("It broke in /home/ada/x.mp4", "# The report")).toMatch(/^[0-9a-f]{32}$/)
  const [event, report] = service.received[0]!
  // Hidden in two steps: sendProblemReport makes it "~/x.mp4", and the pass before sending hides
  // the file's name but for its extension.
  expect(event!.text).toContain("It broke in ~/….mp4")
  expect(report).toEqual({ type: "attachment", text: "# The report" })
  expect(service.received).toHaveLength(1)
  expect((await crashes.status()).running).toBe("off")

  service.answer(500)
  await expect(crashes.sendProblemReport("again", "")).rejects.toThrow("The report could not be sent")
  await expect(reports().sendProblemReport("x", "")).rejects.toThrow("has no address to send reports to")
})

test.each([
  ['{"crashReports":"yes"}', null],
  ['{"crashReports":true}', true],
  ["", null],
])("diagnostics.json with %s", async (text, crashReports) => {
  await writeFile(join(userData, "diagnostics.json"), text)
  // Only a boolean counts as an answer, and a stored yes starts nothing by itself: that takes
  // startIfAllowed.
  expect(await reports().status()).toEqual({ available: false, crashReports, running: "off" })
})
