/** Marks the place of the menus, whether they stand there in a row or fold into one button. */
export const MENU_BAR = "data-menu-bar"

export function focusMenuBar(): void {
  document.querySelector<HTMLElement>(`[${MENU_BAR}] > :not([hidden]) button`)?.focus()
}
