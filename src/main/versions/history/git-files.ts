import * as fs from "node:fs/promises"
import { promisify } from "node:util"
import { inflate } from "node:zlib"
import { Failure } from "../../../shared/failure"
import { makeFolder } from "../../files/paths"
import { writeFileAtomic } from "../../files/writing/write-file"

// The git library writes its files in place. A process that ends half way would leave an object that is never written
// again. It makes all folders on the way, also that of a project which was moved meanwhile. And it reads whatever is
// there: a received history can hold a few bytes that unpack to more than there is memory.

/** Versions hold texts, and all else that is no pack is smaller still. */
const FILE_MAX = 64 * 1024 * 1024

/** What is smaller can't unpack to more than that. */
const HARMLESS = FILE_MAX / 1032

const OBJECT = /[\\/]objects[\\/][0-9a-f]{2}[\\/]/

/** What was found to be too large, once it was unpacked up to there. */
const endless = new Set<string>()

const unpack = promisify<Buffer, { maxOutputLength: number }, Buffer>(inflate)

async function readFile(path: string, options?: Parameters<typeof fs.readFile>[1]): Promise<string | Buffer> {
  const { size } = await fs.stat(path)
  if ((size > FILE_MAX && !path.endsWith(".pack")) || endless.has(path)) throw tooLarge(path)
  const content = await fs.readFile(path, options)
  if (size > HARMLESS && OBJECT.test(path)) {
    await unpack(content as Buffer, { maxOutputLength: FILE_MAX }).catch((error) => {
      if (error.code !== "ERR_BUFFER_TOO_LARGE") return
      endless.add(path)
      throw tooLarge(path)
    })
  }
  return content
}

const tooLarge = (path: string) => new Failure("blocked", `${path} is far too large for a part of a version history.`)

export const gitFiles = { promises: { ...fs, readFile, writeFile: writeFileAtomic, mkdir: makeFolder } }
