import type {} from "../../preload/bridge"

/** The page's single handle on the main process. */
export const bridge = globalThis.pelmor

/**
 * What an element or a request needs in place of `pelmor-media://…` or `pelmor-sandbox://…`; other addresses stay as
 * they are. Keep the product's address for everything else: this one changes with each start.
 */
export const productAddress = globalThis.pelmorAddress
