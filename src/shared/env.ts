/** An environment variable `PELMOR_<name>` of the app; an empty one counts as unset. */
export function appEnv(name: string, from: Record<string, string | undefined> = process.env): string | undefined {
  return from[`PELMOR_${name}`] || undefined
}
