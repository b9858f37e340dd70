/** Corrections typed into a card. What is typed stays on the card until it is saved or refused. */
import type { DangerDecision } from "../../../contracts/dialogs";
import type { ExpenseRecord } from "../../../contracts/expenses";
import { closest } from "../../../lib/dom/dom";
import { textBeforeTyping } from "../../../lib/dom/hands";
import { showDrawnValue } from "../../../lib/dom/patch-fields";
import { canonCategory, expenseName } from "../../../lib/domain/expenses";
import { asRecord, asText, parseJson } from "../../../lib/parse";
import { bindActions } from "../../../lib/screen/actions";
import { type Field, isField } from "../../../lib/screen/form-fields";
import { areHandsFree, handsAreFree } from "../../../lib/screen/free-hands";
import { typeAgain, wantsMine } from "../../../lib/screen/mine-or-theirs";
import { moneyText, readMoney } from "../../../lib/screen/money-field";
import { report } from "../../../lib/screen/outcome";
import { money } from "../../../lib/screen/rail-figures";
import { type Change, changeIn } from "../../../lib/screen/theirs";
import { askBeforeUnload } from "../../../lib/screen/unload";
import { readSession, removeSession, writeSession } from "../../../lib/storage";
import { AMOUNT_RULES } from "../amount";
import type { Book, RecordOf } from "../context";
import { savedRecord, type Writes } from "../writes";

const FIELDS = ["amount", "comment", "category"] as const;

export type Draft = Partial<Pick<ExpenseRecord, (typeof FIELDS)[number]>>;

/** Long enough for the focus to arrive in the next field, and for a click to land where it was aimed. */
const REPAINT_AFTER_LEAVING_MS = 120;

function changesOf({ amount, comment, category }: Draft, record: ExpenseRecord): Draft {
  return {
    ...(amount !== undefined && amount !== record.amount && { amount }),
    ...(comment !== undefined && comment !== record.comment && { comment }),
    ...(category !== undefined && category !== record.category.trim() && { category }),
  };
}

function seenUnder(changes: Draft, { amount, comment, category }: ExpenseRecord): Draft {
  return {
    ...("amount" in changes && { amount }),
    ...("comment" in changes && { comment }),
    ...("category" in changes && { category }),
  };
}

/** The sum that is being typed in this tab. */
const TYPED_SUM = "tarkel:expense-typed-sum";

