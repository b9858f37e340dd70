// Two people on one record: what one types while a colleague changes it, or takes it away.
import { expect, test, vi } from "vitest";
import { isCanonicallyEqual } from "../../lib/canonical-json";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { at, PATIENTLY, press, ready, textOf, type } from "./hands";
import { type Mounted, saidBy } from "./money-write";

/** The typed field, and another one of the same record, as the server holds them. */
type Held = readonly [field: unknown, other: unknown];

export interface SharedForm {
  /** From a fresh page to the open form. */
  open(server: InProcessServer): Promise<Mounted>;
  /** The field in which the person types `text`; the server then holds `held`. */
  field: string;
  mine: { text: string; held: unknown };
  /** One press of "save". Leave it out for a card that saves by itself when its field is left. */
  save?(): Promise<unknown>;
  /** The press after the colleague's value has been shown, where it asks something; `save` unless said. */
  insist?(): Promise<unknown>;
  held(server: InProcessServer): Held | Promise<Held>;
  /** A colleague changes the same field. `shown` is how the page then says it beside the person's own. */
  same: { change(server: InProcessServer): unknown; held: unknown; shown: string | RegExp };
  /** A colleague changes another field. */
  other: { change(server: InProcessServer): unknown; held: unknown };
  /** A colleague deletes or moves it, and the page says so; or why nobody can. */
  gone: { change(server: InProcessServer): unknown; said: RegExp } | string;
}

export type SharedForms = Readonly<Record<string, SharedForm>>;

const valueIn = (selector: string) => at<HTMLInputElement>(selector)?.value;

function wordsOf(mounted: Mounted): string {
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden tells nobody anything
  return `${saidBy(mounted)} ${document.body.innerText}`.replace(/\s+/g, " ");
}

/** A card that saves by itself does so when the field is left, or a moment after the last key. */
async function enter({ field, mine, save }: SharedForm): Promise<void> {
  if (save) return type(field, mine.text);
  const input = await ready(field);
  input.focus();
  input.dispatchEvent(new Event("beforeinput", { bubbles: true }));
  Object.assign(input, { value: mine.text });
  input.dispatchEvent(new Event("input", { bubbles: true }));
}

async function leave(field: string): Promise<void> {
  at(field)?.dispatchEvent(new Event("change", { bubbles: true }));
  at(field)?.blur();
}

type Prepared = Awaited<ReturnType<typeof prepare>>;

async function prepare(form: SharedForm) {
  const server = startInProcess();
  const mounted = await form.open(server);
  const [field, other] = await form.held(server);
  expect([field, field]).not.toContainEqual(form.mine.held);
  const save = form.save ?? (() => leave(form.field));
  const now = () => form.held(server);
  const holds = Object.assign((...held: Held) => expect.poll(now, PATIENTLY).toEqual(held), { now });
  return { server, mounted, save, holds, field, other };
}

const isAsked = () => at("#confirmDialog[open]") !== null && textOf("#confirmOkBtn") === "Записать моё";

/** Whoever closes the question undecided loses neither text. Answers whether they still have to decide. */
async function closesQuestion(form: SharedForm, { save, holds, other }: Prepared): Promise<boolean> {
  const { field, mine, same } = form;
  at<HTMLDialogElement>("#confirmDialog")?.close();
  // A field that saves itself when it is left has to be left once more.
  const isBack = () => Boolean(form.save) || document.activeElement === at(field);
  await expect.poll(() => [valueIn(field), isBack()], PATIENTLY).toEqual([mine.text, true]);
  await holds(same.held, other);
  await ready(field);
  await save();
  const hasSaved = async () => isCanonicallyEqual(await holds.now(), [mine.held, other]);
  await vi.waitUntil(async () => isAsked() || (await hasSaved()), PATIENTLY);
  return isAsked();
}

/** How often the form's dialog says what the colleague has stored there. */
function timesSaid({ field, same }: SharedForm): number {
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden tells nobody anything
  const words = at(field)?.closest("dialog")?.innerText ?? "";
  return typeof same.held === "string" ? words.split(same.held).length - 1 : 0;
}

async function meetsSameField(form: SharedForm): Promise<void> {
  const prepared = await prepare(form);
  const { server, mounted, save, holds, other } = prepared;
  const { mine, same } = form;
  await enter(form);
  await same.change(server);
  await save();
  await expect.poll(() => wordsOf(mounted), PATIENTLY).toMatch(same.shown);
  expect(valueIn(form.field)).toBe(mine.text);
  await holds(same.held, other);
  expect(timesSaid(form), "the value beside its field is not said again").toBeLessThan(2);
  if (!isAsked() || (await closesQuestion(form, prepared))) await (form.insist ?? save)();
  await holds(mine.held, other);
  // What is decided asks no more.
  await expect.poll(() => at("[data-take-theirs]"), PATIENTLY).toBeNull();
}

