/*
 * Checks how `Installs` queues, joins and cancels sets of models, how `Preparer` shares one
 * download between callers, and what speed `DownloadRate` gives. `offered` serves small models and
 * points the manifests at them with `publish`. That changes the imported objects in place, so
 * PARAKEET and the others keep the small files for later tests too.
 */
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test, vi } from "vitest"
import { DownloadRate } from "./download-rate"
import { type InstallProgress, Installs } from "./installs"
import { CAMPPLUS, PARAKEET, publish, SILERO_VAD, WAV2VEC2 } from "./manifests"
import { Preparer } from "./preparer"
import { smallModels } from "./small-models"
import { modelStatus, totalBytes } from "./status"
import { serveModels } from "./test-server"

let dir: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-installs-"))
  return () => rm(dir, { recursive: true, force: true })
})

async function offered() {
  // The server needs the files before it has an address, and the manifests need that address,
  // hence two calls.
  const { files } = smallModels("")
  const server = await serveModels(files)
  publish(smallModels(server.address).published)
  const told: (InstallProgress | null)[] = []
  return { server, told, installs: new Installs(dir, (progress) => told.push(progress)) }
}

const isInstalled = async (model: typeof PARAKEET) => (await modelStatus(join(dir, model.id), model)).installed

test("downloads wait for each other, and a canceled one leaves the next alone and goes on later", async () => {
  const { server, told, installs } = await offered()
  const captions = installs.install([PARAKEET])
  // `install` sets this before it returns, so no wait is needed here.
  expect(installs.progress).toMatchObject({ received: 0, total: totalBytes(PARAKEET.files), languages: false })
  expect(installs.install([PARAKEET])).toBe(captions)
  const languages = installs.install([SILERO_VAD, CAMPPLUS])
  expect([installs.isQueued([CAMPPLUS]), installs.isQueued([PARAKEET])]).toEqual([true, false])
  await vi.waitFor(() => expect(told.some((progress) => progress && progress.received > 0)).toBe(true))
  // Aborts just the jobs that hold PARAKEET; the next one swallows that rejection and takes its
  // turn.
  installs.cancel([PARAKEET])
  await expect(captions).rejects.toMatchObject({ code: "canceled" })
  await languages
  expect(told.at(-1)).toBeNull()
  expect(told.some((progress) => progress?.languages)).toBe(true)
  expect([await isInstalled(CAMPPLUS), await isInstalled(PARAKEET)]).toEqual([true, false])

  await installs.install([PARAKEET])
  expect(await isInstalled(PARAKEET)).toBe(true)
  expect(installs.progress).toBeNull()
  // The canceled try may have asked for this file as well, so the count isn't fixed.
  expect(server.asked.filter((file) => file.includes("encoder.int8.onnx")).length).toBeGreaterThan(0)
})

test("a download that fails says why, and the next one begins", async () => {
  const { server, installs } = await offered()
  server.behaves = { status: 503 }
  await expect(installs.install([WAV2VEC2])).rejects.toThrow("HTTP 503")
  expect(installs.failure).toMatchObject({ message: expect.stringContaining("HTTP 503"), languages: false })
  server.behaves = {}
  await installs.install([WAV2VEC2])
  expect([installs.failure, await isInstalled(WAV2VEC2)]).toEqual([null, true])
})

test("a model is downloaded for all who need it, until none of them does", async () => {
  const { server } = await offered()
  const preparer = new Preparer(dir)
  const [first, second] = [new AbortController(), new AbortController()]
  const gone = preparer.prepare(PARAKEET, first.signal)
  const stays = preparer.prepare(PARAKEET, second.signal)
  first.abort()
  await expect(gone).rejects.toMatchObject({ code: "canceled" })
  await stays
  // A single request shows that both callers shared one download, and that the first one's abort
  // didn't restart it.
  expect(server.asked.filter((file) => file.includes("encoder.int8.onnx"))).toHaveLength(1)
  const none = new AbortController()
  const given = preparer.prepare(WAV2VEC2, none.signal)
  none.abort()
  await expect(given).rejects.toMatchObject({ code: "canceled" })
  // Who watches it may end it for all.
  preparer.onDownload((download) => download && preparer.cancel(download.id))
  await expect(preparer.prepare(WAV2VEC2)).rejects.toMatchObject({ code: "canceled" })
  // The listener stays on `preparer` and would cancel this download too, so another one is used.
  await new Preparer(dir).prepare(WAV2VEC2)
  expect(await isInstalled(WAV2VEC2)).toBe(true)
})

test("how fast a download is goes by its last seconds, without what was there before", () => {
  const rate = new DownloadRate()
  expect(rate.after(0, 0)).toBeUndefined()
  expect(rate.after(50e6, 100)).toBeUndefined()
  expect(rate.after(51e6, 600)).toBeUndefined()
  // 2 MB since the reading at 100 ms, over 1000 ms, gives 2e6 a second. Counting from the first
  // reading would include the jump of 50 MB.
  expect(rate.after(52e6, 1100)).toBe(2e6)
})
