import { createResource } from "solid-js"

/** What the main process answers. Until then, and where it fails, there is nothing to show. */
export const createAnswer = <Value>(ask: () => Promise<Value>) => createResource(() => ask().catch(() => undefined))
