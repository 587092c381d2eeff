/*
 * Computes SHA digests in hexadecimal, at once for data in memory and piece by piece for files.
 */
import { createHash } from "node:crypto"
import { createReadStream } from "node:fs"

export function sha1(data: string | Uint8Array): string {
  return createHash("sha1").update(data).digest("hex")
}

export function sha256(data: string | Uint8Array): string {
  return createHash("sha256").update(data).digest("hex")
}

/** The sum of a whole file, in hexadecimal digits. */
export async function sumOf(
  path: string,
  { algorithm = "sha256", signal }: { algorithm?: "sha256" | "sha512"; signal?: AbortSignal } = {},
): Promise<string> {
  const hash = createHash(algorithm)
  // Pieces of at most 1 MiB keep memory small; a failed read or an abort rejects without a digest.
  for await (const piece of createReadStream(path, { signal, highWaterMark: 1 << 20 })) hash.update(piece)
  return hash.digest("hex")
}
