// The models that the app itself has a picture of, and how they are recognised in the names that people type.
import { normalizedModelName } from "../../../lib/domain/model-names";

/** Models of one shape share a drawing of `assets/model-drawings/`. */
export type Shape = "slr" | "mirrorless" | "compact" | "prime" | "zoom" | "tele" | "powerbank";

/**
 * `src` is only the last part of the address: a file name for cameras and power banks, a bare stem
 * for lenses. `catalogue` adds the rest. One fitting key is enough for the row.
 */
interface Row {
  shape: Shape;
  src: string;
  /** What the picture is called. */
  label: string;
  /**
   * Each holds for whole words of the normalised name. A space may be there or not, "_" is one that must be; `[a|b]`
   * may be missing, "^" and "$" are the name's ends, and what follows " !" must not come next.
   */
  keys: readonly string[];
}

/**
 * The first fitting row wins, so order matters for a name that holds two models: «sony a7 sony
 * a6000» gives the A6000, which stands higher. In `(a|а)` the letters are a Latin and a Cyrillic
 * one that look alike; a key with just one of them does not take the other. Where the maker is in
 * round brackets it is required, so a bare number does not pass for a model.
 */
const CAMERAS: readonly Row[] = [
  {
    shape: "compact",
    src: "sony-zv-e10-matte.png?v=1206",
    label: "Sony ZV-E10",
    keys: ["[sony|сони] zv e 10 [l|k] !([lk] )?(ii|2|m2)", "ilc zv e 10 [l|k]"],
  },
  {
    shape: "mirrorless",
    src: "sony-a7-ii-matte.png",
    label: "Sony A7 II",
    keys: ["[sony|сони] ([alpha] a 7|alpha 7) [mark|mk] (ii|2|m2)", "ilce 7m2"],
  },
  {
    shape: "slr",
    src: "sony-a3000-matte.png?v=1209",
    label: "Sony A3000",
    keys: ["[sony|сони] [alpha|альфа|slt] (a|а) 3000", "(sony|сони)_[alpha|альфа|slt] 3000", "ilce 3000"],
  },
  {
    shape: "slr",
    src: "sony-a3500-matte.png",
    label: "Sony A3500",
    keys: ["[sony|сони] [alpha|альфа|slt] (a|а) 3500", "(sony|сони)_[alpha|альфа|slt] 3500", "ilce 3500"],
  },
  {
    shape: "compact",
    src: "sony-a6000-matte.png",
    label: "Sony A6000",
    keys: ["[sony|сони] [alpha] a 6000", "[sony|сони] alpha 6000", "ilce 6000"],
  },
  { shape: "slr", src: "sony-a77-matte.png", label: "Sony A77", keys: ["[sony|сони] [alpha|slt] a 77"] },
  {
    shape: "slr",
    src: "sony-a65-matte.png?v=1209",
    label: "Sony A65",
    keys: ["[sony|сони] [alpha|slt] a 65", "(sony|сони) 65"],
  },
  {
    shape: "slr",
    src: "sony-a57-matte.png?v=1209",
    label: "Sony A57",
    keys: ["[sony|сони] [alpha|slt] a 57", "(sony|сони) 57"],
  },
  { shape: "slr", src: "canon-eos-200d.jpg?v=1148", label: "Canon EOS 200D", keys: ["(canon|кенон) [eos] 200 d"] },
  { shape: "slr", src: "canon-eos-500d.jpg?v=1148", label: "Canon EOS 500D", keys: ["(canon|кенон) [eos] 500 d"] },
  { shape: "slr", src: "canon-eos-550d.jpg?v=1148", label: "Canon EOS 550D", keys: ["(canon|кенон) [eos] 550 d"] },
  { shape: "slr", src: "canon-650d-matte.png", label: "Canon EOS 650D", keys: ["[canon|кенон] [eos] 650 d"] },
  { shape: "slr", src: "canon-eos-700d.jpg?v=1206", label: "Canon EOS 700D", keys: ["(canon|кенон) [eos] 700 d"] },
  { shape: "mirrorless", src: "canon-eos-m50.jpg?v=1206", label: "Canon EOS M50", keys: ["(canon|кенон) [eos] m 50"] },
  { shape: "slr", src: "nikon-d5100.jpg?v=1206", label: "Nikon D5100", keys: ["(nikon|nicon|никон) [d] 5100"] },
  {
    shape: "mirrorless",
    src: "fujifilm-x-t3.jpg?v=1206",
    label: "Fujifilm X-T3",
    keys: ["(fujifilm|fujinon|fuji) x t 3"],
  },
  { shape: "slr", src: "canon-eos-1100d.jpg?v=1206", label: "Canon EOS 1100D", keys: ["(canon|кенон) [eos] 1100 d"] },
  {
    shape: "mirrorless",
    src: "sony-a7-matte.png",
    label: "Sony A7",
    keys: ["([sony|сони] [alpha] a 7|(sony|сони)_alpha_7) !(mark |mk )?(ii|2|m2)", "ilce 7"],
  },
];

