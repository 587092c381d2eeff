/** The sources of all passes. */
export const PASSES: readonly string[]

/** The script that holds the pass of that source. */
export function moduleOf(source: string): string

/** What has to stand in it. */
export function assembled(source: string): Promise<string>
