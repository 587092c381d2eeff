import { isWebAddress } from "../../shared/media/src-name"
import { productAddress } from "./bridge"

/**
 * Where an element or a request finds a file of a project. A file that was replaced has another stamp and so another
 * address: whatever is kept by address is read anew.
 */
export function mediaUrl(path: string, stamp?: string): string {
  if (isWebAddress(path)) return path
  const version = stamp ? `?v=${encodeURIComponent(stamp)}` : ""
  return productAddress(`pelmor-media://file/${encodeURIComponent(path)}${version}`)
}
