// The composition realm: the one place where project code runs. Its frame, its address and its policy together keep
// that code from the disk, from services of this machine and from the app's own pages.

export const SANDBOX_SCHEME = "pelmor-sandbox"
export const SANDBOX_HOST = "composition"
export const SANDBOX_URL = `${SANDBOX_SCHEME}://${SANDBOX_HOST}/`

/** The frame's `sandbox` attribute. */
export const SANDBOX_FLAGS = "allow-scripts"

/** Whoever has the focus hears what the person types. */
export const TAKES_FOCUS = "focus-without-user-activation"

/** The frame's `allow` attribute. */
export const SANDBOX_ALLOW = `${TAKES_FOCUS} 'none'`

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
