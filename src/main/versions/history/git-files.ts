import * as fs from "node:fs/promises"
import { dirname } from "node:path"
import { about } from "../../files/disk-errors"
import { makeFolder } from "../../files/paths"
import { moveOver, tempPath } from "../../files/write-file"

// The git library writes its files in place. A process that ends half way would leave an object that is never written
// again, so each file is whole, and on the disk, before it has its name.

export const gitFiles = {
  promises: {
    ...fs,
    async writeFile(path: string, data: string | Uint8Array): Promise<void> {
      const temp = tempPath(path)
      await makeFolder(dirname(path))
      try {
        await fs.writeFile(temp, data, { flush: true })
        await moveOver(temp, path)
      } catch (error) {
        await fs.rm(temp, { force: true })
        throw about(path, error)
      }
    },
  },
}
