import { mkdir, rename, rm, rmdir, writeFile } from "node:fs/promises"
import { dirname, join } from "node:path"
import { Failure } from "../../shared/failure"
import { eachEntry } from "../archives/each-entry"
import { sumOf } from "../files/content/sums"
import { ifUnreadable } from "../files/if-missing"
import { isTaken, makeFolder } from "../files/paths"
import { setAside } from "../files/project/made-files"
import { serial } from "../files/serial"
import { log } from "../log/log"
import { downloadFile } from "./download"
import { type ModelFile, type ModelManifest, PERMITTED_LICENSES } from "./manifests"
import { fileSize, type ModelStatus, modelStatus, totalBytes, verifyInstalled } from "./status"

export type OnProgress = (received: number, total: number) => void

/**
 * Downloads what is missing of a model. What has arrived when it breaks off waits in the model's folder, and the next
 * install goes on from there.
 */
export function installModel(
  dir: string,
  manifest: ModelManifest,
  onProgress: OnProgress,
  signal?: AbortSignal,
): Promise<ModelStatus> {
  // Two at once in one folder would write over each other.
  return serial(dir, () => install(dir, manifest, onProgress, signal))
}

async function install(
  dir: string,
  manifest: ModelManifest,
  onProgress: OnProgress,
  signal?: AbortSignal,
): Promise<ModelStatus> {
  signal?.throwIfAborted()
  const { id, license } = manifest
  if (!PERMITTED_LICENSES.includes(license)) {
    throw new Error(`Model ${id} comes under ${license}, which is not a licence Pelmor may download.`)
  }
  if (manifest.files.some(({ url }) => !url)) {
    throw new Failure("unavailable", `${manifest.label} is not published yet, so it can't be downloaded.`)
  }
  const partial = join(dir, ".partial")
  await mkdir(partial, { recursive: true })
  await (manifest.archive ? installArchive : installFiles)(dir, partial, manifest, onProgress, signal)
  const status = await modelStatus(dir, manifest)
  if (!status.installed) throw new Error(`Model ${id} did not verify after install.`)
  await verifyInstalled(dir, manifest)
  return status
}

async function installFiles(
  dir: string,
  partial: string,
  { files, label }: ModelManifest,
  onProgress: OnProgress,
  signal?: AbortSignal,
): Promise<void> {
  const total = totalBytes(files)
  let received = 0
  onProgress(received, total)
  for (const file of files) {
    signal?.throwIfAborted()
    const path = join(dir, file.name)
    if ((await fileSize(path)) !== file.bytes) {
      const part = join(partial, file.name.replace(/[/\\]/g, "_"))
      const before = received
      const count = (bytes: number) => onProgress(before + bytes, total)
      // People know the model, and none of its files.
      await downloadFile({ ...file, name: label }, part, count, signal)
      await land(part, path, file)
    }
    received += file.bytes
    onProgress(received, total)
  }
  // Parts of another file may wait in there.
  await rmdir(partial).catch(() => {})
}

async function installArchive(
  dir: string,
  partial: string,
  manifest: ModelManifest,
  onProgress: OnProgress,
  signal?: AbortSignal,
): Promise<void> {
  const archive = { ...manifest.archive!, name: manifest.label }
  const path = join(partial, "model.tar.bz2")
  onProgress(0, archive.bytes)
  const count = (bytes: number) => onProgress(bytes, archive.bytes)
  await downloadFile(archive, path, count, signal)
  await extractModelArchive(path, partial, manifest, signal)
  for (const file of manifest.files) {
    const part = join(partial, file.name)
    if (await isTaken(part)) await land(part, join(dir, file.name), file)
  }
  await rm(path)
  await rmdir(partial).catch(() => {})
}

/** Gives a whole file its name. Several programs may share the folder: what has the name already is set aside. */
async function land(part: string, path: string, { sha256 }: ModelFile): Promise<void> {
  await makeFolder(dirname(path))
  const isThere = await isTaken(path)
  if (isThere && sha256 && (await sumOf(path).catch(ifUnreadable(""))) === sha256) return rm(part)
  if (isThere) log("warn", `[models] ${path} was another file, which is ${setAside(path)} now`)
  await rename(part, path)
}

/** Takes the model's files out of an archive that has them all in one folder. */
function extractModelArchive(
  archive: string,
  dir: string,
  { files }: ModelManifest,
  signal?: AbortSignal,
): Promise<void> {
  const names = new Set(files.map(({ name }) => name))
  return eachEntry(
    archive,
    async ({ path, type, content }) => {
      const name = path.slice(path.indexOf("/") + 1)
      if (type !== "file" || !path.includes("/") || !names.has(name)) return
      await writeFile(join(dir, name), content, { flush: true })
    },
    signal,
  )
}
