// Saving and deleting a shift from its editor.
import type { DangerDecision } from "../../../contracts/dialogs";
import { paintText } from "../../../lib/dom/paint";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { bindActions } from "../../../lib/screen/actions";
import { isFailed, type Outcome, report } from "../../../lib/screen/outcome";
import { newChecksQuestion, whyLowered } from "../../../lib/screen/shift-question";
import { withSum } from "../../../lib/text";
import type { Region } from "../context";
import { money } from "../format";
import { checksSinceTyped } from "../workday/checks-meanwhile";
import { readShift, shiftTexts } from "../workday/shift-fields";
import type { ListedShift } from "../workday/shift-list";
import { readAmount } from "./amount";
import { openedDay } from "./day";
import { onSubmit } from "./form";
import { createOwnerQuestions } from "./shift-owner";
import { type RegionWrite, UNCONFIRMED } from "./write";

const PATH = "/api/work-day/shift";

/** What the person has said before a save that goes out anew. */
interface Answers {
  decision?: DangerDecision;
  isSumMeant: boolean;
  /** How many checks it was about, if they go to somebody else. */
  checkCount: number;
}

export function bindShiftSaves(region: Region, write: RegionWrite): void {
  const { host, drafts, shifts, staff, people } = region;
  const { settlePerson, settleOwner } = createOwnerQuestions(region);

  function currencyOf(code: string): string | undefined {
    return region.month()?.regional.workdays?.find(({ city }) => city === code)?.currencyCode;
  }

  /** Nothing when the person declines. */
  async function reasonToLower({ city, shift }: ListedShift, revenue: number): Promise<DangerDecision | null> {
    const reason = whyLowered(shift.checks_in_question, revenue);
    if (reason) return { reason, proof: null };
    const amount = (value: number) => money(value, currencyOf(city));
    return host.danger({
      title: "Уменьшить сбор выхода?",
      detail: `${shift.employee_name || "Выход"}: ${amount(shift.revenue)} → ${amount(revenue)}. Причина сохранится в истории.`,
      okText: "Уменьшить сбор",
    });
  }

  /** What has come since the takings were typed, unless a colleague has changed something that is typed, too. */
  function checksInQuestion(key: string) {
    const listed = shifts.find(key);
    const isAlone = Object.keys(drafts.read(key)?.theirs ?? {}).every((name) => name === "revenue");
    return listed && isAlone ? checksSinceTyped(region, listed) : undefined;
  }

  /** Also in a field that has the focus, as after Enter: it would keep the sum that was typed. */
  function showTakings(key: string, takings: string): void {
    drafts.type(key, "revenue", takings);
    region.repaint();
    const field = region.root.querySelector<HTMLInputElement>(`[data-draft="${key}"] [name=revenue]`);
    if (field) showDrawnValue(field);
  }

  /** Whether the typed takings hold the checks that have come meanwhile. */
  async function settleChecks(key: string): Promise<"unasked" | "said" | "unsaid"> {
    const [listed, checks] = [shifts.find(key), checksInQuestion(key)];
    if (!listed || !checks) return "unasked";
    const { city, shift } = listed;
    const typed = readAmount(drafts.read(key)?.values.revenue ?? "", "Сбор", { isOptional: true });
    const amount = (value: number) => money(value, currencyOf(city));
    const { news, question, held, apart, together } = newChecksQuestion(checks, typed, amount);
    let isApart = false;
    const isHeld = await host.confirm(`${news} ${question}\n${shift.employee_name || "Выход"}`, {
      okLabel: held,
      cancelLabel: apart,
      changesNothing: true,
      declined() {
        isApart = true;
      },
    });
    if (!isHeld && !isApart) return "unsaid";
    // With one more check it is another question.
    if (shifts.find(key)?.shift.revision !== shift.revision) return settleChecks(key);
    if (isApart) showTakings(key, String(together));
    drafts.noteShown(key);
    return "said";
  }

  /** With what a success is told by. */
  async function send(key: string, repeated?: Answers): Promise<[Outcome, string] | undefined> {
    const listed = shifts.find(key);
    if (!listed) return;
    const { city, date, shift } = listed;
    if (staff.isLoading(city)) throw new Error("Подожди загрузки списка стажёров");
    if (staff.isMissing(city)) await staff.load(city);
    // The list may have come after the name was typed.
    people.follow(key);
    if (!(await settlePerson(key))) return;
    const checks = await settleChecks(key);
    const form = drafts.read(key);
    if (!form || checks === "unsaid") return;
    const fields = readShift(form.values, shift, staff.of(city));
    const isSettled = repeated?.checkCount === shift.check_count;
    const owner = isSettled ? key : await settleOwner(listed, form, fields);
    if (owner !== key) return owner ? send(owner) : undefined;
    const day = await openedDay(region, city, date);
    // Takings that a colleague has changed are a conflict first. Only who has seen it is asked about lowering them.
    const isLowered = shift.id !== "" && !form.isOvertaken && fields.revenue < shift.revenue;
    const decision = repeated?.decision ?? (isLowered ? await reasonToLower(listed, fields.revenue) : undefined);
    if (decision === null) return;

    // Sent unchanged, it would say that the checks which were added to a typed sum are not in it.
    const isSumMeant =
      !shift.id || form.typed.includes("revenue") || checks === "said" || repeated?.isSumMeant === true;
    const body = {
      business_day_id: day.id,
      city,
      date,
      client_key: shift.client_key,
      ...(shift.id && { id: shift.id }),
      beside: listed.beside,
      ...(form.revision !== "" && { expected_revision: form.revision }),
      ...fields,
      revenue: isSumMeant ? fields.revenue : undefined,
      ...decision,
    };
    drafts.sending(key, form, shiftTexts({ ...shift, ...fields }));
    const outcome = await write({ path: PATH, body, about: key });
    const hasAnother = outcome.kind === "conflict" && outcome.reply.shift_id !== undefined;
    if (hasAnother) shifts.tellOfAnother(key);
    const now = drafts.read(key);
    // A check has arrived meanwhile, or a colleague has changed what nobody types here: nothing is overwritten.
    const isHarmless = now && now.revision !== form.revision && !now.isOvertaken && !repeated;
    if (outcome.kind === "conflict" && !hasAnother && (isHarmless || checksInQuestion(key)))
      return send(key, { decision, isSumMeant, checkCount: shift.check_count });
    drafts.settle(key, outcome.kind);
    const sum = money(Math.round(fields.revenue), currencyOf(city));
    return [outcome, withSum("Выход сохранён", fields.employee_name, sum)];
  }

  async function save({ dataset }: HTMLFormElement): Promise<void> {
    if (!region.isConfirmed()) throw new Error(UNCONFIRMED);
    const [outcome, done] = (await send(dataset.draft ?? "")) ?? [];
    region.repaint();
    if (outcome && isFailed(outcome)) throw new Error(outcome.message);
    if (outcome) report(host, outcome, done);
  }

  /** The answer to what is asked under the shift's line. A total that is typed in its form gives way to it. */
  async function answerTakings(takings: string, button: HTMLElement): Promise<void> {
    const key = button.closest<HTMLElement>(".region-editor")?.dataset.key ?? "";
    const listed = shifts.find(key);
    if (!listed) return;
    const { city, date, shift } = listed;
    const revenue = Number(takings);
    const decision = revenue < shift.revenue && (await reasonToLower(listed, revenue));
    if (decision === null) return;
    const body = { city, date, id: shift.id, expected_revision: shift.revision, revenue, ...decision };
    const outcome = await write({ path: PATH, body, control: button });
    if (!isFailed(outcome)) drafts.release(key, "revenue");
    region.repaint();
    report(host, outcome, withSum("Выход сохранён", shift.employee_name, money(revenue, currencyOf(city))));
  }

  async function isDeleted(key: string, asked: ListedShift, button: HTMLElement): Promise<boolean> {
    const { city } = asked;
    let { shift } = asked;
    let isDone = false;
    const question = () => ({
      title: shift.employee_name ? `Удалить выход «${shift.employee_name}»?` : "Удалить выход?",
      detail: "Выход исчезнет из рабочего дня. Причина и снимок выхода сохранятся в истории и Центре расхождений.",
    });
    await host.danger({
      ...question(),
      okText: "Удалить выход",
      async send(decision) {
        const { id, revenue, bonus, employee_name: name } = shift;
        const path = `${PATH}/${encodeURIComponent(id)}/cancel`;
        const body = { ...decision, expected_revenue: revenue, expected_bonus: bonus, expected_names: [name] };
        const done = withSum("Выход удалён", name, money(revenue, currencyOf(city)));
        isDone = report(host, await write({ path, body, control: button }), done);
        // By now as a colleague has left it, if that was the reason.
        const present = shifts.find(key);
        if (isDone || !present) return true;
        ({ shift } = present);
        return question();
      },
    });
    return isDone;
  }

  async function remove(key: string, button: HTMLElement): Promise<void> {
    const listed = shifts.find(key);
    if (!listed) return;
    if (listed.shift.id && !(await isDeleted(key, listed, button))) return;
    shifts.remove(key);
    region.repaint();
  }

  bindActions(host, region.root, { click: { "reg-shift-delete": remove, "workday-set-takings": answerTakings } });
  onSubmit(region, "form[data-reg-shift-form]", save, (form, message) =>
    paintText(form.querySelector("[data-save-state]"), message),
  );
}
