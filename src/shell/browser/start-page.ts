// Desktops list the window under what stands before the question mark.
const BEGINNING = "data:text/html,Pelmor?"

/** What a window shows until its page has drawn. The mark tells the window from others that open at the same time. */
export function startPage(title: string, background: string, mark: string): string {
  const text = title.replace(/[&<]/g, (sign) => `&#${sign.charCodeAt(0)};`)
  const html = `<meta charset=utf-8><title>${text}</title><style>html{background:${background};color:transparent}</style>`
  return `${BEGINNING}${encodeURIComponent(html)}#${mark}`
}

export function isStartPage(address: string): boolean {
  return address.startsWith(BEGINNING)
}
