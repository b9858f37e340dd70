// What both forms are put together from. `prefix` is "duel" or "city-duel", as their marks begin.
import type { DuelSideKind, StakeMode } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import { classes, type Marks, marksHtml } from "../../../lib/dom/marks";
import { formatNumber } from "../../../lib/domain/money";
import { buttonHtml, iconButtonHtml, pillsHtml } from "../../../lib/screen/look/controls";
import { avatarHtml, personHtml } from "../../../lib/screen/look/person";
import type { ArenaModel } from "../model";
import { currencySign, duelMoney } from "../views/money";
import { type CommonDraft, LONGEST_COMMENT, MINUTES, normalizeDuelStakeValue, stakeOf } from "./drafts";

/**
 * Spliced into attribute names below, so "city-duel" gives data-city-duel-stake-preset where
 * "duel" gives data-duel-stake-preset. Listeners elsewhere depend on the exact spelling.
 */
type Prefix = "duel" | "city-duel";

/**
 * Keyed by every StakeMode, so a new mode does not compile until it has its own row. The fixed
 * sums are bare numbers: the same ones are offered whatever the currency.
 */
const PRESETS: Readonly<Record<StakeMode, readonly number[]>> = {
  fixed: [100, 250, 500, 1000, 2500, 5000],
  percentage: [1, 3, 5, 10, 15, 25, 50, 100],
};

/**
 * className is also the data-key, so the two forms stay distinct only while their class names
 * differ. The marks go on the inner form block, not on the details element around it.
 */
export function shellHtml(className: string, subtitle: string, marks: Marks, body: Html): Html {
  return html`<details class="panel duel-composer ${className}" data-key="${className}" open>
    <summary><b>Новая заруба</b><span class="note">${subtitle}</span>${icon("chevron-down", "fold-mark")}</summary>
    <div class="duel-form"${marksHtml(marks)}>${body}</div>
  </details>`;
}

export function stepHeadHtml(step: number, title: string, note: string): Html {
  return html`<header class="duel-step-head"><span class="count">${step}</span><h3>${title}</h3><span class="note">${note}</span></header>`;
}

export function foldHtml(key: string, title: HtmlValue, isOpen: boolean, body: HtmlValue): Html {
  return html`<details class="arena-fold" data-key="${key}"${marksHtml({ open: isOpen })}>
    <summary>${title}${icon("chevron-down", "fold-mark")}</summary><div class="stack">${body}</div>
  </details>`;
}

export function groupHtml(legend: HtmlValue, body: HtmlValue, className = ""): Html {
  return html`<fieldset class="${classes("duel-group", className)}"><legend class="field-label">${legend}</legend>${body}</fieldset>`;
}

/** A choice among two, each with a line of explanation. */
export function optionsHtml(
  mark: string,
  chosen: string,
  options: readonly (readonly [value: string, label: string, hint?: string])[],
  label?: string,
): Html {
  // aria-pressed is passed as text because "false" is a state of its own there, while a plain
  // boolean attribute can only be present or absent.
  const buttons = options.map(
    ([value, name, hint]) =>
      html`<button class="${classes("duel-option", value === chosen && "is-active")}" type="button"${marksHtml({ [mark]: value, "aria-pressed": String(value === chosen) })}>
        <b>${name}</b>${hint && html`<span class="note">${hint}</span>`}
      </button>`,
  );
  // Without a label the role is left unset too, so that no nameless group is announced.
  return html`<div class="duel-options"${marksHtml({ role: label && "group", "aria-label": label })}>${buttons}</div>`;
}

/**
 * The fold is drawn open as soon as the draft holds any text, even a single space, so a restored
 * comment is not hidden. The maxlength limits what a person types; it does not shorten a value
 * that the markup already carries.
 */
export function commentHtml({ wagerComment }: CommonDraft, marks: Marks): Html {
  const field = html`<input class="input" type="text" maxlength="${LONGEST_COMMENT}" placeholder="Повод для матча"
    aria-label="Комментарий участникам" value="${wagerComment}"${marksHtml(marks)}>`;
  return foldHtml(
    "comment",
    html`<span>Комментарий</span><span class="note">необязательно</span>`,
    wagerComment !== "",
    field,
  );
}

/**
 * A duration of 0 is drawn as an empty field. The limits only guide the browser's arrows and
 * validity check, so a typed number outside them still reaches the listener. Steps of 15 count
 * from MINUTES.least, not from zero.
 */
