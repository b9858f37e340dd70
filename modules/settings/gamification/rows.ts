// The editor's rows. A row says its kind in `data-gamif-row` and its fields in `data-gamif-field`: `collect.ts` reads them.
import type { Achievement, Egg, Level, Rank, RoleScope } from "../../../contracts/gamif-config";
import type { Html } from "../../../contracts/html";
import { html } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import {
  type Choices,
  GAMIF_ACH_TYPES,
  GAMIF_EGG_TONES,
  GAMIF_EGG_TRIGGERS,
  GAMIF_LENGTHS,
  GAMIF_ROLE_ACH_TYPES,
} from "../../../lib/domain/gamif-config";

/**
 * The kind marks a row, its list and its add button, and is the key in `BLANK_ROWS`. Both role
 * scopes are kinds too, which keeps their achievements in separate lists.
 */
export type RowKind = "rank" | "level" | "streak" | "achievement" | RoleScope | "egg";

interface NumberHints {
  title?: string;
  placeholder?: string;
}

/**
 * The control lies inside its label, which ties the two together without an id.
 */
function field(name: string, label: string, control: Html): Html {
  return html`<label class="field gamif-${name}"><span class="field-label">${label}</span>${control}</label>`;
}

function textField(name: string, label: string, value: string, maxLength: number, placeholder: string): Html {
  const input = html`<input class="input" data-gamif-field="${name}" value="${value}" maxlength="${maxLength}" placeholder="${placeholder}" autocomplete="off">`;
  return field(name, label, input);
}

function emojiField(value: string, placeholder: string): Html {
  return textField("emoji", "Эмодзи", value, GAMIF_LENGTHS.emoji, placeholder);
}

/**
 * A text input with a decimal keypad: a mistyped entry stays readable as typed, where a number
 * input would report an empty value. Without a title hint the label serves as the title.
 */
export function numberField(name: string, label: string, value: number, hints: NumberHints = {}): Html {
  const { title = label, placeholder } = hints;
  const input = html`<input class="input" type="text" inputmode="decimal" maxlength="20" autocomplete="off" data-gamif-field="${name}" value="${value}" title="${title}" placeholder="${placeholder}">`;
  return field(name, label, input);
}

/** A stored value that the list lacks is offered too: a save must not quietly turn it into another rule. */
export function selectField(name: string, label: string, choices: Choices, chosen: string): Html {
  // A stored "old_rule" that the list lacks is added last, with itself as its text.
  // `Object.hasOwn` keeps inherited names such as "toString" from passing as known. With nothing
  // chosen the list stays as it is.
  const offered = !chosen || Object.hasOwn(choices, chosen) ? choices : { ...choices, [chosen]: chosen };
  const options = Object.entries(offered).map(
    ([value, text]) => html`<option value="${value}"${value === chosen && " selected"}>${text}</option>`,
  );
  return field(name, label, html`<select class="input" data-gamif-field="${name}">${options}</select>`);
}

/**
 * The code is an attribute and not a field, so it survives a change of the title. `keyOf` in
 * `redraw.ts` knows a row by its code first and by its title when it has none.
 */
function row(kind: RowKind, fields: Html[], code = ""): Html {
  return html`<div class="gamif-row" role="group" data-gamif-row="${kind}" data-code="${code}">
    ${fields}
    <button class="btn btn-quiet btn-icon" type="button" title="Удалить" aria-label="Удалить" data-gamif-delete data-requires-write>${icon("x")}</button>
  </div>`;
}

/**
 * The threshold is stored in hundredths of a ruble and shown in whole rubles: 1250000 becomes
 * 12500, and 19950 is rounded from 199.5 to 200. The second item of the tuple is skipped and has
 * no field in the row.
 */
export function rankRow([thresholdMinor, , label, emoji]: Rank): Html {
  return row("rank", [
    numberField("threshold", "Порог, ₽", Math.round(thresholdMinor / 100), { title: "порог ₽ за смену" }),
    textField("label", "Название", label, GAMIF_LENGTHS.title, "Название"),
    emojiField(emoji, "эмодзи"),
  ]);
}

