// What the cards of photographers and of cities have in common.
import type { DuelStatus, ResultComposition, ResultEntry } from "../../../contracts/arena";
import type { Html } from "../../../contracts/html";
import { dotted } from "../../../lib/dom/dotted";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { icon } from "../../../lib/dom/icon";
import type { Marks } from "../../../lib/dom/marks";
import { formatDayShort } from "../../../lib/domain/dates";
import { factRowHtml, matchStatusHtml } from "../../../lib/screen/look/contest";
import type { Fact } from "../../../lib/screen/look/figures";
import { avatarHtml } from "../../../lib/screen/look/person";
import { type Duel, isCityDuel } from "../model";
import { duelMoney } from "./money";
import { duelLiveDuration, duelStatusLabel } from "./records";
import "./cards.css";

/**
 * Indexed by status with no fallback, so a status added to the contract needs a tone here too.
 */
const STATUS_TONES = { active: "good", pending: "warn", settled: "muted", cancelled: "muted" } as const;

/**
 * Returns a formatter bound to the duel's currency, which keeps callers from mixing currencies
 * within one card. It takes whole units; sums in minor units have to be divided by 100 first, as
 * the forecast and the result do.
 */
export function moneyOf({ currencyCode }: Duel): (amount: number) => string {
  return (amount) => duelMoney(amount, currencyCode);
}

export function cardMarks(duel: Duel): Marks {
  // The kind is derived from the duel itself, so the marks of one card cannot disagree with its
  // type.
  const kind = isCityDuel(duel) ? "city" : "photo";
  return { "data-arena-match": true, "data-arena-kind": kind, "data-duel-card-id": duel.id };
}

/**
 * The default label applies to undefined alone. A caller with nothing special to say can therefore
 * pass undefined and get the usual wording for the status.
 */
export function statusHtml(status: DuelStatus, label: HtmlValue = duelStatusLabel(status)): Html {
  return matchStatusHtml(label, STATUS_TONES[status]);
}

/** It may be of an earlier day: it waits until somebody names the winner. */
export function tieHtml({ date }: Duel): HtmlValue {
  return lineOf("Ничья", formatDayShort(date));
}

/** A line of those parts that are there. */
export function lineOf(...parts: HtmlValue[]): Html {
  // Falsy parts go, which lets callers write `condition && text` inline. A bare number 0 would
  // vanish as well, so a count has to be put into a string first.
  return dotted(parts.filter(Boolean));
}

/**
 * Zero means level with the leader, so everybody who shares the top score is labelled «лидер». A
 * distance of 200 reads as minus 200 in the duel's currency.
 */
export function behindLabel(behind: number, duel: Duel): string {
  return behind > 0 ? `−${moneyOf(duel)(behind)} от лидера` : "лидер";
}

/**
 * `name` is the printed heading, while `faceOf` and `photo` go to the avatar. `line` may be empty
 * when there is no leader to describe.
 */
interface Stage {
  caption: string;
  name: string;
  faceOf: string;
  photo: string;
  line: HtmlValue;
  facts: readonly Fact[];
}

/** Who leads a group, above its table. */
export function stageHtml({ caption, name, faceOf, photo, line, facts }: Stage): Html {
  return html`<div class="duel-stage">
    ${avatarHtml({ name: faceOf, photo })}
    <div class="duel-stage-leader"><span class="note">${caption}</span><strong class="figure">${name}</strong>${line}</div>
    ${factRowHtml(facts)}
  </div>`;
}