export function minutesHtml(label: string, { durationMinutes }: CommonDraft, marks: Marks): Html {
  return html`<label class="field" data-key="minutes"><span class="field-label">${label}</span>
    <input class="input" type="number" inputmode="numeric" min="${MINUTES.least}" max="${MINUTES.most}" step="15" value="${durationMinutes || ""}"${marksHtml(marks)}>
  </label>`;
}

/**
 * The summary uses this normalised figure, while the input in stakeFieldHtml shows stakeOf as it
 * stands, so the two can differ for a draft whose stake is not normalised yet.
 */
export function shownStake(draft: CommonDraft): number {
  return normalizeDuelStakeValue(draft.stakeMode, stakeOf(draft));
}

/**
 * The bank leaves out the winner's own stake: three sides at 500 give 500 × (3 − 1) = 1000. With
 * one side or none there is no bank to name, and only the stake is shown.
 */
export function fixedStakeSummary(draft: CommonDraft, sides: number, currency: string): string {
  const each = `${duelMoney(shownStake(draft), currency)} с каждого`;
  return sides > 1 ? `${each} · банк победителя до ${duelMoney(shownStake(draft) * (sides - 1), currency)}` : each;
}

/**
 * The marks belong to the text input alone; the presets build theirs from the prefix. The summary
 * comes ready-made, because fixedStakeSummary words only fixed stakes and a percentage needs its
 * own text.
 */
interface StakeField {
  prefix: Prefix;
  draft: CommonDraft;
  currency: string;
  label: string;
  marks: Marks;
  summary: string;
}

export function stakeFieldHtml({ prefix, draft, currency, label, marks, summary }: StakeField): Html {
  const { stakeMode } = draft;
  const isPercent = stakeMode === "percentage";
  // Each preset carries its mode beside its number, because 100 stands in both lists and means a
  // sum in one and a percentage in the other.
  const presets = PRESETS[stakeMode].map((stake) => ({
    value: String(stake),
    label: isPercent ? `${stake}%` : formatNumber(stake),
    marks: { [`data-${prefix}-stake-kind`]: stakeMode },
  }));
  // The input is text, not number, so that a sum with spaces or a currency sign can be typed and
  // then parsed; a number input would report such text as empty. A stake of 0 shows as an empty
  // field.
  return html`<div class="duel-stake" data-key="${stakeMode}">
      <div class="input-wrap">
        <input class="input" type="text" inputmode="numeric" maxlength="20" autocomplete="off" aria-label="${label}"
          value="${stakeOf(draft) || ""}"${marksHtml(marks)}>
        <span class="input-unit">${isPercent ? "%" : currencySign(currency)}</span>
      </div>
      ${pillsHtml({ label: "Быстрый выбор ставки", mark: `data-${prefix}-stake-preset`, chosen: String(stakeOf(draft)), choices: presets })}
    </div>
    <p class="note" data-${prefix}-stake-summary>${summary}</p>`;
}

interface PickerOption {
  key: string;
  name: string;
  /** A city's leader. */
  faceOf?: string;
  note: string;
  chipNote?: string;
  searchText: string;
  /**
   * Disables the row's box whether it is ticked or not.
   */
  isBlocked?: boolean;
}

/**
 * boxMark is the whole attribute name for the checkboxes, unlike prefix, which is only its
 * beginning. selected holds option keys in the order that the chips follow, and search is the text
 * as typed.
 */
interface Picker {
  prefix: Prefix;
  boxMark: string;
  options: readonly PickerOption[];
  selected: readonly string[];
  most: number;
  search: string;
  texts: Record<"title" | "least" | "nothingChosen" | "find" | "nobody", string>;
}

