import { expect, test } from "vitest";
import { createTranslator } from "../../modules/kit/i18n/translator";
import { DICTIONARIES, interfacePhrases, interfaceSources, lacking, malformedEntries, unusedEntries } from "./check";
import { phrasesOf } from "./extract";

/** A template's source, with `#{…}` for its holes. */
const script = (text: string) => phrasesOf({ path: "screen.ts", text: text.replaceAll("#{", "${") });

test.each([
  ['toast("Удалить фото? Это доказательство.")', ["Удалить фото?", "Это доказательство."]],
  ["toast(`Сбор #{sum}. Причина: #{reason}`)", ["Сбор {0}.", "Причина: {0}"]],
  ['toast("Прикреплено: " + name)', ["Прикреплено: {0}"]],
  ['show(`#{n} #{pluralize(n, "чек", "чека", "чеков")} · средний #{sum}`)', ["{0} {чек|чека|чеков}", "средний {0}"]],
  [
    'show(`Смена #{closed ? "закрыта" : "идёт"}#{n && `, чеков: #{n}`}`)',
    ["Смена закрыта", "Смена закрыта, чеков: {0}", "Смена идёт", "Смена идёт, чеков: {0}"],
  ],
  ['show(`Точка: #{point || "не выбрана"}`)', ["не выбрана", "Точка: {0}"]],
  [
    'html`<a title="Открыть #{name}" #{on && html`aria-label="Метка"`}>#{icon("x")} Ещё</a>`',
    ["Метка", "Открыть {0}", "Ещё"],
  ],
  ['html`<b data-i18n-skip><i>Рубли</i></b><input value="П" placeholder="Имя"><textarea>Текст</textarea>`', ["Имя"]],
  ['/* Заметка */ if (level === "Ш" || name.includes("удал")) console.warn("Сбой", /ё/)', []],
  ['find({ label: "Расходы", keys: "финансы" }, name.replaceAll("ё", "е"))', ["Расходы"]],
  ["refuse(`Уже продано #{n} шт. — много (напр. «пять»)`)", ["Уже продано {0} шт. — много (напр. «пять»)"]],
])("finds the phrases of %s", (source, phrases) => {
  expect(script(source)).toEqual(phrases);
});

test("a key that the check prints is the one that the page looks up", () => {
  const keys = script(
    "ask(`Закрыть смену за #{day}? Сбор #{sum}. Осталось #{n} #{pluralize(n, 'чек', 'чека', 'чеков')}`)",
  );
  const english = ["Close {0}?", "Takings {0}.", "{0} {check|checks} left"];
  const translate = createTranslator(Object.fromEntries(keys.map((key, index) => [key, english[index] ?? ""])));
  expect(translate("Закрыть смену за 14.07? Сбор 5 200 ₽. Осталось 21 чек")).toBe(
    "Close 14.07? Takings 5 200 ₽. 21 checks left",
  );
});

test("names what a dictionary lacks, what it has wrong and what it no longer needs", () => {
  const phrases = interfacePhrases([{ path: "page/a.html", text: "<p>Да</p><p>Нет</p><!-- Заметка --><p>Ещё</p>" }]);
  expect(lacking(phrases, { Да: "Yes", Нет: "" }).map(({ phrase }) => phrase)).toEqual(["Нет", "Ещё"]);
  expect(unusedEntries(phrases, { Да: "Yes", Заметка: "Note", июль: "July" })).toEqual(["Заметка"]);
  const wrong = { "Чек {0}": "Check", "{0} {чек|чека|чеков}": "{0} {a|b|c}", "Сбор {0}": "{0} {takings" };
  expect(malformedEntries("en", wrong)).toHaveLength(3);
});

test.each(DICTIONARIES)("the $language dictionary is sound and complete", ({ language, texts }) => {
  const phrases = interfacePhrases(interfaceSources());
  expect(malformedEntries(language, texts)).toEqual([]);
  expect(lacking(phrases, texts)).toEqual([]);
});
