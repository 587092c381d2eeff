/** A drawn picture as a file's bytes. The browser makes blobs when it has nothing else to do, which can take seconds. */
export function encoded(canvas: HTMLCanvasElement, type: "image/png" | "image/jpeg", quality?: number): Uint8Array {
  const [, letters] = canvas.toDataURL(type, quality).split(",")
  if (!letters) throw new Error("The picture could not be encoded.")
  return Uint8Array.from(atob(letters), (letter) => letter.charCodeAt(0))
}
