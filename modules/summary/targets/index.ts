/** The month's target and the three decade plans: their reads, their fields and their writes. */
import type { Html } from "../../../contracts/html";
import type { Reply } from "../../../contracts/reply";
import type { DecadeNumber } from "../../../contracts/summary";
import { html } from "../../../lib/dom/html";
import { type Marks, marksHtml } from "../../../lib/dom/marks";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { actorRefOf } from "../../../lib/domain/identity";
import { withQuery } from "../../../lib/net/api";
import { asFigure, asNumber, asRecord } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { createCommand } from "../../../lib/screen/command";
import type { Field } from "../../../lib/screen/form-fields";
import { typeAgain, wantsMine } from "../../../lib/screen/mine-or-theirs";
import { currencySign, moneyText, readMoney } from "../../../lib/screen/money-field";
import { isFailed } from "../../../lib/screen/outcome";
import { money } from "../../../lib/screen/rail-figures";
import { createRead } from "../../../lib/screen/read";
import { changeIn } from "../../../lib/screen/theirs";
import type { Part, Summary } from "../context";
import { UNAVAILABLE } from "../month/model";
import "./targets.css";

export interface MonthTarget {
  /** 0: none is set. */
  target: number;
  mtdActual: number;
  /** 0: nothing is known to go by yet. */
  projected: number;
  /** Of the running decade; null in any other month. */
  projectedDecade: number | null;
  pct: number;
}

export interface Targets extends Part {
  /** Nothing until it is read. */
  target(): MonthTarget | undefined;
  /** 0 while there is none. */
  planOf(decade: DecadeNumber): number;
  /**
   * For an administrator only, and not while the summary reports itself as saved.
   */
  mayEdit(): boolean;
  /** «План» with the administrator's field, or with the amount. */
  planHtml(decade: DecadeNumber): Html;
  /** «Цель» with its field; for administrators only. */
  targetFieldHtml(): Html | false;
}

/**
 * Decades are strings here, because a slot becomes part of a field's key and comes back from its
 * data-decade mark.
 */
type Slot = "target" | `${DecadeNumber}`;

const TARGET = {
  path: "/api/targets",
  method: "PUT",
  negative: "Цель не может быть отрицательной",
  failure: "Не удалось сохранить цель",
} as const;
const DECADE_PLAN = {
  path: "/api/decade-targets",
  method: "POST",
  negative: "План не может быть отрицательным",
  failure: "Не удалось сохранить план декады",
} as const;
const SAVED_FLASH_MS = 700;

function parseTarget({ target, mtdActual, projected, projectedDecade, pct }: Reply): MonthTarget {
  return {
    target: asNumber(target),
    mtdActual: asNumber(mtdActual),
    projected: asNumber(projected),
    projectedDecade: asFigure(projectedDecade),
    pct: asNumber(pct),
  };
}

function parsePlans(reply: Reply): Record<DecadeNumber, number> {
  const plans = asRecord(reply.targets);
  return { 1: asNumber(plans[1]), 2: asNumber(plans[2]), 3: asNumber(plans[3]) };
}

function flashSaved(field: Field): void {
  field.classList.add("saved-flash");
  setTimeout(() => field.classList.remove("saved-flash"), SAVED_FLASH_MS);
}

