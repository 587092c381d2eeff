import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises"
import { createServer } from "node:http"
import type { AddressInfo } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { setFlagsFromString } from "node:v8"
import { runInNewContext } from "node:vm"
import { beforeEach, expect, test } from "vitest"
import { receive } from "./receive"

const CONTENT = Buffer.from("All of it. ".repeat(50_000))
const HALF = CONTENT.length / 2

let path: string
beforeEach(async () => {
  const dir = await mkdtemp(join(tmpdir(), "pelmor-receive-"))
  path = join(dir, "file")
  return () => rm(dir, { recursive: true, force: true })
})

test("an answer waits while the file is read that it goes on with", async () => {
  setFlagsFromString("--expose-gc")
  const collectGarbage = runInNewContext("gc")
  const server = createServer((_, response) => response.end(CONTENT.subarray(HALF)))
  await new Promise<void>((listening) => server.listen(0, "127.0.0.1", listening))
  const { port } = server.address() as AddressInfo
  const ask = async () => (await fetch(`http://127.0.0.1:${port}`)).body!
  await writeFile(path, CONTENT.subarray(0, HALF))
  await receive(await ask(), path, { goesOn: true, onBytes: (bytes) => bytes === HALF && collectGarbage() })
  server.close()
  expect(CONTENT.equals(await readFile(path))).toBe(true)
})

test("who gives up is free at once, even where the answer doesn't end", async () => {
  const giveUp = new AbortController()
  const endless = new ReadableStream<Uint8Array>({ start: (answer) => answer.enqueue(CONTENT) })
  const receiving = receive(endless, path, { signal: giveUp.signal, onBytes: () => giveUp.abort(new Error("Enough")) })
  await expect(receiving).rejects.toThrow("Enough")
  expect(await readFile(path)).toHaveLength(CONTENT.length)
})
