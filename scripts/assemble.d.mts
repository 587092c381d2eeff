/** The script that holds the assembled pass. */
export function assembled(): Promise<string>