const TAKE = "[data-take-theirs], [data-inva-take], [data-dp-server]";

/** Whoever has decided about a refused save is not told for ever that it is unsent. */
async function closes({ field }: SharedForm): Promise<void> {
  const dialog = at(field)?.closest("dialog");
  if (dialog) await press(`#${dialog.id} :is([data-dialog-dismiss], [data-dp-close])`);
  function isClosed(): boolean {
    at("#confirmDialog[open] #confirmOkBtn")?.click();
    return !dialog?.open;
  }
  await vi.waitUntil(isClosed, PATIENTLY);
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries(), PATIENTLY).toEqual([]);
}

async function takesTheirs(form: SharedForm): Promise<void> {
  const { server, mounted, save, holds, other } = await prepare(form);
  await enter(form);
  await form.same.change(server);
  await save();
  await expect.poll(() => wordsOf(mounted), PATIENTLY).toMatch(form.same.shown);
  if (isAsked()) await press("#confirmCancelBtn");
  for (const button of document.querySelectorAll<HTMLElement>(TAKE)) button.click();
  await closes(form);
  await holds(form.same.held, other);
}

async function meetsOtherField(form: SharedForm): Promise<void> {
  const { server, mounted, save, holds } = await prepare(form);
  const { mine, other } = form;
  await enter(form);
  await other.change(server);
  const before = saidBy(mounted);
  await save();
  const wanted = [mine.held, other.held];
  const isSaved = async () => isCanonicallyEqual(await form.held(server), wanted);
  await vi.waitUntil(async () => (await isSaved()) || saidBy(mounted) !== before, PATIENTLY);
  if (!(await isSaved())) await save();
  await holds(mine.held, other.held);
}

async function losesItsRecord(form: SharedForm): Promise<void> {
  if (typeof form.gone === "string") return;
  const { server, mounted, save } = await prepare(form);
  await enter(form);
  await form.gone.change(server);
  await save();
  await expect.poll(() => wordsOf(mounted), PATIENTLY).toMatch(form.gone.said);
  expect(valueIn(form.field)).toBe(form.mine.text);
  at("[data-dp-server]")?.click();
  await closes(form);
}

/** A deletion that asks first, and a colleague who changes the record while the question stands. */
export interface SharedDeletion {
  open(server: InProcessServer): Promise<Mounted>;
  /** Up to the question. */
  ask(): Promise<unknown>;
  change(server: InProcessServer): unknown;
  agree(): Promise<unknown>;
  /** What the person is told. */
  said: RegExp;
  /** What the colleague has stored; nothing once the record is gone. */
  held(server: InProcessServer): unknown;
  theirs: unknown;
}

/** It stays, and goes with the next press: by then it is the colleague's version that the person sees. */
async function deletesAnother(row: SharedDeletion): Promise<void> {
  const server = startInProcess();
  const mounted = await row.open(server);
  await row.ask();
  await row.change(server);
  expect(await row.held(server)).toEqual(row.theirs);
  await row.agree();
  await expect.poll(() => saidBy(mounted), PATIENTLY).toMatch(row.said);
  expect(await row.held(server)).toEqual(row.theirs);
  await mounted.reload();
  await row.ask();
  await row.agree();
  await expect.poll(() => row.held(server), PATIENTLY).toBeUndefined();
}

export function testSharedDeletions(rows: Readonly<Record<string, SharedDeletion>>): void {
  test.each(Object.entries(rows))("%s: a colleague changes it while its deletion is asked about", (_name, row) =>
    deletesAnother(row),
  );
}

export function testSharedForms(forms: SharedForms): void {
  const rows = Object.entries(forms);
  test.each(rows)("%s: a colleague changes the same field", (_name, form) => meetsSameField(form));
  test.each(rows)("%s: a colleague's value is taken", (_name, form) => takesTheirs(form));
  test.each(rows)("%s: a colleague changes another field", (_name, form) => meetsOtherField(form));
  const mortal = rows.filter(([, { gone }]) => typeof gone !== "string");
  if (mortal.length) test.each(mortal)("%s: a colleague takes it away", (_name, form) => losesItsRecord(form));
}
