import { CODE_TO_LEVEL } from "../../../lib/domain/levels";
import { globals } from "../../../lib/globals";
import { loadScript } from "../../../lib/net/load-script";
import { changePrefs, readPrefs } from "../../../lib/prefs";
import { publish } from "../../../lib/publish";
import { showPageThrough, sourceText, translateTree } from "./page-translation";
import { type ForeignLanguage, LANGUAGES, type Language, type Texts } from "./phrases";
import { createTranslator, type Translate } from "./translator";

/** Each is a script of its own, which only those who choose its language download. */
const DICTIONARIES = { en: "TarkelTextsEn", be: "TarkelTextsBe", kk: "TarkelTextsKk" } as const;

let language = normalizeLanguage(readPrefs().language);
const translators = new Map<Language, Translate>();
const requests = new Map<Language, Promise<Texts | undefined>>();

function normalizeLanguage(value: unknown): Language {
  return value === "en" || value === "be" || value === "kk" ? value : "ru";
}

/** Also runs for a dictionary that arrives after its time-out, or after the next language was chosen. */
function adoptDictionary(code: ForeignLanguage): Texts | undefined {
  const texts: Texts | undefined = Reflect.get(globalThis, DICTIONARIES[code]);
  if (texts && !translators.has(code)) {
    translators.set(code, createTranslator(texts));
    if (code === language) showPageThrough(translators.get(code));
  }
  return texts;
}

/** Answers whether the current language can be shown. Until then the page stays Russian. */
async function ensureDictionary(): Promise<boolean> {
  const code = language;
  if (code === "ru" || adoptDictionary(code)) return true;
  const request =
    requests.get(code) ??
    loadScript({ file: `i18n-${code}`, ordered: false, take: () => adoptDictionary(code) }).finally(() =>
      requests.delete(code),
    );
  requests.set(code, request);
  return Boolean(await request) || code !== language;
}

function setLanguage(value: unknown, { persist = true } = {}): Language {
  language = normalizeLanguage(value);
  document.documentElement.lang = language;
  document.documentElement.dataset.language = language;
  if (persist) changePrefs({ language });
  showPageThrough(translators.get(language));
  ensureDictionary().then((ready) => {
    if (!ready && persist) globals.showToast("Не удалось загрузить перевод. Проверь соединение и повтори.", "warn");
  });
  const detail = { language, locale: LANGUAGES[language].locale };
  document.dispatchEvent(new CustomEvent("tarkel-language-change", { bubbles: true, detail }));
  return language;
}

/** For code that needs a text as the person reads it, to search in it or to cut it up. */
function translate(text: string): string {
  return translators.get(language)?.(text) ?? text;
}

function levelLabel(codeOrLetter: string): string {
  return translate(CODE_TO_LEVEL[codeOrLetter] ?? codeOrLetter);
}

function applyStoredLanguage(): void {
  setLanguage(readPrefs().language, { persist: false });
}

export const i18n = publish("TarkelI18n", {
  setLanguage,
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
else applyStoredLanguage();
addEventListener("tarkel-user-prefs-hydrated", applyStoredLanguage, true);
addEventListener("online", ensureDictionary);

declare global {
  var TarkelI18n: typeof i18n | undefined;
}
