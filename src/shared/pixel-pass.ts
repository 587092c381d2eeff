// Passes over pixels, written for the processor's vector unit: `scripts/assemble.mjs` makes them.

export const PAGE_BYTES = 1 << 16

/** Room behind each part of the memory: the passes read and write a few pixels too many. */
export const MARGIN = 64

export type OpenPass<Operations> = Operations & { memory: WebAssembly.Memory }

/** A pass with a memory of at least so many bytes, or with that of another one, whose pixels it goes on with. */
export function openPass<Operations>(pass: string, of: number | WebAssembly.Memory): OpenPass<Operations> {
  const memory = typeof of === "number" ? new WebAssembly.Memory({ initial: Math.ceil(of / PAGE_BYTES) }) : of
  const module = new WebAssembly.Module(Uint8Array.from(atob(pass), (char) => char.charCodeAt(0)))
  const { exports } = new WebAssembly.Instance(module, { "": { memory } })
  return { ...(exports as Operations), memory }
}
