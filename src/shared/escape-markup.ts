/** Text as it stands in HTML, XML and WebVTT. Inside an attribute its quotes need an escape as well. */
export function escapeMarkup(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll("<", "&lt;").replaceAll(">", "&gt;")
}
