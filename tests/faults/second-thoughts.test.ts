// A typo is seen as soon as it has been sent, and put right while the save is still on its way. Whatever the form has shown last is
// what the server holds. Forms are found by looking: they are what a press writes the fields of.
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep } from "../../lib/async";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { ROUTES } from "../../shell/routing/routes";
import { mountScreen } from "../support/mount-screen";
import { mountCabinet } from "../../modules/portal/cabinet.fixture";
import { pressTab } from "./hands";

type Field = HTMLInputElement | HTMLTextAreaElement;

interface Form {
  kind: string;
  button: HTMLButtonElement;
  fields: Field[];
}

const WRITES = { method: "WRITE" };
/** What a button says that brings fields. */
const BRINGS_FIELDS =
  /^(Добавить|Внести|Выдать|Выплатить|Документ|Записать|Заметка|Изменить|Исправить|Назначить|Настроить|Нов|Отчёт|Передать|Перенести|Переместить|Поручить|Правка|Разделить|Редактировать|Создать|Шаблон)/;
/** It would take away what the next forms need. */
const ENDS = /^(Архив|Завершить|Закрыть|Отклонить|Отозвать|Убрать|Удалить)/;
const UNTYPED =
  "[type=checkbox], [type=radio], [type=file], [type=range], [type=color], [type=password], [type=search], [inputmode=search], [type=date], [type=month], [type=time], .rudate-edit";
const TYPED = `:is(input:not(${UNTYPED}), textarea):enabled:not([readonly])`;

const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true });
const labelOf = (button: Element) => (button.ariaLabel ?? button.textContent).trim();
const bare = (text: string) => text.replace(/[\s\u00a0\u202f]/g, "");
const openDialogs = () => [...document.querySelectorAll<HTMLDialogElement>("dialog[open]")];
const shownPart = () =>
  openDialogs().at(-1) ?? document.querySelector<HTMLElement>("[data-route-page]:not([hidden])") ?? document.body;

/** Equal for the same control of another record. */
function kindOf(button: HTMLElement): string {
  const marks = button.getAttributeNames().filter((name) => name.startsWith("data-"));
  return `${button.id} ${marks} ${labelOf(button).split(/\s/)[0]}`;
}

function formsIn(part: HTMLElement): Form[] {
  return [...part.querySelectorAll<HTMLButtonElement>("button:enabled")].flatMap((button) => {
    const form = button.type === "submit" ? button.form : undefined;
    if (!isSeen(button) || ENDS.test(labelOf(button)) || (!form && !("requiresWrite" in button.dataset))) return [];
    let place: Element | null = button;
    while (!form && place && !place.querySelector(TYPED)) place = place.parentElement;
    const controls = form ? [...form.elements] : [...(place?.querySelectorAll(TYPED) ?? [])];
    const fields = controls.filter((each): each is Field => each.matches(TYPED) && isSeen(each));
    if (!fields.length || place === part) return [];
    return [{ kind: `${form?.getAttribute("id")} ${form?.className} ${kindOf(button)}`, button, fields }];
  });
}

const isNumber = ({ type, inputMode, value }: Field) =>
  type === "number" || ["numeric", "decimal"].includes(inputMode) || /^\d+$/.test(bare(value));

let texts = 0;

function another(field: Field, step = 1): string {
  return isNumber(field) ? String((Number.parseInt(bare(field.value), 10) || 20) + step) : `ель${++texts}`;
}

function enter(field: Element, value: string): void {
  Object.assign(field, { value });
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}

function fillEmpty({ button, fields }: Form): void {
  for (const field of fields.filter(({ value, type }) => !value && type !== "url"))
    enter(field, field.type === "tel" ? "+7 999 123-45-67" : another(field));
  for (const list of button.form?.querySelectorAll("select:enabled") ?? []) {
    const choice = list instanceof HTMLSelectElement && !list.value && [...list.options].find(({ value }) => value);
    if (choice) enter(list, choice.value);
  }
}

/** Says yes to what is asked before a write leaves. */
function agree(form: Form): void {
  const question = shownPart();
  if (question.contains(form.button)) return;
  question.querySelector<HTMLElement>("#confirmOkBtn")?.click();
  const reason = question.querySelector(".danger-action-form textarea");
  if (!reason) return;
  enter(reason, "Проверка");
  question.querySelector<HTMLElement>("[type=submit]")?.click();
}

async function closeDialogs(): Promise<void> {
  for (let tries = 0; tries < 8 && openDialogs().length; tries++) {
    const yes = document.querySelector<HTMLElement>("#confirmDialog[open] #confirmOkBtn");
    if (yes) yes.click();
    else await userEvent.keyboard("{Escape}");
    await sleep(20);
  }
  for (const dialog of openDialogs()) dialog.close();
}

/** All is answered, and drawn. */
async function settled(server: InProcessServer): Promise<void> {
  let last = "";
  for (let quiet = 0, looks = 0; quiet < 4 && looks < 200; looks++) {
    await sleep(20);
    const [before, now] = [last, shownPart().textContent];
    last = now;
    const isAnswered = server.switches.requests().every(({ status, struck }) => status || struck);
    quiet = isAnswered && before === now && !shownPart().querySelector(".skeleton-wrap") ? quiet + 1 : 0;
  }
}

