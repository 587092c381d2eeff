// The composition realm: the one place where project code runs. Its frame, its address and its policy together keep
// that code from the disk, from services of this machine and from the app's own pages.

export const SANDBOX_SCHEME = "pelmor-sandbox"
export const SANDBOX_HOST = "composition"
export const SANDBOX_URL = `${SANDBOX_SCHEME}://${SANDBOX_HOST}/`

/** There the realm's page tries to take the focus, which it must not get. */
export const TRY_FOCUS_URL = `${SANDBOX_URL}#focus`

/** The frame's `sandbox` attribute. */
export const SANDBOX_FLAGS = "allow-scripts"

/** The frame's `allow` attribute: whoever has the focus hears what the person types. */
export const SANDBOX_ALLOW = "focus-without-user-activation 'none'"

/** The realm evaluates the compiled project and reaches the web, but no local file and no `http:` address. */
export const SANDBOX_CSP = [
  "default-src 'none'",
  `script-src ${SANDBOX_SCHEME}: 'unsafe-eval'`,
  "connect-src https: data: blob:",
  "img-src https: data: blob:",
  "media-src https: data: blob:",
  `font-src ${SANDBOX_SCHEME}: https: data: blob:`,
  "style-src 'unsafe-inline'",
  "worker-src blob:",
  "frame-src 'none'",
  "form-action 'none'",
  "base-uri 'none'",
].join("; ")

export function isSandboxUrl(address: string): boolean {
  return address.startsWith(SANDBOX_URL)
}
