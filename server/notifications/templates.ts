// The words of a notification: the factory's, or the owner's own.
import type { NotificationTemplate } from "../../contracts/notifications";
import { hearNotices, type StoredNotice } from "../ground/notifications";
import { worldRecords } from "../ground/records";
import type { World } from "../ground/world";
import { type FactoryTemplate, KINDS, type Text } from "./kinds";
import { type Placeholder, SAMPLES } from "./sample-seed";

/**
 * Matches {city} but not { city } or {step2}. The shared global pattern is fine for matchAll and
 * replace, which do not carry a position over from an earlier use; test or exec would.
 */
const PLACEHOLDER = /\{([A-Za-z_]+)\}/g;

/**
 * The labels and hints shown to the owner. The keys also decide which names count as placeholders
 * at all.
 */
const PLACEHOLDERS: Readonly<Record<Placeholder, readonly [label: string, hint?: string]>> = {
  author: ["Кто внёс"],
  before: ["Прежнее время"],
  category: ["Категория"],
  city: ["Город"],
  count: ["Сколько", "Все уведомления за сутки"],
  date: ["Дата"],
  decision: ["Решение", "Кто решил и почему"],
  exits: ["Выходы"],
  from: ["Начало часа"],
  minutes: ["Минуты"],
  month: ["Месяц"],
  name: ["Имя"],
  new: ["Новый серийник"],
  old: ["Прежний серийник"],
  origin: ["Откуда", "Город, из которого передали"],
  percent: ["Процент", "На сколько процентов день ниже плана"],
  phone: ["Телефон"],
  place: ["Экран"],
  plan: ["План"],
  problem: ["Что случилось"],
  reason: ["Причина"],
  sum: ["Сумма"],
  text: ["Текст"],
  time: ["Время"],
  title: ["Название"],
  to: ["Конец часа"],
  urgent: ["Требуют действия"],
  version: ["Версия"],
};

/**
 * Keyed by template key. A missing entry means that the factory's text applies.
 */
const ownTexts = worldRecords("notifications.ownTexts", () => new Map<string, Text>());

/** A text does not change after somebody may have read it, whatever becomes of its template. */
const written = new WeakMap<StoredNotice, Text>();

/**
 * Checks own keys only, so an inherited name such as "toString" is not taken for a placeholder.
 */
const isPlaceholder = (name: string): name is Placeholder => Object.hasOwn(PLACEHOLDERS, name);

/**
 * Gives each name itself in braces as its value, city becoming "{city}", so that a factory text
 * can be written out with its placeholders still in it.
 */
const EVERY_PLACEHOLDER = Object.fromEntries(Object.keys(PLACEHOLDERS).map((name) => [name, `{${name}}`])) as Record<
  Placeholder,
  string
>;

function factoryText({ write }: FactoryTemplate): Text {
  return write(EVERY_PLACEHOLDER);
}

/** What the factory's text uses, and so what a notification of this kind always has. */
export function samplesFor(template: FactoryTemplate): Record<string, string> {
  // Reads the factory's text even where the owner has their own, so the samples do not shrink when
  // the owner drops a placeholder. A name used twice yields one entry.
  const { title, body } = factoryText(template);
  const names = [...`${title} ${body}`.matchAll(PLACEHOLDER)].map(([, name = ""]) => name);
  return Object.fromEntries(names.filter(isPlaceholder).map((name) => [name, SAMPLES[name]]));
}

/**
 * A value that is null or missing leaves the placeholder visible, while 0 and an empty string are
 * put in. It is a single pass: braces inside a value are not filled again.
 */
function fill(text: string, values: StoredNotice["values"]): string {
  return text.replace(PLACEHOLDER, (written, name) => String(values[name] ?? written));
}

/**
 * Searches the templates of all kinds; the first match wins, so keys have to be unique across
 * kinds.
 */
export function templateNamed(key: string) {
  return KINDS.flatMap(({ kind, templates }) => templates.map((template) => ({ kind, template }))).find(
    ({ template }) => template.key === key,
  );
}

export function textOfTemplate(world: World, template: FactoryTemplate): Text {
  return ownTexts(world).get(template.key) ?? factoryText(template);
}

/**
 * Gives the words of a notice, fixing them at the first call. Later calls return the remembered
 * text for the same notice object; a copy of the notice would be worded anew.
 */
export function textOf(world: World, notice: StoredNotice): Text {
  const known = written.get(notice);
  if (known) return known;
  const { template } = templateNamed(notice.template ?? notice.kind) ?? {};
  // Without a known template the title and body are taken straight from the values of those names.
  const { title, body } = template ? textOfTemplate(world, template) : { title: "{title}", body: "{body}" };
  // The notice's own values come last, so a city given there wins over the title of its city.
  const values = { city: notice.city?.title ?? "", ...notice.values };
  const text = { title: fill(title, values), body: fill(body, values) };
  written.set(notice, text);
  return text;
}

// Written at once, so that a text which is changed meanwhile does not reword old news.
hearNotices(textOf);

/** Both texts empty bring the factory's back. */
export function changeTemplate(world: World, { key }: FactoryTemplate, text: Text): void {
  // The pair is stored as a whole: a title with an empty body is an own text, and the factory's
  // body does not fill the gap.
  if (text.title || text.body) ownTexts(world).set(key, text);
  else ownTexts(world).delete(key);
}

export function templatesReply(world: World): { ok: true; items: NotificationTemplate[] } {
  const items = KINDS.flatMap(({ kind, templates }) =>
    templates.map((template) => {
      const { key, label } = template;
      const sample = samplesFor(template);
      // Offers the owner the placeholders of the factory's text, in the order of their first
      // appearance there.
      const placeholders = Object.keys(sample)
        .filter(isPlaceholder)
        .map((name) => {
          const [shown, hint = ""] = PLACEHOLDERS[name];
          return { name, label: shown, hint };
        });
      return {
        key,
        kind,
        label,
        ...textOfTemplate(world, template),
        isCustom: ownTexts(world).has(key),
        placeholders,
        sample,
      };
    }),
  );
  return { ok: true, items };
}
