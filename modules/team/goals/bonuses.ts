// The bonus rules, and what they have earned.
import type { AwardStatus, GoalBonusRule } from "../../../contracts/goals";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { buttonHtml, chipHtml, iconButtonHtml } from "../../../lib/screen/look/controls";
import { ledgerHtml } from "../../../lib/screen/look/ledger";
import { emptyHtml, panelHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import { type GoalsView, payableOf } from "./month";

const hinted = (hint: string, content: HtmlValue) => html`<span title="${hint}">${content}</span>`;
const badge = (label: HtmlValue, tone: Tone, hint: string) => hinted(hint, chipHtml(label, tone));

/**
 * Gives the award's moment in the browser's own time zone, with the separator in front, so callers
 * can append it as it is. A missing or unreadable date gives an empty string and the sentence
 * around it still reads well.
 */
function goalsAwardedWhenText({ awardedAt }: AwardStatus): string {
  const written = (awardedAt ?? "").replace(" ", "T");
  // A stamp without a zone is taken as UTC: "2026-07-31 10:15:00" becomes "2026-07-31T10:15:00Z".
  // One that has a Z or ends in an offset such as +03:00 is left alone, since a second zone would
  // make it invalid.
  const moment = new Date(/z|[+-]\d\d:?\d\d$/i.test(written) ? written : `${written}Z`);
  if (!awardedAt || Number.isNaN(moment.getTime())) return "";
  return ` · ${moment.toLocaleString("ru-RU", { day: "2-digit", month: "short", hour: "2-digit", minute: "2-digit" })}`;
}

/**
 * The award status belongs to the whole month, not to a person or a rule, so the badge reads the
 * same wherever it is drawn for one view. The caller supplies the hint because the button lies at
 * a different place relative to each badge.
 */
function earnedBadge({ bonusStatus }: GoalsView, waitingHint: string): Html {
  if (!bonusStatus.awarded) return badge("заработан · не начислен", "warn", waitingHint);
  const when = goalsAwardedWhenText(bonusStatus);
  return badge(html`<span>начислен в ЗП</span>${when}`, "good", "Зафиксировано в зарплате за месяц".concat(when));
}

/**
 * Undefined when the rule names somebody who is not among this month's employees; both callers
 * have to allow for that.
 */
const personOf = ({ employees }: GoalsView, rule: GoalBonusRule) =>
  employees.find(({ employeeId }) => employeeId === rule.employeeId);

/**
 * The checks run from the least to the furthest state, and their order matters. A reached city
 * rule stops at the reference badge, because city bonuses are not paid out; `earnedBadge` is left
 * for employee rules that have reached their target.
 */
function goalsRuleStateBadge(view: GoalsView, rule: GoalBonusRule): Html {
  // An employee rule whose person is not in the month yields undefined here and is shown as having
  // no target.
  const progress = (rule.scope === "city" ? view.city : personOf(view, rule))?.[rule.metric];
  if (!progress?.target)
    return badge("нет цели", "muted", "Без цели бонус не считается — задай план выше (городу или сотруднику)");
  if (!progress.hit) return badge("в процессе", "info", "Цель ещё не достигнута — бонус появится при 100%");
  if (rule.scope === "city")
    return badge("достигнута · справочно", "muted", "Бонус «весь город» — справочный, в зарплату не начисляется");
  return earnedBadge(view, "Бонус посчитан, но в зарплату ещё НЕ попал — нажми «Начислить бонусы в ЗП» внизу");
}

/**
 * A percentage is kept as a fraction: 0.025 × 1000 is 25, and dividing by 10 gives "2.5%".
 * Rounding before the division keeps one decimal and hides floating-point tails.
 */
function rewardHtml({ money }: GoalsView, { rewardKind, reward }: GoalBonusRule): Html {
  if (rewardKind === "fixed")
    return hinted("Фиксированная сумма — начисляется целиком при достижении цели", money(reward));
  return hinted(
    "Как посчитано: процент × фактический сбор за месяц (по закрытым выходам)",
    `${Math.round(reward * 1000) / 10}% от сбора`,
  );
}

export function rulesHtml(view: GoalsView): Html {
  if (!view.rules.length) return emptyHtml({ icon: "gift", title: "Правил нет — авто-бонус выключен" });
  // Falls back from the person's name to the bare id, and then to a dash, so a rule for somebody
  // absent can still be recognised and deleted.
  const whose = (rule: GoalBonusRule) =>
    rule.scope === "city" ? "Весь город" : typed(personOf(view, rule)?.name ?? (rule.employeeId || "—"));
  // A disabled rule gets no progress badge, as its target has no bearing on pay while it is off.
  const state = (rule: GoalBonusRule) =>
    rule.enabled ? [chipHtml("Включено", "good"), " ", goalsRuleStateBadge(view, rule)] : chipHtml("Выключено");
  const removal = ({ id }: GoalBonusRule) =>
    iconButtonHtml({
      label: "Удалить правило",
      icon: "trash-2",
      kind: "quiet",
      isSmall: true,
      marks: { "data-goals-rule-del": id },
    });
  return ledgerHtml<GoalBonusRule>({
    label: "Бонус-правила",
    columns: [
      { key: "scope", label: "Для кого", isText: true, cell: whose },
      {
        key: "metric",
        label: "Показатель",
        isText: true,
        // A rule with an empty month is marked as monthly; one tied to a month carries no mark.
        cell: ({ metric, month }) =>
          html`<span>${metric === "exits" ? "Выходы" : "Сбор"}</span>${!month && html` · <span>ежемес.</span>`}`,
      },
      { key: "reward", label: "Бонус", cell: (rule) => rewardHtml(view, rule) },
      { key: "state", label: "Статус", isText: true, cell: state },
      { key: "remove", label: "", cell: removal },
    ],
    rows: view.rules,
    row: ({ id }) => ({ key: id }),
  });
}

/**
 * `awarded` is a count of people, so zero means that nothing has been put into the payroll yet and
 * both the status and the button label change with it. The `data-goals-apply` mark is what the
 * screen's click action is bound to.
 */
function awardHtml(view: GoalsView): Html {
  const { awarded, total } = view.bonusStatus;
  const status = awarded
    ? html`<span>Начислено ${view.money(total)} · ${awarded} чел</span>${goalsAwardedWhenText(view.bonusStatus)} — <span>уже в зарплате за месяц</span>`
    : "Пока только расчёт — в зарплату НЕ идёт, нажми «Начислить»";
  const button = buttonHtml({
    label: awarded ? "Пересчитать и начислить" : "Начислить бонусы в ЗП",
    kind: "main",
    marks: { "data-goals-apply": true },
  });
  const offer = html`<div class="toolbar">${button}<p class="note">Добавит заработанные бонусы к зарплате за месяц. Повторное нажатие пересчитает по актуальным данным — не задвоит.</p></div>`;
  // The button depends on what is payable, which leaves the city's bonus out. A month where just
  // the city has earned something shows the status without an offer.
  return html`<p>${status}</p>${payableOf(view) > 0 && offer}`;
}

/**
 * Empty markup when neither the city nor a person has earned a bonus, so the panel disappears
 * instead of showing zeros.
 */
export function earnedHtml(view: GoalsView): Html {
  const { employees, cityBonus, total } = view.earned;
  if (!cityBonus && !employees.length) return html``;
  const how = `Как посчитано: включённые бонус-правила × факт месяца по закрытым выходам (фикс ${view.sign} или % от фактического сбора)`;
  const item = (name: Html, mark: Html, amount: number) =>
    html`<div class="goals-line"><span>${name} ${mark}</span><b>${hinted(how, view.money(amount))}</b></div>`;
  // Built once and reused for the people's lines, since the award status is the month's and not a
  // person's.
  const shared = earnedBadge(view, "Бонус посчитан, но в зарплату ещё НЕ попал — нажми «Начислить бонусы в ЗП» ниже");
  // The city's line has its own reference badge instead of the shared one: its amount is shown but
  // does not enter the payroll.
  const forCity =
    cityBonus !== 0 &&
    item(
      html`<span>Весь город</span>`,
      badge("справочно", "muted", "Справочная сумма — в зарплату не начисляется"),
      cityBonus,
    );
  return panelHtml({
    title: "Заработанный бонус",
    icon: "award",
    note: total !== 0 && hinted(how, `Заработано: ${view.money(total)}`),
    body: html`<div class="stack">${forCity}${employees.map(({ name, bonus }) => item(typed(name), shared, bonus))}${awardHtml(view)}</div>`,
  });
}
