const CHARACTERS: Record<string, string> = { "&amp;": "&", "&lt;": "<", "&gt;": ">", "&quot;": '"', "&#39;": "'" }

/** Undoes what the element transform escapes in texts that don't change, and no more than that. */
export function unescapeText(text: string): string {
  return text.includes("&") ? text.replace(/&(?:amp|lt|gt|quot|#39);/g, (sequence) => CHARACTERS[sequence]!) : text
}
