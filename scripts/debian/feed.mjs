// Writes the feed beside a package: what installed copies read to learn of it.
//   node feed.mjs VERSION FILE
import { createHash } from "node:crypto"
import { readFile, writeFile } from "node:fs/promises"
import { basename, dirname, join } from "node:path"
import { dump } from "js-yaml"

const [version, file] = process.argv.slice(2)
const bytes = await readFile(file)
const url = basename(file)
const sha512 = createHash("sha512").update(bytes).digest("base64")
const feed = {
  version,
  files: [{ url, sha512, size: bytes.length }],
  path: url,
  sha512,
  releaseDate: new Date().toISOString(),
}
const suffix = process.arch === "x64" ? "" : `-${process.arch}`
await writeFile(join(dirname(file), `latest-linux${suffix}.yml`), dump(feed))