/** The chosen ones stand below, so that no tick moves the row that is ticked next. */
export function pickerHtml({ prefix, boxMark, options, selected, most, search, texts }: Picker): Html {
  // An empty query is contained in every text, so all rows show. Only the comparison is trimmed
  // and lower-cased; the field gets the search back untouched.
  const query = search.trim().toLocaleLowerCase("ru");
  const isFound = ({ searchText }: PickerOption) => searchText.toLocaleLowerCase("ru").includes(query);
  // A selected key with no matching option yields no chip, yet it still counts in "Выбрано" and
  // towards the limit.
  const chips = selected
    .flatMap((chosen) => options.find(({ key }) => key === chosen) ?? [])
    .map(({ key, name, faceOf, chipNote }) => {
      const marks = { [`data-${prefix}-participant-remove`]: key, "data-requires-write": true };
      return html`<span class="duel-chip" data-key="${key}">${avatarHtml({ name, faceOf, size: "sm" })}${typed(name)}${chipNote && html`<span class="note">${chipNote}</span>`}
        ${iconButtonHtml({ label: `Убрать ${name}`, icon: "x", kind: "quiet", isSmall: true, marks })}</span>`;
    });
  const rows = options.map((option) => {
    const { key, name, faceOf, note, isBlocked } = option;
    const checked = selected.includes(key);
    // At the limit only unticked boxes are disabled, so one can still be unticked to make room:
    // with most at 4 and 4 chosen, the chosen four stay live. Rows that the search misses are
    // hidden, not left out, so their ticks remain in the page.
    const box = { [boxMark]: true, checked, disabled: isBlocked || (!checked && selected.length >= most) };
    return html`<label class="choice" data-key="${key}"${marksHtml({ hidden: !isFound(option) })}>
      ${personHtml({ name, faceOf, note })}<input class="check push" type="checkbox" value="${key}"${marksHtml(box)}>
    </label>`;
  });
  // Two different blanks: options that the search has all hidden say "Ничего не найдено", and a
  // list with no options at all says texts.nobody.
  return html`<div class="stack duel-participant-picker" data-${prefix}-participant-picker>
    <p class="toolbar"><b>${texts.title}</b><span class="chip">Выбрано ${selected.length}/${most}</span><span class="note">${texts.least}</span></p>
    <input class="input" type="text" autocomplete="off" placeholder="${texts.find}" aria-label="${texts.find}" value="${search}" data-${prefix}-participant-search>
    <div class="duel-picker-options">${rows}${!options.some(isFound) && html`<p class="note">${options.length ? "Ничего не найдено" : texts.nobody}</p>`}</div>
    <div class="toolbar duel-chips">${chips.length ? chips : html`<span class="note">${texts.nothingChosen}</span>`}</div>
  </div>`;
}

/** Saved conditions, and for photographers the usual rival of the first one. */
export function duelTemplateStripHtml(
  kind: DuelSideKind,
  { templates }: ArenaModel,
  favourite?: { employeeId: string; name: string },
): Html | false {
  // A loaded but empty template list still draws the strip, since the save button belongs there.
  // With only a favourite, the strip holds the rematch button and no saving until the templates
  // have been read.
  if (!templates.data && !favourite) return false;
  const chips = (templates.data?.items ?? [])
    .filter((template) => template.kind === kind)
    .map(({ id, title }) => {
      const remove = { label: `Убрать шаблон ${title}`, icon: "x", marks: { "data-duel-template-archive": id } };
      return html`<span class="duel-chip is-template" data-key="${id}">
        <button class="btn btn-quiet btn-sm" type="button" data-duel-template-apply="${id}">${title ? typed(title) : "Шаблон"}</button>
        ${iconButtonHtml({ ...remove, kind: "quiet", isSmall: true })}</span>`;
    });
  // The icon's name doubles as the data-key, so two buttons in this strip must not share an icon.
  const small = (label: string, name: string, marks: Marks) =>
    buttonHtml({ label, icon: name, isSmall: true, marks: { ...marks, "data-key": name } });
  return html`<div class="toolbar" data-key="templates" role="group" aria-label="Избранные шаблоны заруб">
    <span class="field-label">Быстрый старт</span>
    ${favourite && small(`Реванш с ${favourite.name || "соперником"}`, "swords", { "data-duel-favorite-opponent": favourite.employeeId })}
    ${chips}${templates.data && small("Сохранить текущие условия", "bookmark", { "data-duel-template-save": kind, "data-requires-write": true })}
  </div>`;
}

export function submitHtml(prefix: Prefix, review: string, promise: string, label: string, marks: Marks = {}): Html {
  return html`<footer class="duel-submit">
    <div class="arena-row-text"><b data-${prefix}-create-review>${review}</b><span class="note">${promise}</span></div>
    <button class="btn btn-main" type="button" data-${prefix}-create data-requires-write${marksHtml(marks)}>${icon("swords")}<span data-${prefix}-create-submit-label>${label}</span></button>
  </footer>`;
}
