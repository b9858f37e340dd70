/// <reference types="vite/client" />
import { afterEach, describe, expect, test, vi } from "vitest";
import type { TextTable } from "../../../contracts/texts";
import { html } from "../../../lib/dom/html";
import { patch } from "../../../lib/dom/patch";
import { readPrefs, writePrefs } from "../../../lib/prefs";
import { withCoinWords } from "../coins";
import { currencyMode, setCurrencyMode } from "../currency-display";
import { i18n } from ".";
import { COMMON_TEXTS } from "./common-texts";
import { dictionaryOf, FOREIGN_LANGUAGES } from "./phrases";
import { createTranslator } from "./translator";

/**
 * The glob picks up each `texts.ts` below these folders, so a new table takes part without a
 * change here.
 */
const tables = import.meta.glob<TextTable>("/{app,lib,modules,page,server,shell}/**/texts.ts", {
  eager: true,
  import: "texts",
});
/**
 * Where two tables share a key, the later one wins, and the common rows come last.
 */
const allRows: TextTable = Object.assign({}, ...Object.values(tables), COMMON_TEXTS);
/**
 * Taken by place: this relies on the order English, Belarusian, Kazakh in `FOREIGN_LANGUAGES`.
 */
const [en = {}, be = {}, kk = {}] = FOREIGN_LANGUAGES.map((language) => dictionaryOf(allRows, language));
// The zoo's word is kept out of the core, so that a test can see it arrive with its area.
globalThis.TarkelTexts = {
  "i18n-en": en,
  "i18n-be": be,
  "i18n-kk": kk,
  "i18n-en-zoo": { Жираф: "Giraffe" },
  "i18n-be-zoo": {},
  "i18n-kk-zoo": {},
};

/** Observers have run by then. */
const settled = () => new Promise((resolve) => setTimeout(resolve));

function show(markup: string): HTMLElement {
  document.body.innerHTML = markup;
  return document.body;
}

// The language and the currency outlive a test. They are reset before the storage is cleared,
// because choosing a language writes to it.
afterEach(() => {
  i18n.setLanguage("ru");
  setCurrencyMode("rub");
  localStorage.clear();
  document.body.replaceChildren();
});

describe("texts", () => {
  // The two added rows have a gap that takes in free text, such as a list of reasons or a name in
  // quotes.
  const translate = createTranslator({
    ...en,
    "Не хватает: {0}": "Missing: {0}",
    "Удалить «{0}»?": "Delete “{0}”?",
  });

  // The Russian form does not settle the English one: 21 and 1 001 both go with «чек», yet need
  // "checks". A phrase without a row stays whole, so «Выбери выход» keeps its «выход», which is
  // translated elsewhere. The last case makes sure that a name inherited by plain objects is not
  // taken for a row.
  test.each([
    ["1 чек · 21 чек · 1 001 чек · 500 ₽", "1 check · 21 checks · 1 001 checks · 500 ₽"],
    ["Не удалось загрузить перевод. Неизвестно что.", "Could not load the translation. Неизвестно что."],
    ["Не хватает: причина, дата", "Missing: reason, date"],
    ["Удалить «Парк · Сосны»? Сбор 5 ₽.", "Delete “Парк · Сосны”? Takings 5 ₽."],
    ["Анна Ветрова: выход «Глеб» — сбор 5 ₽ → 7 ₽, камера", "Анна Ветрова: shift “Глеб” — takings 5 ₽ → 7 ₽, camera"],
    ["№1 (точка, начало) · №2 (камера) и ещё 3", "№1 (point, start) · №2 (camera) and 3 more"],
    ["Магнит с фото · Причал с 16:00", "Магнит с фото · Причал from 16:00"],
    ["сбор 7 ₽ → 5 ₽ (ошибся, двойной), камера", "takings 7 ₽ → 5 ₽ (ошибся, двойной), camera"],
    ["Связанные данные: выдано товара: 3 шт. · чеков: 2.", "Linked data: products issued: 3 pcs. · checks: 2."],
    ["3 из 5 чеков", "3 of 5 checks"],
    ["Фото пропало из базы", "Фото пропало из базы"],
    ["Выбери выход", "Выбери выход"],
    ["чт, 16 июля 2026 г.", "Thu, 16 July 2026"],
    ["14.07 вт", "14.07 Tue"],
    ["16 июля 2026 г. в 14:52", "16 July 2026, 14:52"],
    ["3 Ш, 1 ПРО", "3 SH, 1 PRO"],
    ["constructor", "constructor"],
  ])("%s", (russian, english) => {
    expect(translate(russian)).toBe(english);
  });

  test("each language has its own plurals", () => {
    // Belarusian goes by the last digits, so 21 is counted like 1 but 11 is not; Kazakh has one
    // form for all four.
    const counts = "1 чек · 3 чека · 11 чеков · 21 чек";
    expect(createTranslator(be)(counts)).toBe("1 чэк · 3 чэкі · 11 чэкаў · 21 чэк");
    expect(createTranslator(kk)(counts)).toBe("1 чек · 3 чек · 11 чек · 21 чек");
  });
});

