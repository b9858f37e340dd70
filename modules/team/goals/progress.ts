// The plans and how far they are: the city's two cards and the people's table.
import type { EmployeeGoal, GoalMetric, GoalProgress } from "../../../contracts/goals";
import type { Html } from "../../../contracts/html";
import { type HtmlValue, html, typed } from "../../../lib/dom/html";
import { monthLabelRu } from "../../../lib/domain/calendar";
import { formatNumber } from "../../../lib/domain/money";
import { meterHtml } from "../../../lib/screen/look/figures";
import { ledgerHtml } from "../../../lib/screen/look/ledger";
import { emptyHtml, noticeHtml, panelGridHtml, panelHtml } from "../../../lib/screen/look/panels";
import type { Tone } from "../../../lib/screen/look/tone";
import { moneyText } from "../../../lib/screen/money-field";
import { pluralize } from "../../../lib/text";
import type { GoalsView } from "./month";

/** One plan. The city's has no employee. */
interface Goal {
  /**
   * An empty string for the city, which equals the `employeeId` of a city rule and lets one
   * comparison serve both.
   */
  employeeId: string;
  metric: GoalMetric;
  progress: GoalProgress;
}

/**
 * The percentage at which an unreached plan turns from bad to warn: 70 is already warn, 69 is
 * still bad.
 */
const NEARLY_PCT = 70;

/**
 * The missing target is checked first, so a goal without a plan stays muted whatever its other
 * fields say.
 */
function toneOf({ target, pct, hit }: GoalProgress): Tone {
  if (!target) return "muted";
  if (hit) return "good";
  return pct >= NEARLY_PCT ? "warn" : "bad";
}

/**
 * The bar is limited to 0–100 while the text keeps the real figure: 130 percent fills the bar to
 * 100 and reads "130%". Without a target the bar is empty and a dash stands for the number. The
 * rail uses it too, without the line below.
 */
export function goalsBar(progress: GoalProgress, lineBelow?: HtmlValue): Html {
  const { target, pct, hit } = progress;
  const filled = target ? Math.round(Math.min(100, Math.max(0, pct))) : 0;
  return html`<div class="goals-bar">
    <div role="progressbar" aria-label="Выполнение" aria-valuemin="0" aria-valuemax="100" aria-valuenow="${filled}">${meterHtml({ value: filled, of: 100, tone: toneOf(progress) })}</div>
    <b>${target ? `${pct}%` : "—"}${hit && " ✓"}</b>${lineBelow && html`<span class="note">${lineBelow}</span>`}
  </div>`;
}

/**
 * Words the line under a bar. It promises a bonus just when an enabled rule exists for the same
 * metric and the same owner, and otherwise speaks of the goal alone.
 */
function goalsRemainText(
  { rules, money }: GoalsView,
  { employeeId, metric, progress: { target, actual, hit } }: Goal,
): string {
  if (!target) return "";
  // For the city both ids are empty strings. A person's rule does not match the city's goal, nor
  // the other way round.
  const isRewarded = rules.some((rule) => rule.enabled && rule.metric === metric && rule.employeeId === employeeId);
  if (hit) return isRewarded ? "цель достигнута — бонус заработан" : "цель достигнута";
  // A plan of 20 with 12 done leaves 8. The floor keeps a negative remainder off the screen should
  // the actual figure pass the target without the goal being marked as hit.
  const left = Math.max(0, target - actual);
  if (metric === "exits") return isRewarded ? `осталось ${left} вых. до бонуса` : `осталось ${left} вых. до цели`;
  return isRewarded ? `осталось ${money(left)} до бонуса` : `осталось ${money(left)} до цели`;
}

const barOf = (view: GoalsView, goal: Goal) => goalsBar(goal.progress, goalsRemainText(view, goal));

/**
 * The data attributes are the field's contract with `saveGoalTarget`, which reads the metric,
 * scope and employee back from them. The scope is derived from the id: empty means the city.
 */
function fieldHtml({ employeeId, metric, progress }: Goal, label: string, placeholder: string): Html {
  return html`<input class="input goals-target-input" inputmode="numeric" autocomplete="off" value="${moneyText(progress.target)}"
    placeholder="${placeholder}" aria-label="${label}" data-goal-metric="${metric}" data-goal-scope="${employeeId ? "employee" : "city"}" data-goal-emp="${employeeId}">`;
}

