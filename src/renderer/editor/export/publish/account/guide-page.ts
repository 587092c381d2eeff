/** The publishing guide on the makers' site. Whatever doesn't name a section opens it at its top. */
export function guidePage(site: string, section = ""): string {
  return `${site}/docs/publishing${/^[a-z-]+$/.test(section) ? `#${section}` : ""}`
}