/**
 * Unlike a rank's, this threshold is shown as stored, with no division.
 */
export function levelRow([threshold, title, emoji]: Level): Html {
  return row("level", [
    numberField("threshold", "Порог, XP", threshold, { title: "порог XP" }),
    textField("label", "Название", title, GAMIF_LENGTHS.title, "Название"),
    emojiField(emoji, "эмодзи"),
  ]);
}

/**
 * This row has no `label` field, so `titleOf` in `redraw.ts` falls back to `day`: the row for day
 * 7 gets the key "streak 7".
 */
export function streakRow(day: number, bonus: number): Html {
  return row("streak", [
    numberField("day", "День серии", day, { title: "день серии" }),
    html`<span class="gamif-sign">${icon("arrow-right")}</span>`,
    numberField("bonus", "Бонус", bonus, { title: "бонус XP" }),
    html`<span class="gamif-sign">XP</span>`,
  ]);
}

export function achievementRow({ code, label, emoji, desc, rule }: Achievement): Html {
  const fields = [
    emojiField(emoji, "🏅"),
    textField("label", "Название", label, GAMIF_LENGTHS.label, "Название значка"),
    textField("desc", "Как получить", desc, GAMIF_LENGTHS.desc, "Как получить (подсказка фотографу)"),
    selectField("type", "Условие", GAMIF_ACH_TYPES, rule.type),
    numberField("value", "Порог", rule.value, { title: "порог" }),
  ];
  return row("achievement", fields, code);
}

/**
 * The conditions offered depend on the scope, and the description has its own length limit. A
 * threshold of 0 is shown as 1, while `achievementRow` shows 0 as it is.
 */
export function roleAchievementRow(scope: RoleScope, { code, label, emoji, desc, rule }: Achievement): Html {
  const fields = [
    emojiField(emoji, "🏆"),
    textField("label", "Название", label, GAMIF_LENGTHS.label, "Название достижения"),
    textField("desc", "Как получить", desc, GAMIF_LENGTHS.roleDesc, "Как получить"),
    selectField("type", "Условие", GAMIF_ROLE_ACH_TYPES[scope], rule.type),
    numberField("value", "Порог", rule.value || 1, { title: "порог" }),
  ];
  return row(scope, fields, code);
}

export function eggRow({ trigger, text, emoji, tone, value, min_len }: Egg): Html {
  const title = "round/exact — сумма ₽; иначе — мин. длина числа";
  // The text and the trigger go under the field names `label` and `type`, as in the achievement
  // rows; `titleOf` needs `label` to name the row. One number field serves both meanings: `value`
  // if there is one, even 0, else `min_len`, else 4.
  return row("egg", [
    emojiField(emoji, "✨"),
    textField("label", "Подпись", text, GAMIF_LENGTHS.eggText, "Подпись (напр. «Красивое число»)"),
    selectField("tone", "Оттенок", GAMIF_EGG_TONES, tone),
    selectField("type", "Условие", GAMIF_EGG_TRIGGERS, trigger),
    numberField("value", "Цифр или ₽", value ?? min_len ?? 4, { title, placeholder: "число" }),
  ]);
}

/**
 * The code is left empty, so `keyOf` names a new row by the title typed into it.
 */
function blankAchievement(type: string, value: number): Achievement {
  return { code: "", label: "", emoji: "", desc: "", rule: { type, value } };
}

/** What each add button appends. */
export const BLANK_ROWS: ReadonlyMap<string, Html> = new Map<RowKind, Html>([
  ["rank", rankRow([0, "", "", ""])],
  ["level", levelRow([0, "", ""])],
  ["streak", streakRow(0, 0)],
  ["achievement", achievementRow(blankAchievement("streak", 0))],
  ["cityLead", roleAchievementRow("cityLead", blankAchievement("closed_days", 1))],
  ["regional", roleAchievementRow("regional", blankAchievement("plan_days", 1))],
  ["egg", eggRow({ trigger: "repdigit", min_len: 4, emoji: "✨", tone: "sparkle", text: "" })],
]);