export function createTargets(summary: Summary): Targets {
  const { host, repaint } = summary;
  const chosen = () => ({ city: host.city.code(), month: summary.month() });
  // For example "severogorsk 2026-07 2" for the second decade. City and month belong to the key,
  // so an amount still on its way does not show up in another month's field.
  const keyOf = (slot: Slot) => `${host.city.code()} ${summary.month()} ${slot}`;
  const actor = () => host.state.profile && actorRefOf(host.state.profile);
  const mayEdit = () => Boolean(host.state.profile?.is_admin) && !summary.isSaved();
  /** Shown in place of what was read until the write has ended, so no read can take a typed sum back. */
  const unconfirmed = new Map<string, { amount: number }>();
  /** By field, the amount that it showed when the person came to it: a colleague's may have arrived since. */
  const seen = new Map<string, number>();
  const command = createCommand(host, { failure: TARGET.failure, keyField: false });

  function storeOf<Data>(path: string, parse: (reply: Reply) => Data) {
    const read = createRead(host, {
      url: () => withQuery(path, chosen()),
      parse,
      paint: summary.repaintSoon,
      failure: UNAVAILABLE,
    });
    // The reply to a write has the shape of a read's, so it takes the place of the data. With no
    // data to amend yet, a read is made instead.
    const adopt = (reply: Reply) => (read.data ? read.amend(() => parse(reply)) : read.reload());
    return { read, adopt };
  }
  const target = storeOf(TARGET.path, parseTarget);
  const plans = storeOf(DECADE_PLAN.path, parsePlans);
  const reads = [target.read, plans.read];

  // Sends one field's amount and settles the field afterwards. The typed amount is shown at once
  // from unconfirmed. An accepted reply becomes the read data, a conflict may ask the person whose
  // amount is to stay, and after other failures the server is read again if the field's month is
  // still on the page.
  async function save(slot: Slot, field: Field): Promise<void> {
    const [kind, store] = slot === "target" ? [TARGET, target] : [DECADE_PLAN, plans];
    // Taken before the first await: when the answer comes, the place, the text and the person may
    // have changed, and the steps below compare them with these.
    const [key, text, author, whose] = [keyOf(slot), field.value, actor(), field.ariaLabel ?? ""];
    // A field that is taken off the page while somebody types in it reports a change too.
    if (field.dataset.key !== key || !mayEdit()) return;
    const typed = readMoney(text, { negative: kind.negative });
    if ("problem" in typed) host.toast(typed.problem, "error");
    // The same amount already on its way is not sent twice. In that case, as with unreadable text,
    // the field goes back to its drawn value.
    if ("problem" in typed || unconfirmed.get(key)?.amount === typed.amount) return showDrawnValue(field);

    // The object itself stands for this write: comparing with it below tells this write from a
    // later one in the same slot, whose entry has to stay.
    unconfirmed.set(key, typed);
    repaint();
    const decade = slot !== "target" && { decade: Number(slot) };
    // The server gets the amount that the person saw, so that it can notice a colleague's newer
    // one. Whoever saw 100 and types 200 sends 200 with 100 as before; the next line then makes
    // 200 the base for a following write.
    const body = { ...chosen(), ...decade, target: typed.amount, before: seen.get(key) };
    seen.set(key, typed.amount);
    // A reply carries all three plans, so one month's writes go out in turn.
    const outcome = await command.send({
      path: kind.path,
      method: kind.method,
      body,
      about: `${body.city} ${body.month}`,
    });
    // Asked again after the wait, since the person may have closed the summary or gone to another
    // month or city.
    const isShown = summary.isOpen() && keyOf(slot) === key;
    const { current, ...change } = outcome.kind === "conflict" ? outcome.reply : {};
    const isAsked = typeof current === "number" && isShown && actor() === author;
    // True writes the person's own amount after all, false leaves the colleague's, and undefined
    // puts the typed text back into the field.
    let isMine: boolean | undefined = false;
    if (isAsked) {
      isMine = await wantsMine(host, moneyText(typed.amount), moneyText(current), changeIn(change), whose);
      // The person has now seen the colleague's amount in the question, so it becomes the base of
      // the repeated write.
      seen.set(key, current);
      // Has to come before the repeated save, which would otherwise take the amount for one
      // already on its way and send nothing.
      if (unconfirmed.get(key) === typed) unconfirmed.delete(key);
      if (isMine && actor() === author) return save(slot, field);
    }
    if (isFailed(outcome) && !isAsked && actor() === author)
      host.toast(outcome.kind === "conflict" ? outcome.message : kind.failure, "error");
    if (outcome.kind === "accepted" && isShown) {
      if (slot === "target") flashSaved(field);
      else host.toast("План декады сохранён", "success");
      // Awaited before the unconfirmed amount is dropped, so that the repaint finds the new data
      // and does not flash the old sum.
      await store.adopt(outcome.reply);
    } else if (isShown) {
      // A write without an answer may have been applied: only the server knows what to show.
      await store.read.reload();
    }
    // A newer write of this slot has put its own object here, and that one must go on being shown.
    if (unconfirmed.get(key) === typed) unconfirmed.delete(key);
    repaint();
    // Text typed during the wait is left alone; only an unchanged field, or one whose conflict was
    // asked about, takes the drawn value.
    if (field.value === text || isAsked) showDrawnValue(field);
    if (isMine === undefined) await typeAgain(field, text);
    // Whoever stays in the field tries again from there.
    if (outcome.kind !== "accepted") rememberShown(field);
  }

  function rememberShown(field: EventTarget | null): void {
    if (!(field instanceof HTMLInputElement) || !field.matches(".decade-plan-input")) return;
    // The default value is what was last drawn, while the current value may already hold the
    // person's typing.
    const shown = readMoney(field.defaultValue);
    if ("amount" in shown && field.dataset.key) seen.set(field.dataset.key, shown.amount);
  }
  // Unlike focus, focusin bubbles, so one listener on the page serves fields that are drawn later,
  // too.
  summary.page.addEventListener("focusin", ({ target: field }) => rememberShown(field), { signal: host.signal });

  function fieldHtml(slot: Slot, tag: string, amount: number, marks: Marks): Html {
    return html`<label class="plan-field"><span>${tag}</span><input class="input decade-plan-input" type="text"
      inputmode="numeric" enterkeyhint="done" autocomplete="off" maxlength="20" placeholder="0" value="${moneyText(amount)}"
      data-key="${keyOf(slot)}"${marksHtml(marks)}><span>${currencySign(host.city.currency())}</span></label>`;
  }

  function planOf(decade: DecadeNumber): number {
    // An unconfirmed amount goes before the read one, even when it is 0, since ?? passes over only
    // null and undefined.
    return unconfirmed.get(keyOf(`${decade}`))?.amount ?? plans.read.data?.[decade] ?? 0;
  }

  function planHtml(decade: DecadeNumber): Html {
    const plan = planOf(decade);
    if (mayEdit())
      return fieldHtml(`${decade}`, "План", plan, { "data-decade": decade, "aria-label": `План декады ${decade}` });
    return html`<span class="plan-field"><span>План</span><b>${plan > 0 ? money(plan) : "—"}</b></span>`;
  }

  function targetFieldHtml(): Html | false {
    const amount = unconfirmed.get(keyOf("target"))?.amount ?? target.read.data?.target ?? 0;
    const marks = { id: "summaryTargetInput", "data-month-target": true, "aria-label": "Цель на месяц" };
    return mayEdit() && fieldHtml("target", "Цель", amount, marks);
  }

  bindActions(host, summary.page, {
    change: {
      "month-target": (_, field) => save("target", field),
      // The comparisons narrow the mark's text to a slot; any other text saves nothing.
      decade: (decade, field) => (decade === "1" || decade === "2" || decade === "3") && save(decade, field),
    },
  });

  return {
    target: () => target.read.data,
    planOf,
    mayEdit,
    planHtml,
    targetFieldHtml,
    loadBeside: (visit) => Promise.all(reads.map((read) => read.load(visit))),
    refresh: (context) => Promise.all(reads.map((read) => read.refresh(context))),
    // Tells of writes that have not been settled, not of a field that merely has the focus.
    isEditing: () => unconfirmed.size > 0,
  };
}
