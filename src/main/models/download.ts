import { rm } from "node:fs/promises"
import { brokenOff, receive } from "../files/writing/receive"
import type { ModelFile } from "./manifests"
import { fileSize } from "./status"

/**
 * Downloads a file, and goes on with what `dest` already holds of it. `onBytes` hears of each piece how much there is by
 * now. What doesn't match goes; what broke off stays for the next try.
 */
export async function downloadFile(
  wanted: ModelFile,
  dest: string,
  onBytes: (received: number) => void,
  signal?: AbortSignal,
): Promise<void> {
  const { name, bytes, sha256 } = wanted
  const have = await fileSize(dest)
  const rest = have > 0 && have < bytes ? await restOf(wanted, have, signal) : undefined
  const body = rest ?? (await wholeOf(wanted, signal))
  const receiving = { most: bytes, goesOn: rest !== undefined, onBytes, signal }
  const received = await receive(body, dest, receiving).catch((error) => {
    throw brokenOff(name, error)
  })
  if (received.bytes !== bytes) {
    if (received.bytes > bytes) await rm(dest)
    throw new Error(`Download of ${name} has ${received.bytes} bytes; expected ${bytes}.`)
  }
  if (sha256 && received.sum !== sha256) {
    await rm(dest)
    throw new Error(`Download of ${name} failed its checksum.`)
  }
}

/** What a server sends of a file from a byte on; nothing from one that can't, or that has another part to give. */
async function restOf(file: ModelFile, from: number, signal?: AbortSignal) {
  const reply = await ask(file, { range: `bytes=${from}-` }, signal)
  const range = reply.headers.get("content-range")
  const isRest = reply.status === 206 && (!range || range.startsWith(`bytes ${from}-`))
  if (isRest && reply.body && isAsLongAs(reply, file.bytes - from)) return reply.body
  await reply.body?.cancel()
  return undefined
}

async function wholeOf(file: ModelFile, signal?: AbortSignal) {
  const { name } = file
  const reply = await ask(file, {}, signal)
  if (reply.ok && reply.body && isAsLongAs(reply, file.bytes)) return reply.body
  await reply.body?.cancel()
  if (!reply.ok) throw new Error(`Download of ${name} failed: HTTP ${reply.status}.`)
  throw new Error(`Something else came in place of ${name}, as from a network that wants you to sign in first.`)
}

/** Compressed, a file would have another length on its way. */
const ask = ({ name, url }: ModelFile, headers: Record<string, string>, signal?: AbortSignal) =>
  fetch(url, { headers: { "accept-encoding": "identity", ...headers }, signal }).catch((error) => {
    throw brokenOff(name, error)
  })

/** A network's sign-in page answers in place of any server, and must not take the place of what has arrived. */
function isAsLongAs({ headers }: Response, bytes: number): boolean {
  const length = headers.get("content-length")
  if (length && !headers.get("content-encoding")) return Number(length) === bytes
  return !headers.get("content-type")?.startsWith("text/html")
}