export function createEdits(book: Book, writes: Writes, recordOf: RecordOf) {
  const { host, page } = book;
  const { signal } = host;
  /** A card has a draft for as long as it is being saved. */
  const drafts = new Map<string, Draft>();
  /** The record as it was when the person came to the field: a colleague's correction may have been read since. */
  let entered: ExpenseRecord | undefined;
  /** The sum that was being typed when another window took the focus. */
  let halfTyped: Field | undefined;
  /** What a reload has cut short. */
  let lost: Record<string, unknown> | undefined = asRecord(parseJson(readSession(TYPED_SUM)));

  function keepSum(event: Event): void {
    const field = closest<HTMLInputElement>(event, '[data-edit="amount"]');
    const record = field && recordOf(field);
    if (!record) return;
    lost = undefined;
    const kept = { id: record.id, over: record.amount, text: field.value, actor: globalThis.TarkelPWA?.actingRef() };
    writeSession(TYPED_SUM, JSON.stringify(kept));
  }

  /** The field has it again, and nothing is saved before it is left. One that a colleague has corrected stays as it is. */
  function bringBack(records: readonly ExpenseRecord[]): void {
    const record = records.find(({ id }) => id === lost?.id);
    if (!record || !lost) return;
    const { over, text, actor } = lost;
    lost = undefined;
    removeSession(TYPED_SUM);
    if (record.amount !== over || actor !== globalThis.TarkelPWA?.actingRef()) return;
    const card = `.expense-card[data-id="${CSS.escape(record.id)}"]`;
    void typeAgain(page.querySelector<HTMLInputElement>(`${card} input[data-edit="amount"]`), asText(text));
  }

  function askWhy(record: ExpenseRecord, after: number): Promise<DangerDecision | null> {
    const detail = `${expenseName(record)}: ${money(record.amount)} → ${money(after)}. После изменения расход снова потребует одобрения.`;
    return host.danger({ title: "Уменьшить расход?", detail, okText: "Уменьшить расход" });
  }

  /**
   * False where nobody else has changed these fields: then they were refused for another reason. Else what the person has
   * not decided on.
   */
  async function choose(changes: Draft, seen: ExpenseRecord, now: ExpenseRecord, by: Change, draft: Draft) {
    const open: Draft = {};
    const moved = FIELDS.filter((name) => name in changes && now[name] !== seen[name]);
    for (const name of moved) {
      const [mine, theirs] = [changes, now].map(({ [name]: value }) =>
        name === "amount" ? money(Number(value)) : value,
      );
      const isMine = await wantsMine(host, String(mine), String(theirs), by, expenseName(seen));
      if (isMine || draft[name] !== changes[name]) continue;
      draft[name] = undefined;
      if (isMine === undefined) Object.assign(open, { [name]: changes[name] });
    }
    return moved.length > 0 && open;
  }

  /** The person knows what they have saved and what a question has shown. All else in `now` may be a colleague's. */
  function learn(seen: ExpenseRecord, changes: Draft, now: ExpenseRecord): ExpenseRecord {
    const known = seenUnder(changes, now);
    if (entered?.id === seen.id) entered = { ...entered, ...known };
    return { ...seen, ...known };
  }

  /** One update at a time. What was typed meanwhile follows in the next, and a refusal drops only what it was about. */
  async function save(shown: ExpenseRecord, draft: Draft): Promise<void> {
    let record = shown;
    let hasSent = false;
    const open: Draft = {};
    for (let changes = changesOf(draft, record); Object.keys(changes).length; changes = changesOf(draft, record)) {
      const { amount = record.amount } = changes;
      // By the time when they can be asked about it, the person may have come back to this sum.
      if (amount < record.amount && !areHandsFree()) {
        await handsAreFree();
        continue;
      }
      const reason = amount < record.amount ? await askWhy(record, amount) : undefined;
      if (reason === null) {
        draft.amount = undefined;
        book.repaint();
        continue;
      }
      hasSent = true;
      const outcome = await writes.update(record, changes, seenUnder(changes, record), reason);
      const now = outcome.kind === "conflict" && savedRecord(outcome.reply, record);
      const undecided = now && (await choose(changes, record, now, changeIn(outcome.reply), draft));
      if (undecided) {
        Object.assign(open, undecided);
        record = learn(record, changes, now);
        continue;
      }
      const reply = outcome.kind === "accepted" ? outcome.reply : {};
      const waitsAgain = asRecord(reply._prev).approval_reset === true;
      record = learn(record, changes, savedRecord(reply, record) ?? record);
      const saved = `Сохранено: ${expenseName(record)}, ${money(record.amount)}`;
      report(host, outcome, waitsAgain ? "Исправлено · расход снова отправлен на одобрение" : saved);
      for (const field of FIELDS) {
        if (draft[field] === changes[field]) draft[field] = undefined;
      }
    }
    drafts.delete(record.id);
    book.repaint();
    if (hasSent) await book.reload();
    for (const [name, text] of Object.entries(open))
      await typeAgain(
        page.querySelector<HTMLInputElement>(`[data-id="${CSS.escape(record.id)}"] input[data-edit="${name}"]`),
        String(text),
      );
  }

  function typedInto(name: string, field: Field): Draft | undefined {
    if (name === "comment") return { comment: field.value.trim() };
    if (name === "category") return { category: canonCategory(field.value) };
    const typed = readMoney(field.value, AMOUNT_RULES);
    if ("amount" in typed) return typed;
    host.toast(typed.problem, "error");
    showDrawnValue(field);
    return undefined;
  }

  /**
   * Half a sum is no correction, and whoever looks it up in another window comes back to the same field. A phone may end
   * the page meanwhile, though, and a whole sum would be lost with it.
   */
  function isHalfTyped(name: string, field: Field): boolean {
    if (name !== "amount" || document.activeElement !== field) return false;
    return !matchMedia("(pointer: coarse)").matches || "problem" in readMoney(field.value, AMOUNT_RULES);
  }

  function commit(name: string, field: Field): unknown {
    halfTyped = isHalfTyped(name, field) ? field : undefined;
    if (halfTyped) return undefined;
    const drawn = recordOf(field);
    const record = drawn && entered?.id === drawn.id ? entered : drawn;
    const typed = record && typedInto(name, field);
    if (!typed) return;
    const running = drafts.get(record.id);
    drafts.set(record.id, Object.assign(running ?? typed, typed));
    book.repaint();
    return running ? undefined : save(record, typed);
  }

  function rewriteAmount(event: FocusEvent, write: (amount: number) => string): void {
    const field = closest<HTMLInputElement>(event, '[data-edit="amount"]');
    const typed = readMoney(field?.value ?? "", AMOUNT_RULES);
    if (field && "amount" in typed && field.value !== write(typed.amount)) field.value = write(typed.amount);
  }

  function onEnter(event: FocusEvent): void {
    const field = closest(event, "[data-edit]");
    if (!field || field !== halfTyped) entered = field ? recordOf(field) : undefined;
    rewriteAmount(event, String);
  }

  function onLeave(event: FocusEvent): void {
    // Another window has the focus: the person comes back to the same field and the same text.
    if (!closest(event, "[data-edit]") || document.activeElement === event.target) return;
    if (halfTyped && halfTyped === event.target) commit("amount", halfTyped);
    if (closest(event, '[data-edit="amount"]')) removeSession(TYPED_SUM);
    rewriteAmount(event, moneyText);
    setTimeout(() => signal.aborted || book.repaint(), REPAINT_AFTER_LEAVING_MS);
  }

  /** Until its field is left, also for another window, only the page has it. */
  function isBeingTyped(): boolean {
    const { activeElement: field } = document;
    if (!field?.matches("[data-edit]") || !isField(field)) return false;
    return ![undefined, field.value].includes(textBeforeTyping(field));
  }

  function onKey(event: KeyboardEvent): void {
    const field = closest(event, "input[data-edit]");
    if (!field || event.key !== "Enter" || event.isComposing) return;
    event.preventDefault();
    field.blur();
  }

  bindActions(host, page, { change: { edit: commit } });
  page.addEventListener("input", keepSum, { signal });
  page.addEventListener("focusin", onEnter, { signal });
  page.addEventListener("focusout", onLeave, { signal });
  page.addEventListener("keydown", onKey, { signal });
  askBeforeUnload(host, isBeingTyped);

  return { draftOf: (id: string) => drafts.get(id), isSaving: () => drafts.size > 0, bringBack };
}
