/*
 * Shows and changes the font of one or several elements as if they were one. Hovering families
 * runs through a single trial gesture that is cancelled, while a choice is written to all the
 * nodes at once. What the nodes write is compared for the fields, and usualFont fills in where
 * nothing is written.
 */
import { createMemo, onCleanup } from "solid-js"
import { CAPTION_PRESETS, presetName } from "../../../../../runtime/captions/presets"
import type { Props, SceneNode } from "../../../../../runtime/scene/node"
import { counted } from "../../../../../shared/numbers"
import type { Gesture } from "../../../project/edits/gesture"
import { FontField } from "../../fonts/font-field"
import { FontStyleField } from "../../fonts/font-style-field"
import { styleProps } from "../../fonts/font-styles"
import { useProperties } from "../../properties"
import { Wide } from "../../section"

/** The font of one or several texts. A family that the menu passes shows on the picture and is not written. */
export function TextFonts(props: { nodes: readonly SceneNode[] }) {
  const { own, project } = useProperties()
  // Open from the first family tried until preview gets null, and undefined in between.
  let trial: Gesture | undefined

  const all = createMemo(() => props.nodes.map((node) => own(node)))
  const written = (name: string) => {
    // The comparison is strict, so a weight of 400 beside one of "400" counts as mixed.
    const values = all().map((own) => own[name])
    return { value: values[0], isMixed: values.some((value) => value !== values[0]) }
  }
  const family = () => written("fontFamily")
  // The first node speaks for all of them, so the list must not be empty.
  const usual = () => usualFont(props.nodes[0]!)
  const editsOf = (font: Props) => props.nodes.flatMap((node) => project.edits.propEdits(node, font))

  function preview(family: string | null): void {
    if (family === null) {
      trial?.cancel()
      trial = undefined
      return
    }
    // The same gesture takes each further family, so one cancel undoes the whole pass through the
    // menu.
    trial ??= project.edits.begin()
    trial.change(editsOf({ fontFamily: family }))
  }
  // A trial that is still open when the fields go away would otherwise stay on the picture.
  onCleanup(() => preview(null))

  function write(font: Props, label: string): void {
    // The trial ends before the edits are planned, so that they start from what is written and not
    // from the previewed family.
    preview(null)
    const { length } = props.nodes
    void project.edits.write(editsOf(font), undefined, length > 1 ? `${label} on ${counted(length, "element")}` : label)
  }

  return (
    <>
      <Wide>
        <FontField
          label="Font"
          family={family().value as string | undefined}
          defaultFamily={usual().family}
          mixed={family().isMixed}
          onPreview={preview}
          onCommit={(fontFamily) => write({ fontFamily }, "Change font")}
        />
      </Wide>
      <Wide>
        <FontStyleField
          family={family().isMixed ? undefined : ((family().value as string) ?? usual().family)}
          weight={written("fontWeight").value}
          style={written("fontStyle").value}
          defaultWeight={usual().weight}
          mixed={written("fontWeight").isMixed || written("fontStyle").isMixed}
          onChange={(face) => write(styleProps(face, usual().weight), "Change font style")}
        />
      </Wide>
    </>
  )
}

/** What an element's words are drawn with when it writes no font. */
function usualFont({ tag, props }: SceneNode): { family: string; weight: number } {
  if (tag !== "captions") return { family: "Inter", weight: 400 }
  const { fontFamily, fontWeight } = CAPTION_PRESETS[presetName(props)].font
  return { family: fontFamily, weight: Number(fontWeight) }
}
