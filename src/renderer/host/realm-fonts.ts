import type { RealmFont } from "../../runtime/patch/messages"
import { SANDBOX_URL } from "../../shared/sandbox"
import { BUNDLED_FONTS } from "../fonts/bundled"
import { productAddress } from "./bridge"

/** The app's font faces for a realm, which can't load the page's own files: they lie beside its page too. */
export function realmFonts(): RealmFont[] {
  return BUNDLED_FONTS.flatMap(({ family, faces }) =>
    faces.map(({ src, weight, style }) => ({ family, source: besideRealm(src), weight, style })),
  )
}

function besideRealm(source: string): string {
  return source.replace(/url\(\s*["']?([^"')]*)["']?\s*\)/g, (written, address: string) => {
    const [, file] = /([^/]+\.woff2)(?:[?#].*)?$/.exec(address) ?? []
    return file ? `url("${productAddress(`${SANDBOX_URL}assets/${file}`)}")` : written
  })
}
