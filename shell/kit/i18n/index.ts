import { CODE_TO_LEVEL } from "../../../lib/domain/levels";
import { loadScript } from "../../../lib/net/load-script";
import { changePrefs, readPrefs } from "../../../lib/prefs";
import { publish, startPart } from "../../../lib/publish";
import { showToast } from "../../toast/toast";
import { showPageThrough, sourceText, translateTree } from "./page-translation";
import { dictionaryFile, type ForeignLanguage, LANGUAGES, type Language, type Texts } from "./phrases";
import { createTranslator, type Translate } from "./translator";

let language = normalizeLanguage(readPrefs().language);
/** The core, which has no name, and the areas that have been opened. Only those who choose a language download it. */
const areas = new Set([""]);
const translators = new Map<Language, { dictionaries: number; translate: Translate }>();
const requests = new Map<string, Promise<Texts | undefined>>();

function normalizeLanguage(value: unknown): Language {
  return value === "en" || value === "be" || value === "kk" ? value : "ru";
}

/** Also runs for a dictionary that arrives after its time-out, or after the next language was chosen. */
function adoptDictionary(code: ForeignLanguage, area: string): Texts | undefined {
  const textsOf = (name: string) => globalThis.TarkelTexts?.[dictionaryFile(code, name)];
  const arrived = [...areas].map(textsOf).filter(Boolean);
  if (textsOf("") && arrived.length !== translators.get(code)?.dictionaries) {
    const translate = createTranslator(Object.assign({}, ...arrived));
    translators.set(code, { dictionaries: arrived.length, translate });
    if (code === language) showPageThrough(translate);
  }
  return textsOf(area);
}

/** Answers whether the area can be shown in the current language. Until then its texts stay Russian. */
async function loadArea(area: string): Promise<boolean> {
  areas.add(area);
  const code = language;
  if (code === "ru" || adoptDictionary(code, area)) return true;
  const file = dictionaryFile(code, area);
  const request =
    requests.get(file) ??
    loadScript({ file, ordered: false, take: () => adoptDictionary(code, area) }).finally(() => requests.delete(file));
  requests.set(file, request);
  return Boolean(await request) || code !== language;
}

async function ensureDictionary(): Promise<boolean> {
  return (await Promise.all([...areas].map(loadArea))).every(Boolean);
}

function setLanguage(value: unknown, { persist = true } = {}): Language {
  language = normalizeLanguage(value);
  document.documentElement.lang = language;
  document.documentElement.dataset.language = language;
  if (persist) changePrefs({ language });
  showPageThrough(translators.get(language)?.translate);
  ensureDictionary().then((ready) => {
    if (!ready && persist) showToast("Не удалось загрузить перевод. Проверь соединение и повтори.", "warn");
  });
  const detail = { language, locale: LANGUAGES[language].locale };
  document.dispatchEvent(new CustomEvent("tarkel-language-change", { bubbles: true, detail }));
  return language;
}

/** For code that needs a text as the person reads it, to search in it or to cut it up. */
function translate(text: string): string {
  return translators.get(language)?.translate(text) ?? text;
}

function levelLabel(codeOrLetter: string): string {
  return translate(CODE_TO_LEVEL[codeOrLetter] ?? codeOrLetter);
}

function applyStoredLanguage(): void {
  setLanguage(readPrefs().language, { persist: false });
}

export const i18n = publish("TarkelI18n", {
  setLanguage,
  loadArea,
  normalizeLanguage,
  translateTree,
  translate,
  sourceText,
  levelLabel,
  get locale(): string {
    return LANGUAGES[language].locale;
  },
});

if (document.readyState === "loading") document.addEventListener("DOMContentLoaded", applyStoredLanguage);
else startPart(applyStoredLanguage);
addEventListener("tarkel-user-prefs-hydrated", applyStoredLanguage, true);
addEventListener("online", ensureDictionary);

declare global {
  var TarkelI18n: typeof i18n | undefined;
  /** The dictionaries that have arrived, by their file. */
  var TarkelTexts: Record<string, Texts | undefined> | undefined;
}
