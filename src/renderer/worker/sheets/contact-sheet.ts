// Contact sheets: many small pictures on few large ones, for agents to look over.

import type { Size } from "../../../runtime/draw/box"
import { clamp } from "../../../shared/numbers"
import { GUTTER, MARGIN, sheetPlan, splitSheets } from "../../../shared/sheet"
import type { Sheet, SheetOrder } from "../../../shared/worker/pictures"
import { decodePng, newPicture, toPng } from "../picture"

/** Behind all cells: what is see-through shows on it, be it light or dark. */
export const GREY = "#444"

export interface Cell {
  label?: string
  image: CanvasImageSource
}

/** Lays the cells out in order, on as many sheets as they need. `frame` is the size that no cell is enlarged past. */
export async function composeSheets(cells: readonly Cell[], frame: Size, perSheet?: number): Promise<Sheet[]> {
  const sheets: Sheet[] = []
  let from = 0
  for (const count of splitSheets(cells.length, perSheet)) {
    const png = await composeSheet(cells.slice(from, from + count), frame)
    sheets.push({ png, from, to: from + count - 1 })
    from += count
  }
  return sheets
}

function composeSheet(cells: readonly Cell[], frame: Size): Promise<Uint8Array> {
  const { columns, cellWidth, cellHeight, width, height } = sheetPlan(cells.length, frame)
  const sheet = newPicture(width, height)
  sheet.fillStyle = GREY
  sheet.fillRect(0, 0, width, height)
  sheet.imageSmoothingQuality = "high"
  for (const [i, { label, image }] of cells.entries()) {
    const x = MARGIN + (i % columns) * (cellWidth + GUTTER)
    const y = MARGIN + Math.floor(i / columns) * (cellHeight + GUTTER)
    sheet.drawImage(image, x, y, cellWidth, cellHeight)
    if (label) drawLabel(sheet, label, x, y, cellHeight)
  }
  return toPng(sheet)
}

/** White on black in the top left corner, which reads on any picture. */
function drawLabel(sheet: CanvasRenderingContext2D, label: string, x: number, y: number, cellHeight: number): void {
  const size = clamp(Math.round(cellHeight / 14), 12, 28)
  const inset = Math.round(size / 3)
  sheet.font = `600 ${size}px Inter, sans-serif`
  sheet.textBaseline = "middle"
  sheet.fillStyle = "rgba(0, 0, 0, 0.75)"
  sheet.fillRect(x, y, sheet.measureText(label).width + 2 * inset, size + 2 * inset)
  sheet.fillStyle = "#fff"
  sheet.fillText(label, x + inset, y + size / 2 + inset)
}

/** Lays finished pictures out on sheets. */
export async function sheetsFromImages({ images, frame, perSheet }: SheetOrder): Promise<Sheet[]> {
  const pictures = await Promise.all(images.map(({ png }) => decodePng(png)))
  const cells = pictures.map((image, i) => ({ label: images[i]!.label, image }))
  try {
    return await composeSheets(cells, frame ?? pictures[0] ?? { width: 1, height: 1 }, perSheet)
  } finally {
    for (const picture of pictures) picture.close()
  }
}