describe("the page", () => {
  test("is translated in place, follows the screens, and comes back exactly", async () => {
    // The number and its noun stand in different nodes, and 21 must still give "checks". The
    // spaces around «Отмена» have to survive, a skipped element keeps its title too, and of the
    // textarea only the placeholder changes, not its content.
    const page = show(
      '<p title="Причина"> Отмена </p><b>21</b> чек<i data-i18n-skip title="Да">Да</i><textarea placeholder="Дата">Да</textarea>',
    );
    const russian = page.innerHTML;
    i18n.setLanguage("en");
    expect(page.innerHTML).toBe(
      '<p title="Reason"> Cancel </p><b>21</b> checks<i data-i18n-skip="" title="Да">Да</i><textarea placeholder="Date">Да</textarea>',
    );

    const added = Object.assign(document.createElement("p"), { textContent: "Готово" });
    page.append(added);
    await settled();
    expect(added.textContent).toBe("Done");
    // This rewrites the existing text node, where the step before added a new element. Both must
    // be noticed, as must the new title.
    Object.assign(added.firstChild ?? {}, { data: "Назад" });
    added.title = "Да";
    await settled();
    expect(added.outerHTML).toBe('<p title="Yes">Back</p>');

    i18n.setLanguage("kk");
    i18n.setLanguage("xx");
    // An unknown language falls back to Russian. The added paragraph returns to «Назад», the last
    // text written to it, and not to its first «Готово».
    expect(page.innerHTML).toBe(`${russian}<p title="Да">Назад</p>`);
  });

  test("an area's dictionary joins the core when the area is first used", async () => {
    const page = show("<p>Жираф · Отмена</p>");
    i18n.setLanguage("en");
    expect(page.textContent).toBe("Жираф · Cancel");
    // The array is filled in order, so the text is read after the area has loaded.
    expect([await i18n.loadArea("zoo"), page.textContent]).toEqual([true, "Giraffe · Cancel"]);
  });

  test("the tab's title follows the language and the screens", async () => {
    document.title = "Задачи — Tarkel Operations";
    i18n.setLanguage("en");
    expect(document.title).toBe("Tasks — Tarkel Operations");
    // Written while English is on, this becomes the new original, which the return to Russian must
    // bring back.
    document.title = "Чаты — Tarkel Operations";
    await settled();
    expect(document.title).toBe("Chats — Tarkel Operations");
    i18n.setLanguage("ru");
    expect(document.title).toBe("Чаты — Tarkel Operations");
  });

  test("an option without a value goes on sending Russian, also after a screen rewrote it", async () => {
    // The value of such an option is its text, so a translation alone would change what the form
    // sends.
    const select = show("<select><option>Да</option></select>").querySelector("select");
    i18n.setLanguage("en");
    expect([select?.textContent, select?.value]).toEqual(["Yes", "Да"]);
    select?.options[0]?.replaceChildren("Готово");
    await settled();
    expect([select?.textContent, select?.value]).toEqual(["Done", "Готово"]);
  });

  test("a choice is stored beside the other preferences; the account's is applied without a write", () => {
    writePrefs({ theme: "light" });
    i18n.setLanguage("be");
    expect([readPrefs(), i18n.locale]).toEqual([{ theme: "light", language: "be" }, "be-BY"]);
    writePrefs({ language: "en" });
    // The spy starts after the preference is written, and so counts only what the event causes.
    const write = vi.spyOn(Storage.prototype, "setItem");
    dispatchEvent(new Event("tarkel-user-prefs-hydrated"));
    expect([document.documentElement.lang, i18n.levelLabel("СШ"), write.mock.calls]).toEqual(["en", "SSH", []]);
  });
});