/**
 * Draws one of the city's cards: the target field, the bar with its remainder, and the fact beside
 * the plan.
 */
function goalsMetricEditor(view: GoalsView, metric: GoalMetric): Html {
  const goal = { employeeId: "", metric, progress: view.city[metric] };
  const { actual, target } = goal.progress;
  // Caption, unit and number format are chosen together, so that money appears with the city's
  // currency and exits as plain counts.
  const [title, unit, figure] =
    metric === "sbor"
      ? [`Сбор за месяц, ${view.sign}`, view.sign, view.money]
      : ["Выходы за месяц", "вых.", formatNumber];
  return html`<section class="card stack">
    <div class="goals-line"><h3 class="caption">${title}</h3><label class="goals-line">${fieldHtml(goal, `Цель: ${title}`, "0")}<span class="note">${unit}</span></label></div>
    ${barOf(view, goal)}
    <div class="goals-line">
      <p title="Как посчитано: сумма по закрытым выходам за месяц — тот же источник, что зарплата"><strong class="figure">${figure(actual)}</strong> <span class="note">факт</span></p>
      <p title="План на месяц — редактируется в поле справа сверху"><strong>${target ? figure(target) : "—"}</strong> <span class="note">цель</span></p>
    </div>
  </section>`;
}

/**
 * The invitation to set a first goal appears when there are no rules and neither the city nor a
 * person has a target on either metric. A single rule or target is enough to remove it.
 */
export function cityGoalsHtml(view: GoalsView): Html {
  const isBlank =
    !view.rules.length && [view.city, ...view.employees].every(({ sbor, exits }) => !sbor.target && !exits.target);
  const text = html`<b>Целей на ${monthLabelRu(view.month)} нет — задай первую.</b>
    <span>Впиши план в поле «цель» в карточках города ниже или в строке сотрудника. Бонусы за выполнение настраиваются в блоке «Бонус-правила» внизу.</span>`;
  return html`${isBlank && noticeHtml({ text, icon: "target" })}${panelGridHtml([goalsMetricEditor(view, "sbor"), goalsMetricEditor(view, "exits")], 280)}`;
}

/**
 * Draws the people's table, with a fact, an editable target and a progress bar for each of the two
 * metrics.
 */
export function employeeGoalsHtml(view: GoalsView): Html {
  const { employees, money, sign } = view;
  // Gives a table row the same shape as the city's goal, so both share the field, the bar and the
  // remainder text.
  const goalOf = (person: EmployeeGoal, metric: GoalMetric) => ({
    employeeId: person.employeeId,
    metric,
    progress: person[metric],
  });
  const withField = (fact: HtmlValue, field: Html) =>
    html`<span class="goals-line"><span>${fact}</span>${field}</span>`;
  const table = ledgerHtml<EmployeeGoal>({
    label: "Цели сотрудников",
    columns: [
      { key: "name", label: "Сотрудник", isText: true, cell: ({ name }) => typed(name) },
      {
        key: "sbor",
        label: "Сбор",
        // The label includes the person's name, which tells apart inputs that would otherwise
        // sound alike to a screen reader; the tests find the fields by it as well.
        cell: (row) =>
          withField(money(row.sbor.actual), fieldHtml(goalOf(row, "sbor"), `Цель сбора: ${row.name}`, `цель ${sign}`)),
      },
      { key: "sborBar", label: "Выполнение", isText: true, cell: (row) => barOf(view, goalOf(row, "sbor")) },
      {
        key: "exits",
        label: "Выходы",
        cell: (row) =>
          withField(row.exits.actual, fieldHtml(goalOf(row, "exits"), `Цель выходов: ${row.name}`, "цель")),
      },
      { key: "exitsBar", label: "Выполнение", isText: true, cell: (row) => barOf(view, goalOf(row, "exits")) },
    ],
    rows: employees,
    // Keyed by id and not by name, since two people may have the same name.
    row: ({ employeeId }) => ({ key: employeeId }),
  });
  const { length } = employees;
  // The three forms follow Russian counting: 1 сотрудник, 2 сотрудника, 5 сотрудников. An empty
  // list gives false instead of a note about zero people.
  const note = length > 0 && `${length} ${pluralize(length, "сотрудник", "сотрудника", "сотрудников")}`;
  return panelHtml({
    title: "Цели сотрудников",
    icon: "users",
    note,
    isFlush: true,
    body: length ? table : emptyHtml({ icon: "users", title: "Нет данных" }),
  });
}
