/*
 * Drives the font and style fields from local signals, without a project. A preview sets seen and
 * a commit sets family; the output prints both in that order, with "-" for none. It draws with the
 * previewed family first, then the written one, then Inter.
 */
import { createSignal } from "solid-js"
import { FontField } from "./font-field"
import { FontStyleField } from "./font-style-field"
import { styleProps } from "./font-styles"

/** Both fields over a line of text that shows what is written and previewed. */
export function fonts() {
  const [family, setFamily] = createSignal<string | undefined>()
  const [seen, setSeen] = createSignal<string | null>(null)
  // 650 lies between the named weights: 6.5 rounds up, so the style field calls it Bold.
  const [face, setFace] = createSignal<ReturnType<typeof styleProps>>({ fontWeight: 650, fontStyle: undefined })
  return (
    <main style={{ padding: "16px", width: "280px", display: "grid", gap: "6px", "align-content": "start" }}>
      <FontField label="Font" family={family()} defaultFamily="Inter" onPreview={setSeen} onCommit={setFamily} />
      <FontStyleField
        family={family() ?? "Inter"}
        weight={face().fontWeight}
        style={face().fontStyle}
        onChange={(next) => setFace(styleProps(next))}
      />
      <output
        style={{
          "font-family": seen() ?? family() ?? "Inter",
          "font-weight": face().fontWeight,
          "font-style": face().fontStyle,
          "font-size": "28px",
          "line-height": "40px",
        }}
      >
        {`${seen() ?? "-"} ${family() ?? "-"}`}
      </output>
    </main>
  )
}