export function duelLiveForecastHtml(duel: Duel, names: Readonly<Record<"a" | "b", string>>): Html {
  const { live } = duel;
  // A forecast needs a running duel and live data with a model; in other cases nothing is drawn,
  // so callers may put this into a body unconditionally.
  if (duel.status !== "active" || !live?.model) return html``;
  const money = (minor: number) => moneyOf(duel)(minor / 100);
  // The two kinds carry the missing sum in different fields. An absent one counts as 0, which is
  // shown as an equal score.
  const needed = (isCityDuel(duel) ? live.neededRevenueMinor : live.neededToLeadMinor) ?? 0;
  // A missing pace becomes 0 and prints a dash. The projection and the chance have no default, so
  // that absence can be told from a value: a chance of 0 prints «0%», an undefined one a dash. The
  // chance is rounded and then held within 0 to 100, so 104.6 prints «100%».
  const { requiredPacePerHourMinor: pace = 0, projectedScoreMinor: projected, comebackProbabilityPct: chance } = live;
  return html`<div class="duel-forecast" role="group" aria-label="Прогноз зарубы">
    ${factRowHtml([
      ["Осталось", duelLiveDuration(live.remainingSeconds)],
      [
        live.trailingSide ? `Нужно ${names[live.trailingSide]}` : "Для лидерства",
        needed > 0 ? `+${money(needed)}` : "счёт равный",
      ],
      ["Нужный темп", pace > 0 ? `${money(pace)}/ч` : "—"],
      ["Прогноз", projected ? `${money(projected.a)} : ${money(projected.b)}` : "нужно больше данных"],
      ["Шанс камбэка", chance === undefined ? "—" : `${Math.min(100, Math.max(0, Math.round(chance)))}%`],
    ])}
    <p class="note">Линейный прогноз · не влияет на финансовый результат</p>
  </div>`;
}

function resultFacts(entry: ResultEntry, duel: Duel): Fact[] {
  const money = (minor: number) => moneyOf(duel)(minor / 100);
  const { exits, revenuePerExitMinor: perExit, addonRevenueMinor: addons = 0, manualOrShiftDeltaMinor: delta } = entry;
  // Exits and the sum per exit are tested against undefined, so a real zero is still listed.
  // Add-ons, exclusions and the reconciliation appear only when they differ from zero. A positive
  // reconciliation gets an explicit plus.
  const facts: (Fact | false)[] = [
    ["Итог", money(entry.totalRevenueMinor)],
    ["Чеков в расчёте", entry.checkCount],
    exits !== undefined && [isCityDuel(duel) ? "Выходов в знаменателе" : "Выходов", exits],
    perExit !== undefined && ["На выход", money(perExit)],
    addons !== 0 && ["Допродажи", money(addons)],
    entry.voidedCount > 0 && ["Исключено удалённых", entry.voidedCount],
    entry.outsideWindowCount > 0 && ["Вне окна", entry.outsideWindowCount],
    delta !== 0 && ["Сверка с выходом", `${delta > 0 ? "+" : ""}${money(delta)}`],
  ];
  // Removes the `false` that each unmet condition above leaves in the list.
  return facts.filter((fact) => fact !== false);
}

function basisCaption(duel: Duel, basis: ResultComposition["basis"]): string {
  if (basis === "canonical_checks_window") return "Только неудалённые чеки участников внутри зафиксированного окна";
  return isCityDuel(duel)
    ? "Зафиксированный состав выходов + проведённые допродажи"
    : "Итог, зафиксированный при завершении";
}

/** `names` are in the order of the composition: ranked for a group of photographers, else that of the sides. */
export function duelResultCompositionHtml(duel: Duel, names: readonly string[]): Html {
  const { resultComposition: composition } = duel;
  // An unsettled duel, or a composition with no participants, draws nothing.
  if (duel.status !== "settled" || !composition?.participants.length) return html``;
  // Names are matched to entries by position alone, so a list in another order would put results
  // under the wrong name. A missing or empty name falls back to a number counted from one: index 2
  // gives «Город 3» or «Участник 3».
  const rows = composition.participants.map((entry, index) => {
    const name = names[index];
    const label = name ? typed(name) : isCityDuel(duel) ? `Город ${index + 1}` : `Участник ${index + 1}`;
    return html`<div class="duel-result-row"><b>${label}</b>${factRowHtml(resultFacts(entry, duel))}</div>`;
  });
  return html`<details class="duel-result">
    <summary><span><b>Как сложился результат</b><span class="note">${basisCaption(duel, composition.basis)}</span></span>${icon("chevron-down", "fold-mark")}</summary>
    ${rows}
    <p class="note">Состав финала заморожен. Поздние правки не меняют победителя и перевод.</p>
  </details>`;
}
