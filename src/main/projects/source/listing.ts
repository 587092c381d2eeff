import type { Dirent } from "node:fs"
import { open, readdir, stat } from "node:fs/promises"
import { extname, join } from "node:path"
import { ifUnreadable } from "../../files/if-missing"
import { TEMP_PREFIX } from "../../files/writing/write-file"
import { isDownload } from "./file-kinds"

// The files that the Code panel shows: what a person wrote into the project folder, and no link to media elsewhere.

const MAX_FILES = 5000
const MAX_DEPTH = 16
const MAX_FOLDERS = 10_000

const SKIPPED_DIRS = new Set(".git .svn .hg node_modules .pelmor .opencode .claude cache exports dist .next".split(" "))

const NEVER_TEXT = new Set(
  (
    "png jpg jpeg gif webp bmp ico tif tiff heic avif psd mp4 mov m4v webm mkv avi wav mp3 m4a aac flac ogg opus " +
    "ttf otf woff woff2 zip gz tgz bz2 xz 7z rar tar pdf exe dll so dylib bin wasm onnx sqlite db"
  ).split(" "),
)

/** Version control looks this far for a NUL byte, too. */
const SNIFFED_BYTES = 8192

interface ProjectFiles {
  /** Relative to the project, with forward slashes. */
  files: string[]
  /** More files are there than are listed. */
  truncated: boolean
}

interface FileInfo {
  path: string
  size: number
  /** In milliseconds. */
  mtime: number
  binary: boolean
}

export async function listProjectFiles(
  folder: string,
  { maxFiles = MAX_FILES, maxDepth = MAX_DEPTH } = {},
): Promise<ProjectFiles> {
  const files: string[] = []
  let truncated = false
  let folders = 0

  /** Answers false once the list is full. */
  async function walk(path: string, depth: number): Promise<boolean> {
    const entries = await readdir(join(folder, path), { withFileTypes: true }).catch(ifUnreadable<Dirent[]>([]))
    for (const entry of entries.sort((a, b) => (a.name < b.name ? -1 : 1))) {
      const inside = path ? `${path}/${entry.name}` : entry.name
      if (files.length >= maxFiles || folders > MAX_FOLDERS) {
        truncated = true
        return false
      }
      if (entry.isFile() && !isSkippedFile(entry.name)) files.push(inside)
      if (!entry.isDirectory() || isSkippedFolder(entry.name)) continue
      folders++
      if (depth >= maxDepth) truncated = true
      else if (!(await walk(inside, depth + 1))) return false
    }
    return true
  }

  await walk("", 0)
  return { files, truncated }
}

/** Whether the listing leaves out this path of the project. */
export function skippedPath(path: string): boolean {
  const folders = path.split(/[\\/]/)
  return isSkippedFile(folders.pop()!) || folders.some(isSkippedFolder)
}

export async function fileInfo(path: string): Promise<FileInfo> {
  const entry = await stat(path)
  if (!entry.isFile()) throw new Error("That is not a file.")
  const binary = NEVER_TEXT.has(extname(path).slice(1).toLowerCase()) || (await holdsNul(path, entry.size))
  return { path, size: entry.size, mtime: entry.mtimeMs, binary }
}

function isSkippedFolder(name: string): boolean {
  return SKIPPED_DIRS.has(name) || name.startsWith(TEMP_PREFIX)
}

function isSkippedFile(name: string): boolean {
  return name === ".DS_Store" || name === "Thumbs.db" || isDownload(name)
}

async function holdsNul(path: string, size: number): Promise<boolean> {
  const file = await open(path)
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(Math.min(size, SNIFFED_BYTES)))
    return buffer.subarray(0, bytesRead).includes(0)
  } finally {
    await file.close()
  }
}