/**
 * Apertures and ranges are written as separate numbers, the way they stand in a normalised name:
 * «F2.8-4.5» is `f 2_8_4_5`. Keys held by both «^» and «$» take the whole name and nothing more,
 * so one added word such as «новый» leaves the lens without a picture. The last row makes the
 * aperture optional, so «Сони 35мм» is enough for it.
 */
const LENSES: readonly Row[] = [
  { shape: "prime", src: "canon-35-f2", label: "Canon EF 35mm F2 IS USM", keys: ["canon [ef] 35 [mm] [f] 2 [0]"] },
  { shape: "prime", src: "canon-50-f1-8", label: "Canon EF 50mm F1.8 STM", keys: ["canon [ef] 50 [mm] [f] 1 8"] },
  { shape: "tele", src: "sony-55-200", label: "Sony DT 55–200mm F4–5.6 SAM", keys: ["(sony|сони) [a] 55 200 4 5 5 6"] },
  { shape: "prime", src: "sony-55-f1-8", label: "Sony Sonnar T* FE 55mm F1.8 ZA", keys: ["(sony|сони) 1 8 55 [mm]"] },
  {
    shape: "prime",
    src: "ttartisan-50-f1-8",
    label: "TTArtisan AF 50mm F1.8",
    keys: ["(ttartisan|ttartisans) 50 [mm] [f] 1 8"],
  },
  { shape: "prime", src: "yongnuo-35-f2", label: "Yongnuo YN35mm F2", keys: ["yongnuo 35 [mm] (2 8 f|f 2 [0])"] },
  { shape: "zoom", src: "minolta-35-70", label: "Minolta AF Zoom 35–70mm F3.5–4.5", keys: ["minolta [af] 35 70 [mm]"] },
  { shape: "tele", src: "sony-a-18-135", label: "Sony DT 18–135mm F3.5–5.6 SAM", keys: ["(sony|сони) [a|а] 18 135"] },
  {
    shape: "zoom",
    src: "sigma-18-50-f2-8-4-5",
    label: "Sigma 18–50mm F2.8–4.5 DC HSM · Sony A",
    keys: ["^sony_a_18_55_sigma_f 2_8_4_5$"],
  },
  {
    shape: "prime",
    src: "ulanzi-27-f2-8",
    label: "Ulanzi CL02 AF 27mm F2.8 · Sony E",
    keys: ["^sony_e_27 mm_2_8 f_ulanzi$", "^ulanzi_27 [mm] [f] 2 8"],
  },
  {
    shape: "prime",
    src: "ttartisan-35-f1-8",
    label: "TTArtisan AF 35mm F1.8 · Sony E",
    keys: ["^sony_e_35 mm_1_8 f_(ttartisan|ttatisan)$"],
  },
  {
    shape: "zoom",
    src: "sony-sel1855-18-55",
    label: "Sony E 18–55mm F3.5–5.6 OSS",
    keys: ["^sony_e_(kit_)?18_55 [mm](_f 3 5 5 6)?$"],
  },
  { shape: "prime", src: "viltrox-50-f2-air", label: "Viltrox AF 50mm F2 Air", keys: ["viltrox 50 [mm] [f] 2 [0]"] },
  {
    shape: "prime",
    src: "minolta-50-f1-7",
    label: "Minolta AF 50mm F1.7",
    keys: ["^minolta_1_7$", "^minolta_50_mm_1_7 f$", "minolta [af] 50 [mm] [f] 1 7"],
  },
  { shape: "prime", src: "sirui-75-f1-2", label: "SIRUI Sniper 75mm F1.2", keys: ["sirui [sniper] 75 [mm] [f] 1 2"] },
  { shape: "zoom", src: "sony-18-70", label: "Sony DT 18–70mm F3.5–5.6", keys: ["(sony|сони) [a|а] 18 70"] },
  { shape: "prime", src: "sony-50-f1-4", label: "Sony 50mm F1.4", keys: ["(sony|сони) [a|а] 50 [mm] [f] 1 4"] },
  {
    shape: "prime",
    src: "sony-50-f1-8",
    label: "Sony DT 50mm F1.8 SAM",
    keys: ["(sony|сони) [a|а|e] 50 [mm] [f] 1 8 [f]"],
  },
  {
    shape: "prime",
    src: "sony-35-f1-8",
    label: "Sony DT 35mm F1.8 SAM",
    keys: ["(sony|сони) [a|а] 35 [mm|мм]( [f] 1 8)?"],
  },
];

