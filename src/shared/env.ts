/** What a release was built with, as `build.mjs` puts it here. */
declare const MAKERS: Record<string, string | undefined> | undefined
const makers = typeof MAKERS === "undefined" ? {} : MAKERS

/** An environment variable `PELMOR_<name>` of the app, or what its makers set; an empty one counts as unset. */
export function appEnv(name: string, from: Record<string, string | undefined> = process.env): string | undefined {
  return from[`PELMOR_${name}`] || makers[name] || undefined
}
