// Passes over pixels, written for the processor's vector unit: `scripts/assemble.mjs` makes them.

export const PAGE_BYTES = 1 << 16

/** Room behind each part of the memory: the passes read and write a few pixels too many. */
export const MARGIN = 64

export type OpenPass<Operations> = Operations & { memory: WebAssembly.Memory }

/** A pass with a memory of at least so many bytes. */
export function openPass<Operations>(pass: string, bytes: number): OpenPass<Operations> {
  const memory = new WebAssembly.Memory({ initial: Math.ceil(bytes / PAGE_BYTES) })
  const module = new WebAssembly.Module(Uint8Array.from(atob(pass), (char) => char.charCodeAt(0)))
  const { exports } = new WebAssembly.Instance(module, { "": { memory } })
  return { ...(exports as Operations), memory }
}
