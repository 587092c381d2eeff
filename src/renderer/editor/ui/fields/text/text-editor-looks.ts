import { EditorView } from "@codemirror/view"

/** Dresses the component as the rest of the window. */
export const LOOKS = EditorView.theme(
  {
    "&": { height: "100%", backgroundColor: "var(--well)", color: "var(--text)", fontSize: "13px" },
    "&.cm-focused": { outline: "none" },
    ".cm-scroller": { fontFamily: "var(--mono)", lineHeight: "20px" },
    ".cm-content": { padding: "8px 0", caretColor: "var(--accent)", cursor: "text" },
    ".cm-cursor": { borderLeftColor: "var(--accent)", borderLeftWidth: "2px" },
    "&.cm-focused > .cm-scroller > .cm-selectionLayer .cm-selectionBackground, .cm-selectionBackground": {
      background: "rgb(229 174 74 / 0.25)",
    },
    ".cm-gutters": { backgroundColor: "var(--well)", color: "var(--text-off)", border: "none", paddingLeft: "8px" },
    ".cm-activeLine": { backgroundColor: "rgb(255 255 255 / 0.035)" },
    ".cm-mistake": { backgroundColor: "rgb(179 56 47 / 0.35)", boxShadow: "inset 2px 0 var(--bad)" },
    ".cm-activeLineGutter": { backgroundColor: "transparent", color: "var(--text)" },
    ".cm-selectionMatch": { backgroundColor: "rgb(255 255 255 / 0.09)" },
    "&.cm-focused .cm-matchingBracket": { backgroundColor: "rgb(255 255 255 / 0.14)" },
    ".cm-foldPlaceholder": { border: "none", backgroundColor: "var(--raised)", color: "var(--text-quiet)" },
    ".cm-tooltip": {
      border: "none",
      borderRadius: "var(--radius)",
      backgroundColor: "var(--float)",
      boxShadow: "var(--shadow)",
      color: "var(--text)",
    },
    ".cm-tooltip-autocomplete > ul": { fontFamily: "var(--mono)" },
    ".cm-tooltip-autocomplete > ul > li[aria-selected]": { background: "var(--chosen)", color: "var(--text-strong)" },
    ".cm-panels": { backgroundColor: "var(--panel)", color: "var(--text)", border: "none" },
    ".cm-panel.cm-search": { padding: "6px 28px 6px 8px", font: "var(--type) / 16px Inter, system-ui, sans-serif" },
    ".cm-textfield": {
      height: "24px",
      padding: "0 8px",
      border: "1px solid var(--line-strong)",
      borderRadius: "var(--radius)",
      backgroundColor: "var(--well)",
      fontSize: "inherit",
    },
    ".cm-button": {
      height: "24px",
      padding: "0 10px",
      border: "none",
      borderRadius: "var(--radius)",
      background: "var(--raised)",
      "&:hover, &:active": { background: "var(--raised-hover)" },
    },
    ".cm-panel.cm-search label, .cm-button": { fontSize: "inherit", textTransform: "capitalize" },
    ".cm-panel.cm-search [name=close]": { top: "8px", right: "8px", color: "var(--text-quiet)" },
    ".cm-searchMatch": { backgroundColor: "rgb(229 174 74 / 0.25)" },
    ".cm-searchMatch-selected": { backgroundColor: "rgb(229 174 74 / 0.5)" },
  },
  { dark: true },
)