/**
 * One picture serves all power banks. The keys are not tied to the ends of the name, so a capacity
 * after the word does no harm, and `power bank` also fits «powerbank».
 */
const POWER_BANKS: readonly Row[] = [
  {
    shape: "powerbank",
    src: "powerbank.png?v=1206",
    label: "Повербанк · типовая карточка",
    keys: ["power bank", "повербанк", "пауэрбанк"],
  },
];

/**
 * The written keys give way to compiled patterns, and `src` is a full address by now.
 */
interface Model extends Omit<Row, "keys"> {
  patterns: readonly RegExp[];
}

/**
 * Turns a key into a regular expression. For example `(sony|сони) 65` becomes `(^| )(sony|сони)
 * ?65(?= |$)`, which fits «sony 65» and «sony65» but not «sony 650». There is no flag for case, so
 * keys and names must both be in lower case.
 */
function compiled(pattern: string): RegExp {
  // Only the part before " !" is rewritten. What is refused goes in as a plain regular expression:
  // a space there is a real space, and `[lk]` means one of two letters, not a word that may be
  // missing.
  const [wanted = "", refused] = pattern.split(" !");
  // An optional word takes one neighbouring space with it, so its absence leaves no gap to fill.
  // `50 [mm] 1` becomes `50( ?(mm))? ?1`, and `[eos] 650` becomes `((eos) ?)?650`. The bracketed
  // forms must come before the lone space in this pattern, or the space would be replaced first
  // and the bracket left behind as a character class.
  const words = wanted.replace(/ \[([^\]]+)\]|\[([^\]]+)\] |_| /g, (found, after?: string, before?: string) => {
    if (after) return `( ?(${after}))?`;
    if (before) return `((${before}) ?)?`;
    return found === "_" ? " " : " ?";
  });
  // The lookahead for the word's end consumes nothing, so the refusal can start at that same
  // space. In the plain A7 row «sony a7 ii» is refused, while «sony a7 iii» passes, because a
  // space or the end must follow the refused words. With no `g` flag `test` remembers no position,
  // so one pattern can serve every name.
  return new RegExp(`(^| )${words}(?= |$)${refused ? `(?! (${refused})( |$))` : ""}`);
}

/**
 * Runs once, when the module loads, so a key that makes a malformed expression fails right there
 * and not at the first search.
 */
const catalogue = (rows: readonly Row[], addressOf: (src: string) => string): readonly Model[] =>
  rows.map(({ keys, src, ...row }) => ({ ...row, src: addressOf(src), patterns: keys.map(compiled) }));

/** By the category of the stock. */
export const MODELS: Readonly<Record<string, readonly Model[]>> = {
  camera: catalogue(CAMERAS, (src) => `/assets/camera-models/${src}`),
  lens: catalogue(LENSES, (src) => `/assets/lens-models/${src}.png?v=1206`),
  power: catalogue(POWER_BANKS, (src) => `/assets/inventory-models/${src}`),
};

/**
 * Misses are kept as well, as `undefined`. That is why `modelOf` asks with `has`: a `get` could
 * not tell a miss from a name not yet looked up.
 */
const known = new Map<string, Model | undefined>();

/** The first model whose pattern fits. Asked for every row at every paint, so the answers are kept. */
export function modelOf(category: string, name: string): Model | undefined {
  // Built from the name as typed, so a repeated name skips the normalising too. Two spellings of
  // one model have separate entries.
  const key = `${category} ${name}`;
  if (!known.has(key)) {
    const words = normalizedModelName(name);
    // A name that normalises to nothing is not searched for, and a category without a catalogue,
    // such as «battery», gives `undefined` whatever the name.
    known.set(
      key,
      words ? MODELS[category]?.find(({ patterns }) => patterns.some((each) => each.test(words))) : undefined,
    );
  }
  return known.get(key);
}
