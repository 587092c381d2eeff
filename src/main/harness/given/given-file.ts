import { fileURLToPath } from "node:url"

/** Where a file of this folder is, which an agent program loads as it is. A build keeps them beside its scripts. */
export const givenFile = (name: string) => fileURLToPath(new URL(name, import.meta.url))
