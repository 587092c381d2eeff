import * as fs from "node:fs/promises"
import { writeFileAtomic } from "../../files/write-file"

// The git library writes its files in place. A process that ends half way would leave an object that is never written
// again.

export const gitFiles = { promises: { ...fs, writeFile: writeFileAtomic } }
