// «Цели и бонусы»: a month's plans and the bonuses for reaching them. `canSeeGoals` admits nobody yet.

import { defineScreen } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { html } from "../../../lib/dom/html";
import { paintText } from "../../../lib/dom/paint";
import { patch } from "../../../lib/dom/patch";
import { isMonthIso, monthLabelRu } from "../../../lib/domain/calendar";
import { citiesInUse } from "../../../lib/domain/cities-in-use";
import { cityFacts } from "../../../lib/domain/city";
import { formatAmount } from "../../../lib/domain/money";
import { globals } from "../../../lib/globals";
import { asNumber } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import type { Field } from "../../../lib/screen/form-fields";
import { currencySign, readMoney } from "../../../lib/screen/money-field";
import { isFailed, report } from "../../../lib/screen/outcome";
import { registerRail } from "../../../lib/screen/rail-blocks";
import { earnedHtml, rulesHtml } from "./bonuses";
import { createMonthRead, type GoalsView, parseGoals, payableOf, type Selection } from "./month";
import { cityGoalsHtml, employeeGoalsHtml } from "./progress";
import { GOALS_BLOCKS } from "./rail";
import { createRuleForm } from "./rule-form";
import "../../../lib/screen/look/view-bar";

export default defineScreen({
  routes: ["goals"],
  mount(host) {
    const { goalsPage, goalsCity, goalsMonth, ...elements } = findElements({
      goalsPage: "element",
      goalsCity: "select",
      goalsMonth: "input",
      goalsNotice: "element",
      goalsBoard: "element",
      goalsMonthTitle: "element",
      goalsCityActuals: "element",
      goalsCityGrid: "element",
      goalsEmployees: "element",
      goalsRules: "element",
      goalsEarnedWrap: "element",
    });
    // One object that is changed in place. The month read and the rule form hold the same
    // reference, so assign to its fields and do not replace it, or they would go on using the old
    // choice.
    const chosen: Selection = { city: "", month: "" };
    // `renderGoals` and `view` are hoisted functions, which lets them be passed here although they
    // themselves refer to `goals`.
    const goals = createMonthRead(host, chosen, { paint: renderGoals, notice: () => elements.goalsNotice });
    const syncRuleForm = createRuleForm(host, chosen, view, () => goals.reload());
    const targets = createCommand(host, { failure: "Не удалось сохранить цель", keyField: false });
    const removal = createCommand(host, { failure: "Не удалось удалить правило", keyField: false });
    const award = createCommand(host, { failure: "Ошибка", keyField: false });

    // Joins the loaded data with the current choice and the city's currency. Before data arrives
    // `parseGoals({})` supplies zeros and empty lists, so the drawing functions need no checks for
    // missing data.
    function view(): GoalsView {
      const { currency, locale } = cityFacts(host.state.cities, chosen.city);
      const money = (amount: number) => formatAmount(amount, currency, locale);
      return { ...(goals.data ?? parseGoals({})), month: chosen.month, money, sign: currencySign(currency) };
    }

    function renderGoals(): void {
      const shown = view();
      // The board stays hidden until there is data, although the parts below are still painted,
      // with the empty view.
      elements.goalsBoard.hidden = !goals.data;
      paintText(elements.goalsMonthTitle, `Цели и бонусы · ${monthLabelRu(shown.month)}`);
      paintText(elements.goalsCityActuals, `${shown.money(shown.city.sbor.actual)} · ${shown.city.exits.actual} вых.`);
      // Without data the fields go too: what was typed for one month must not stand in another.
      patch(elements.goalsCityGrid, goals.data ? cityGoalsHtml(shown) : html``);
      patch(elements.goalsEmployees, employeeGoalsHtml(shown));
      patch(elements.goalsRules, rulesHtml(shown));
      patch(elements.goalsEarnedWrap, earnedHtml(shown));
      syncRuleForm();
      globals.layoutSweep("goals");
    }

    // Keeps the earlier choice if that city is still in use, otherwise takes the first in the
    // list. With no cities the code becomes an empty string, for which the month read has no
    // address. The month is filled just once: "2026-07-15" is cut to "2026-07", and a month chosen
    // later survives another opening.
    function fillChoices(): void {
      const cities = citiesInUse(host.state.cities);
      const wanted = chosen.city || host.city.code();
      chosen.city = (cities.find(({ code }) => code === wanted) ?? cities[0])?.code ?? "";
      chosen.month ||= host.city.today().slice(0, 7);
      patch(
        goalsCity,
        html`${cities.map(({ code, title }) => html`<option value="${code}">${title ?? code}</option>`)}`,
      );
      // Set after the options are patched in, because a select cannot take a value that it has no
      // option for.
      goalsCity.value = chosen.city;
      goalsMonth.value = chosen.month;
    }

    // Saves the plan typed into one field. The field's data attributes, written by `fieldHtml`,
    // say whether it is the city's or a person's. The month is reloaded after success, as a new
    // target also shifts progress and earned bonuses.
    async function saveGoalTarget(metric: string, field: Field): Promise<void> {
      const { goalScope: scope, goalEmp: employeeId } = field.dataset;
      // Text that is not an amount stops here: the field is marked invalid, a toast says why, and
      // the stored plan is left as it was. A later good value removes the mark.
      const typed = readMoney(field.value);
      field.ariaInvalid = String("problem" in typed);
      if ("problem" in typed) return host.toast(typed.problem, "error");
      // A city field carries an empty employee id, and the conditional spread then leaves that key
      // out of the body.
      const body = { ...chosen, scope, ...(employeeId && { employeeId }), metric, target: typed.amount };
      const outcome = await targets.send({ method: "PUT", path: "/api/goals", body });
      if (report(host, outcome, "Цель сохранена")) await goals.reload();
    }

    async function deleteGoalsRule(id: string, control: HTMLElement): Promise<void> {
      const path = `/api/goals/bonus-rules/${encodeURIComponent(id)}?city=${encodeURIComponent(chosen.city)}`;
      if (report(host, await removal.send({ method: "DELETE", path, control }), "Правило удалено"))
        await goals.reload();
    }

    // Asks for consent to a definite sum and then sends that sum along with the award. If the
    // server answers that the bonuses have changed, the month is reloaded and the question is put
    // again with the new figure.
    async function applyGoalBonuses(_value: string, control: HTMLElement): Promise<void> {
      // The choice is copied before the question is asked, because `chosen` is changed in place.
      // Picking another month while the dialog is open then cannot move the award to a month that
      // nobody agreed to.
      const [shown, body] = [view(), { ...chosen }];
      const sum = payableOf(shown);
      if (sum <= 0) return host.toast("Нет заработанных бонусов за месяц");
      if (
        !(await host.confirm(
          `Начислить бонусы за цели за ${monthLabelRu(body.month)}? Суммы (${shown.money(sum)}) уйдут в зарплату сотрудников.`,
        ))
      )
        return;
      // `expectedTotal` ties the award to the answer given. If 500 was agreed and a rule now makes
      // it 900, the reply is BONUSES_CHANGED. The question is repeated just when the reload
      // succeeds, since without it the old sum would be asked about again; otherwise the failure
      // is reported.
      const agreed = { ...body, expectedTotal: sum };
      const outcome = await award.send({ method: "PUT", path: "/api/goals/apply-bonus", body: agreed, control });
      // Other sums than were agreed to: they are asked about anew.
      if (isFailed(outcome) && outcome.code === "BONUSES_CHANGED" && (await goals.reload()))
        return applyGoalBonuses(_value, control);
      // No success text is passed to `report`, because the message needs figures from the reply
      // and is composed below.
      if (!report(host, outcome) || outcome.kind !== "accepted") return;
      // The toast quotes the server's own total and head count, not the sum computed on the
      // screen.
      const { total, awarded } = outcome.reply;
      host.toast(`Начислено ${shown.money(asNumber(total))} · ${asNumber(awarded)} чел — теперь в ЗП`, "success");
      await goals.reload();
    }

    // An emptied or malformed month input is ignored and the last valid month stays in force,
    // while the city is taken as it stands.
    function choose(): unknown {
      if (isMonthIso(goalsMonth.value)) chosen.month = goalsMonth.value;
      chosen.city = goalsCity.value;
      return goals.load();
    }

    registerRail("goals", "Блоки целей", GOALS_BLOCKS, view);
    // The keys match data attributes in the markup: `goals-rule-del` and `goals-apply` come from
    // the bonus panels, `goal-metric` from the target fields. Renaming one side alone leaves a
    // control without its action.
    bindActions(host, goalsPage, {
      click: { "goals-rule-del": deleteGoalsRule, "goals-apply": applyGoalBonuses },
      change: { "goal-metric": saveGoalTarget, "goals-choice": choose },
    });

    return {
      open(visit) {
        // The permission is checked before the choices are filled or a request is made, so a
        // visitor who is not admitted causes no reading of goals.
        if (!globals.canSeeGoals()) return globals.applyGoalsAccess();
        // Must come before the load, whose address is built from the chosen city and month.
        fillChoices();
        return goals.load(visit);
      },
      reload: goals.refresh,
      liveCity: () => chosen.city,
      selection: () => [chosen.city, chosen.month],
    };
  },
});
