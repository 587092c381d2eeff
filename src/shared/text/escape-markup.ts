/** XML can't hold these, not even escaped: most control characters, and halves of surrogate pairs. */
const UNWRITABLE = /[^\t\n\r\x20-\uD7FF\uE000-\uFFFD\u{10000}-\u{10FFFF}]/gu

export const writableInXml = (text: string) => text.replace(UNWRITABLE, "\uFFFD")

/** Text as it stands in HTML, XML and WebVTT. Inside an attribute its quotes need an escape as well. */
export function escapeMarkup(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;")
}