describe("the coin", () => {
  // The form follows the number: 21 takes «пикс», 22 «пикса», 112 «пиксов», and a fraction
  // «пикса». Words that merely contain the same letters stay as they are.
  test.each([
    ["1 500 ₽, 21₽, 22 руб., 112 RUB", "1 500 пиксов, 21пикс, 22 пикса, 112 пиксов"],
    ["1,5 рубля и −3 ₽", "1,5 пикса и −3 пикса"],
    ["целые рубли, в Рублях, ₽", "целые пиксы, в пиксах, пиксы"],
    ["рубеж, Рублёвка, труб, scrub", "рубеж, Рублёвка, труб, scrub"],
  ])("%s", (roubles, coins) => {
    setCurrencyMode("pix");
    expect(withCoinWords(roubles)).toBe(coins);
  });

  // Language and coin are switched on and off in different orders, since each has to restore its
  // text with the other still in force.
  test.each([["en pix ru rub"], ["en pix rub ru"], ["pix be kk ru rub"], ["pix en rub pix ru rub"]])(
    "after %s every text is as before",
    async (steps) => {
      const page = show('<p title="21 ₽">3 чека · 900 ₽ · Отмена · 5 ₽</p><svg><text>2 чека · 1 ₽</text></svg>');
      const russian = page.innerHTML;
      for (const step of steps.split(" ")) {
        if (step === "pix" || step === "rub") setCurrencyMode(step);
        else i18n.setLanguage(step);
        await settled();
        // The paragraph's text holds two sums, 900 ₽ and 5 ₽, hence two images. Its title is an
        // attribute and can hold none.
        expect(page.querySelectorAll("p img")).toHaveLength(currencyMode() === "pix" ? 2 : 0);
      }
      // The markup looks the same when a text is split into several nodes, so the count checks
      // that the pieces around the images became one node again.
      expect([page.innerHTML, page.firstChild?.childNodes.length]).toEqual([russian, 1]);
    },
  );

  test("a live figure stays right while it is patched under a coin and a language", async () => {
    const page = show("");
    i18n.setLanguage("en");
    setCurrencyMode("pix");
    // The second round patches nodes that the translation and the coin have already altered.
    for (const count of [2, 3]) {
      patch(page, html`<p>${count} чека · ${count * 100} ₽</p><select><option>${count} ₽</option></select>`);
      await settled();
    }
    const [line, select] = [page.querySelector("p"), page.querySelector("select")];
    expect([line?.textContent, line?.querySelector("[role=img]")?.ariaLabel]).toEqual(["3 checks · 300 ₽", "пиксов"]);
    // The option shows its sum in words, while its value stays in roubles.
    expect([select?.textContent, select?.value]).toEqual(["3 пикса", "3 ₽"]);
    i18n.setLanguage("ru");
    setCurrencyMode("rub");
    expect(page.textContent).toBe("3 чека · 300 ₽3 ₽");
  });

  test("another tab's choice is followed without writing it again", () => {
    localStorage.setItem("tk:currency-display", "pix");
    const write = vi.spyOn(Storage.prototype, "setItem");
    // Browsers send this event only to the other tabs, so the test dispatches it itself.
    dispatchEvent(new StorageEvent("storage", { key: "tk:currency-display" }));
    expect([document.documentElement.dataset.currencyDisplay, write.mock.calls]).toEqual(["pix", []]);
  });
});
