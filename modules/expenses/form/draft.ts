import type { ExpenseFields, ExpenseKind, ExpenseRecord } from "../../../contracts/expenses";
import type { AppState } from "../../../contracts/state";
import { cityTitleOrCode } from "../../../lib/domain/city";
import { canonCategory, EXPENSE_FIELDS, enteredOf, isSameSpending } from "../../../lib/domain/expenses";
import type { Fields } from "../../../lib/screen/form-fields";
import { AMOUNT_RULES } from "../amount";
import { isHiringExpenseCategory } from "./hiring-category";

/** A new expense as it leaves. Its repeat says the same to the letter. */
export interface SentCreation extends ExpenseFields {
  beside?: readonly string[];
}

export interface CityBook {
  readonly city: string;
  readonly kind: ExpenseKind;
}

/** One opening of the dialog. What is still under way when it closes keeps its own draft, and touches no other. */
export interface Draft extends CityBook {
  /** For a new expense. */
  readonly offeredDate: string;
  /** Stays through every attempt, so that one opening never makes two expenses. */
  clientKey: string;
  /** What an earlier form has left unsaved, where this one begins with it. */
  restored?: ExpenseFields;
  /** The receipts that are surely that one's. Those of an expense that is typed over it are not. */
  restoredFiles: readonly File[];
  /** The record that it corrects, or that it has made. Empty while there is none. */
  editId: string;
  /** The record as the person has last seen it in the form. */
  shown?: ExpenseFields;
  /** The record was made by this opening. */
  isOwn?: boolean;
  /** What was sent and may have been applied. */
  unanswered: SentCreation[];
  /** The equal expenses that the person has been asked about, and means this one to stand beside. */
  beside: readonly string[];
  /** Something of this opening has reached the server. */
  hasWritten?: boolean;
  /** A press of «Сохранить» is not through yet. */
  isSending?: boolean;
  /** As they were picked. */
  files: readonly File[];
  /** The expense is saved, and these could not be attached. The person was told. */
  refusedFiles?: readonly File[];
  /** The server's copies of files that came from the share sheet. */
  readonly stagedIds: Map<File, string>;
}

/** For whoever has several: the form may be open for another one than the top bar names. */
export function namedCity({ cities }: Pick<AppState, "cities">, { city }: Pick<Draft, "city">): string {
  return cities.length > 1 ? cityTitleOrCode(cities, city) : "";
}

/** The expense to which its files belong is there, or may be. */
export function mayHaveArrived({ unanswered, hasWritten }: Draft): boolean {
  return unanswered.length > 0 || hasWritten === true;
}

/** Files that a closed form would lose without a word. */
export function hasFreshFiles({ files, refusedFiles = [] }: Draft): boolean {
  return files.some((file) => !refusedFiles.includes(file));
}

export function readExpenseFields(fields: Fields, { kind }: Draft): ExpenseFields {
  const category = canonCategory(fields.text("category"));
  const isHiring = kind === "ad" && isHiringExpenseCategory(category);
  return {
    amount: fields.money("amount", AMOUNT_RULES),
    date: fields.text("date", "Укажи существующую дату"),
    comment: fields.text("comment"),
    category,
    hiringSourceCode: isHiring ? fields.text("hiringSourceCode") : "",
    hiringCampaign: isHiring ? fields.text("hiringCampaign") : "",
  };
}

/**
 * Those that surely belong to what has left under the draft's key. Where the person may have typed the next expense over
 * it, only they can tell whose the others are.
 */
export function filesOfCreation(draft: Draft, values: ExpenseFields): readonly File[] {
  const { files, restored, restoredFiles, editId, unanswered } = draft;
  const isInDoubt = restored && !editId && unanswered.some((sent) => differs(sent, values));
  return isInDoubt ? files.filter((file) => restoredFiles.includes(file)) : files;
}

export function differs(values: ExpenseFields, record: ExpenseFields): boolean {
  return EXPENSE_FIELDS.some((name) => values[name] !== record[name]);
}

/** What the person has typed, with what the form had shown there. A colleague's correction of another field stays. */
export function correctionOf(values: ExpenseFields, record: ExpenseFields, shown: ExpenseFields) {
  const names = EXPENSE_FIELDS.filter((name) => values[name] !== record[name] && values[name] !== shown[name]);
  const pick = (from: ExpenseFields): Partial<ExpenseFields> =>
    Object.fromEntries(names.map((name) => [name, from[name]]));
  return { changes: pick(values), before: pick(shown), present: pick(record) };
}

/** What the person knows of the record: what the form has shown, and their own saves that have arrived without an answer. */
export function knownOf({ shown, unanswered }: Draft, record: ExpenseFields): ExpenseFields {
  if (!shown) return enteredOf(record);
  const own = EXPENSE_FIELDS.filter((name) => unanswered.some((sent) => sent[name] === record[name]));
  return { ...shown, ...Object.fromEntries(own.map((name) => [name, record[name]])) };
}

/** A correction that comes back, over the record as it is by now: a colleague may have changed what the person has not. */
export function rebased(draft: Draft, item: ExpenseFields): Draft {
  const record = enteredOf(item);
  const { shown = record, restored = record } = draft;
  const { changes, before } = correctionOf(restored, record, shown);
  return { ...draft, shown: { ...record, ...before }, restored: { ...record, ...changes } };
}

/** Of two such records nobody can tell which one is meant. */
export function rejectedTwin(book: readonly ExpenseRecord[], { date, amount }: ExpenseFields) {
  const twins = book.filter((item) => item.approval === "rejected" && item.date === date && item.amount === amount);
  return twins.length === 1 ? twins[0] : undefined;
}

export function unseenTwins(book: readonly ExpenseRecord[], { kind, beside }: Draft, values: ExpenseFields) {
  const entry = { ...values, kind, approval: "pending" } as const;
  return book.filter((item) => isSameSpending(item, entry) && !beside.includes(item.id));
}
