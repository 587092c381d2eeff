// The files that markup shows, held in memory. The markup never learns where the app serves them from: its styles can
// read every attribute, and could send what they read to a server.

interface MediaFile {
  bytes: Promise<Blob | undefined>
  /** Under which the page finds the bytes. */
  address?: string
}

const files = new Map<string, MediaFile>()

/** An address of this page's own for the file, or nothing when it can't be read. */
export async function blobUrl(url: string): Promise<string | undefined> {
  const file = fetched(url)
  const bytes = await file.bytes
  if (bytes) file.address ??= URL.createObjectURL(bytes)
  return file.address
}

/** The file written out as an address, for where nothing can be loaded. */
export async function dataUrl(url: string): Promise<string | undefined> {
  const bytes = await fetched(url).bytes
  if (!bytes) return undefined
  const reader = new FileReader()
  reader.readAsDataURL(bytes)
  await new Promise((read) => reader.addEventListener("loadend", read))
  return (reader.result as string | null) ?? undefined
}

export function forgetMediaFiles(): void {
  for (const url of [...files.keys()]) forget(url)
}

function fetched(url: string): MediaFile {
  const known = files.get(url)
  if (known) return known
  // A file that was replaced is served under a new stamp, and nothing asks for the old one again.
  for (const other of [...files.keys()]) if (fileOf(other) === fileOf(url)) forget(other)
  const file: MediaFile = { bytes: read(url) }
  files.set(url, file)
  void file.bytes.then((bytes) => bytes || forget(url))
  return file
}

function forget(url: string): void {
  const address = files.get(url)?.address
  if (address) URL.revokeObjectURL(address)
  files.delete(url)
}

async function read(url: string): Promise<Blob | undefined> {
  try {
    const answer = await fetch(url)
    return answer.ok ? await answer.blob() : undefined
  } catch {
    return undefined
  }
}

/** What stays the same of a project's file when its stamp changes. */
const fileOf = (url: string) => (url.startsWith("https:") ? url : new URL(url).pathname)
