/*
 * Checks `Models`, where sets from `install` run one after another and each missing model of a set
 * goes through the same shared preparation that `prepare` uses. Results are read from the
 * promises, the `install` and `needed` events, and the files in a temporary folder. `offered`
 * redirects the imported manifests to a server with small models, so it comes before any download.
 */
import { mkdtemp, rm } from "node:fs/promises"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { beforeEach, expect, test } from "vitest"
import { DownloadRate } from "./download-rate"
import { CAMPPLUS, PARAKEET, publish, SILERO_VAD, WAV2VEC2 } from "./manifests"
import { type InstallProgress, Models, type NeededModel } from "./models"
import { smallModels } from "./small-models"
import { modelStatus, totalBytes } from "./status"
import { serveModels } from "./test-server"

let dir: string
beforeEach(async () => {
  dir = await mkdtemp(join(tmpdir(), "pelmor-installs-"))
  return () => rm(dir, { recursive: true, force: true })
})

async function offered() {
  const { files } = smallModels("")
  const server = await serveModels(files)
  publish(smallModels(server.address).published)
  const told: (InstallProgress | null)[] = []
  const models = new Models(dir)
  models.on("install", (progress) => told.push(progress))
  return { server, told, models }
}

const isInstalled = async (model: typeof PARAKEET) => (await modelStatus(join(dir, model.id), model)).installed

test("downloads wait for each other, and a canceled one leaves the next alone and goes on later", async () => {
  const { server, told, models } = await offered()
  const captions = models.install([PARAKEET])
  expect(models.installing).toMatchObject({ received: 0, total: totalBytes(PARAKEET.files), languages: false })
  // The very same promise, since a set is known by its ids joined in order.
  expect(models.install([PARAKEET])).toBe(captions)
  const languages = models.install([SILERO_VAD, CAMPPLUS])
  expect([models.isQueued([CAMPPLUS]), models.isQueued([PARAKEET])]).toEqual([true, false])
  // At once: small files are all there a moment later.
  await new Promise<void>((begun) => models.on("install", (progress) => progress && progress.received > 0 && begun()))
  // This order is the only one waiting for PARAKEET, so its leaving aborts the download itself
  // too.
  models.cancelInstall([PARAKEET])
  await expect(captions).rejects.toMatchObject({ code: "canceled" })
  await languages
  expect(told.at(-1)).toBeNull()
  expect(told.some((progress) => progress?.languages)).toBe(true)
  expect([await isInstalled(CAMPPLUS), await isInstalled(PARAKEET)]).toEqual([true, false])

  await models.install([PARAKEET])
  expect(await isInstalled(PARAKEET)).toBe(true)
  expect(models.installing).toBeNull()
  expect(server.asked.filter((file) => file.includes("encoder.int8.onnx")).length).toBeGreaterThan(0)
})

test("a download that fails says why, and the next one begins", async () => {
  const { server, models } = await offered()
  server.behaves = { status: 503 }
  await expect(models.install([WAV2VEC2])).rejects.toThrow("HTTP 503")
  expect(models.failure).toMatchObject({ message: expect.stringContaining("HTTP 503"), languages: false })
  server.behaves = {}
  // The failed preparation has been forgotten, so this starts a new download; `failure` is cleared
  // at the call.
  await models.install([WAV2VEC2])
  expect([models.failure, await isInstalled(WAV2VEC2)]).toEqual([null, true])
})

test("a model is downloaded for all who need it, until none of them does", async () => {
  const { server, models } = await offered()
  const [first, second] = [new AbortController(), new AbortController()]
  const gone = models.prepare(PARAKEET, first.signal)
  const stays = models.prepare(PARAKEET, second.signal)
  // Two callers wait, so this lowers the count to one and the download goes on.
  first.abort()
  await expect(gone).rejects.toMatchObject({ code: "canceled" })
  await stays
  expect(server.asked.filter((file) => file.includes("encoder.int8.onnx"))).toHaveLength(1)
  const none = new AbortController()
  const given = models.prepare(WAV2VEC2, none.signal)
  // `prepare` is already waiting when it returns, so this abort takes the count to zero and stops
  // the download.
  none.abort()
  await expect(given).rejects.toMatchObject({ code: "canceled" })
  // Who watches it may end it for all, and begin again at once.
  const again = new Promise<void>((resolve) => {
    const cancel = (download: NeededModel | null) => {
      if (!download) return
      // Without this, the listener would also cancel the download that `prepare` begins below.
      models.off("needed", cancel)
      // `cancel` drops the preparation before it aborts, so the `prepare` that follows gets a new
      // one instead of joining the ended one.
      models.cancel(download.id)
      resolve(models.prepare(WAV2VEC2))
    }
    models.on("needed", cancel)
  })
  await expect(models.prepare(WAV2VEC2)).rejects.toMatchObject({ code: "canceled" })
  await again
  expect(await isInstalled(WAV2VEC2)).toBe(true)
})

test("how fast a download is goes by its last seconds, without what was there before", () => {
  const rate = new DownloadRate()
  expect(rate.after(0, 0)).toBeUndefined()
  expect(rate.after(50e6, 100)).toBeUndefined()
  expect(rate.after(51e6, 600)).toBeUndefined()
  // From 100 ms to 1100 ms came 2 MB, thus 2e6 a second; at 600 ms there is no rate yet.
  expect(rate.after(52e6, 1100)).toBe(2e6)
})