/** Answers what is wrong, and nothing at all where the press writes none of the fields. */
async function correctWhileSaving(server: InProcessServer, form: Form): Promise<string | undefined> {
  const { button, fields, kind } = form;
  const field = fields.find(isNumber) ?? fields[0];
  if (!field) return undefined;
  const before = server.switches.requests(WRITES).length;
  const writes = () =>
    server.switches
      .requests(WRITES)
      .slice(before)
      .map(({ path, body, status = 0 }) => ({ path, text: bare(JSON.stringify(body)), status }));
  let typed = "";
  let hasPressed = false;
  const held = server.switches.hold(WRITES);
  // Some forms want more than one field, and some no more than there is.
  for (const prepare of [() => {}, () => fillEmpty(form), () => enter(field, another(field, -3))]) {
    prepare();
    typed = another(field);
    enter(field, typed);
    await sleep(10);
    // It saves itself, and the button does something else.
    if (writes().length) break;
    hasPressed = true;
    button.click();
    const isRefused = () => button.form?.querySelector("[data-form-problem]")?.textContent;
    for (let looks = 0; looks < 30 && !writes().length && !isRefused(); looks++) {
      await sleep(20);
      agree(form);
    }
    if (writes().length) break;
  }
  const first = hasPressed && writes().find(({ text }) => text.includes(bare(typed)));
  let shown = field.value;
  const watching = setInterval(() => {
    if (field.isConnected && isSeen(field) && field.value) shown = field.value;
  }, 5);
  // One that is emptied as soon as the device has its text is ready for the next record.
  if (first && isSeen(field) && bare(field.value) === bare(typed)) {
    field.focus();
    field.select();
    await userEvent.keyboard(another(field));
    field.blur();
    if (isSeen(button)) button.click();
  }
  await sleep(30);
  held.off();
  for (let looks = 0; looks < 5; looks++) {
    await sleep(15);
    agree(form);
  }
  await settled(server);
  clearInterval(watching);
  console.log(first ? "tried" : "   -", kind, labelOf(button), typed, shown, JSON.stringify(writes()).slice(0, 200), button.form?.querySelector("[data-form-problem]")?.textContent);
  if (!first) return undefined;
  const last = writes().findLast(({ path, status }) => path === first.path && status === 200)?.text;
  return !last || last.includes(bare(shown)) ? "" : `${kind} shows ${shown}, and the server has ${last}`;
}

/** Goes through whatever the part of the app holds, and answers what became of each form. */
function createTrials(server: InProcessServer) {
  const known = new Set<string>();
  const pressed = new Set<string>();
  const verdicts: string[] = [];

  async function tryForms(): Promise<void> {
    for (;;) {
      const form = formsIn(shownPart()).find(({ kind }) => !known.has(kind));
      if (!form) return;
      known.add(form.kind);
      const verdict = await correctWhileSaving(server, form);
      if (verdict !== undefined) verdicts.push(verdict);
      if (!isSeen(form.button)) return;
    }
  }

  async function look(): Promise<void> {
    await settled(server);
    await tryForms();
    for (;;) {
      await closeDialogs();
      const opener = [...shownPart().querySelectorAll<HTMLElement>("button:enabled, summary")].find(
        (button) => isSeen(button) && BRINGS_FIELDS.test(labelOf(button)) && !pressed.has(kindOf(button)),
      );
      if (!opener) return;
      pressed.add(kindOf(opener));
      opener.click();
      await settled(server);
      await tryForms();
    }
  }

  return { verdicts, look };
}

const LONG = { timeout: 300_000 };

test("what a form shows last is what the server holds, though it was corrected while the save was on its way", LONG, async () => {
  vi.stubGlobal("TarkelEnsureMapAssets", () => new Promise(() => {}));
  const server = startInProcess();
  const { open } = await mountScreen("home", "owner", { server });
  const { verdicts, look } = createTrials(server);
  const tabs = () => [...shownPart().querySelectorAll<HTMLElement>("[role=tab]:not([hidden])")];
  for (const route of Object.keys(ROUTES).filter((r) => /payroll|recruiting|dir$|shifts|posts|today|regional/.test(r))) {
    const t = performance.now();
    await open(route);
    await look();
    for (const place of tabs().keys()) {
      const tab = tabs()[place];
      if (!tab || tab.ariaSelected === "true") continue;
      if (isSeen(tab)) tab.click();
      else if (tab.id) await pressTab(`#${tab.id}`);
      await look();
    }
    console.log("#", route, Math.round(performance.now() - t));
  }
  expect(verdicts.filter(Boolean)).toEqual([]);
  expect(verdicts.length).toBeGreaterThan(20);
});

test("the same in a photographer's cabinet", LONG, async () => {
  const server = startInProcess();
  const { verdicts, look } = createTrials(server);
  for (const tab of ["today", "checks", "photos", "duels", "tasks", "profile"]) {
    await mountCabinet(tab, "photographer", { server });
    await look();
  }
  expect(verdicts.filter(Boolean)).toEqual([]);
  expect(verdicts.length).toBeGreaterThan(2);
});
