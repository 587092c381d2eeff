import { type FileHandle, open, readFile } from "node:fs/promises"
import { extname } from "node:path"
import { utf8 } from "../files/content/read-saved"

// What a model's file says of itself, where nobody has published its sum: enough to tell one that was cut off, filled
// with zeros or taken from a page of the web.

/** Whether the file is whole as far as its own structure tells. */
export async function isWellFormed(path: string): Promise<boolean> {
  const extension = extname(path)
  if (extension !== ".onnx" && extension !== ".fst") {
    const text = utf8(await readFile(path))
    return text !== null && text !== "" && !text.includes("\0")
  }
  const file = await open(path)
  try {
    return extension === ".fst" ? await isTransducer(file) : await isNetwork(file)
  } finally {
    await file.close()
  }
}

/** The number that every such file begins with. */
const TRANSDUCER = 0x7eb2fdd6

async function isTransducer(file: FileHandle): Promise<boolean> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(4), 0, 4, 0)
  return bytesRead === 4 && buffer.readInt32LE() === TRANSDUCER
}

/** The part of a network that is none without it. */
const GRAPH = 7

/** A message of protobuf: fields with their lengths, which fill the file to its last byte. */
async function isNetwork(file: FileHandle): Promise<boolean> {
  const { size } = await file.stat()
  const head = Buffer.alloc(20)
  let at = 0
  let hasGraph = false
  while (at < size) {
    const { bytesRead } = await file.read(head, 0, head.length, at)
    const tag = varint(head.subarray(0, bytesRead))
    const value = tag && varint(head.subarray(tag.length, bytesRead))
    if (!tag || !value) return false
    const kind = tag.value % 8
    const length = [value.length, 8, value.length + value.value, undefined, undefined, 4][kind]
    if (length === undefined || tag.value < 8) return false
    hasGraph ||= Math.floor(tag.value / 8) === GRAPH
    at += tag.length + length
  }
  return hasGraph && at === size
}

/** A number in as many bytes as it needs: seven bits in each, the lowest first. */
function varint(bytes: Uint8Array): { value: number; length: number } | undefined {
  const length = bytes.findIndex((byte) => byte < 128) + 1
  if (length === 0) return undefined
  const value = bytes.subarray(0, length).reduceRight((sum, byte) => sum * 128 + (byte % 128), 0)
  return { value, length }
}
