// A typo is seen as soon as it has been sent, and put right while the save is still on its way. Whatever the form has shown last is
// what the server holds. Forms are found by looking: they are what a press writes the fields of.
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep } from "../../lib/async";
import { topDialog } from "../../lib/dom/modal-dialog";
import { globals } from "../../lib/globals";
import { mountCabinet } from "../../modules/portal/cabinet.fixture";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { ROUTES } from "../../shell/routing/routes";
import { mountScreen } from "../support/mount-screen";
import { ALL_FORMS } from "../support/openers";
import { pressTab } from "./hands";

type Field = HTMLInputElement | HTMLTextAreaElement;

interface Form {
  kind: string;
  button: HTMLButtonElement;
  fields: Field[];
}

const WRITES = { method: "WRITE" };
const BRINGS_FIELDS = new RegExp(ALL_FORMS);
/** It would take away what the next forms need. */
const ENDS = /^(Архив|Забрать|Завершить|Закрыть|Отклонить|Отозвать|Убрать|Удалить)/;
const UNTYPED =
  "[type=checkbox], [type=radio], [type=file], [type=range], [type=color], [type=password], [type=search], [inputmode=search], [data-rudate], [type=month], [type=time], .rudate-edit";
const TYPED = `:is(input:not(${UNTYPED}), textarea):enabled:not([readonly])`;

const isSeen = (element: Element) => element.checkVisibility({ visibilityProperty: true });
const labelOf = (button: Element) => (button.ariaLabel ?? button.textContent).trim();
const bare = (text: string) => text.replace(/[\s\u00a0\u202f]/g, "");
/** Ids and moments have any two digits, too. A share of 40 % is sent as 0.4. */
function carries(body: string, typed: string): boolean {
  const text = bare(typed);
  if (!/^\d+$/.test(text)) return body.includes(text);
  return RegExp(`(":|[",[])(${text}(\\.?0+)?|0\\.${text.replace(/0+$/, "")}0*)["},\\]]`).test(body);
}
const pageShown = () => document.querySelector<HTMLElement>("[data-route-page]:not([hidden])") ?? document.body;
const shownPart = (): Element => topDialog() ?? pageShown();

/** Equal for the same control of another record. */
function kindOf(button: HTMLElement): string {
  const marks = button.getAttributeNames().filter((name) => name.startsWith("data-"));
  return `${button.id} ${marks} ${labelOf(button).split(/\s/)[0]}`;
}

function formsIn(part: Element): Form[] {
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
  return isNumber(field) ? String((Number.parseInt(bare(field.value), 10) || 20) + step) : `Ель ${++texts}`;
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
  for (let tries = 0; tries < 8 && topDialog(); tries++) {
    const yes = document.querySelector<HTMLElement>("#confirmDialog[open] #confirmOkBtn");
    if (yes) yes.click();
    else await userEvent.keyboard("{Escape}");
    await sleep(20);
  }
  for (const dialog of document.querySelectorAll<HTMLDialogElement>("dialog[open]")) dialog.close();
}

/** All is answered, and drawn. */
async function settled(server: InProcessServer): Promise<void> {
  let last = "";
  for (let quiet = 0, looks = 0; quiet < 4 && looks < 200; looks++) {
    await sleep(20);
    const [before, now] = [last, shownPart().textContent];
    last = now;
    const isAnswered = server.switches.requests().every(({ status, struck }) => status || struck);
    const isDrawn = ![...shownPart().querySelectorAll(".skeleton-wrap")].some(isSeen);
    quiet = isAnswered && before === now && isDrawn ? quiet + 1 : 0;
  }
}

/** Answers what is wrong, and nothing at all where the press writes none of the fields. */
async function correctWhileSaving(server: InProcessServer, form: Form): Promise<string | undefined> {
  const { button, fields, kind } = form;
  const field = fields.find(({ inputMode }) => inputMode === "decimal") ?? fields[0];
  if (!field) return undefined;
  const before = server.switches.requests(WRITES).length;
  const writes = () =>
    server.switches
      .requests(WRITES)
      .slice(before)
      .map(({ path, body, status = 0 }) => ({ path, text: bare(JSON.stringify(body)), status }));
  const textsNow = () => fields.map(({ value }) => value).join("|");
  let [typed, sent] = ["", ""];
  let hasPressed = false;
  const carrying = () => writes().find(({ text }) => carries(text, typed));
  let held = server.switches.hold(WRITES);
  /** What a press sends without the text is let through: a day is opened before its first record. */
  function holdText(): void {
    if (carrying() || writes().every(({ status }) => status)) return;
    held.off();
    held = server.switches.hold(WRITES);
  }
  /** Also once its dialog has closed: what the device has taken leaves a moment later. */
  const isAtWork = () =>
    !isSeen(button) ||
    !shownPart().contains(button) ||
    button.matches(":disabled, [aria-busy=true], [aria-busy=true] *") ||
    server.switches.requests().some(({ status, struck }) => !status && !struck);
  const isRefused = () => Boolean(button.form?.querySelector("[data-form-problem]")?.textContent);
  // Some forms want more than one field, and some no more than there is.
  for (const prepare of [() => {}, () => fillEmpty(form), () => enter(field, another(field, -3))]) {
    // What a list offers may still be under way.
    if (isRefused()) await settled(server);
    prepare();
    typed = another(field);
    enter(field, typed);
    await sleep(10);
    // It saves itself, and the button does something else.
    if (carrying()) break;
    hasPressed = true;
    sent = textsNow();
    button.click();
    for (let looks = 0; looks < 30 && !carrying() && !isRefused() && (looks < 5 || isAtWork()); looks++) {
      await sleep(20);
      agree(form);
      holdText();
    }
    if (carrying()) break;
  }
  const first = hasPressed && carrying();
  let shown = field.value;
  const watching = setInterval(() => {
    if (field.isConnected && isSeen(field) && field.value) shown = field.value;
  }, 5);
  // One that is emptied as soon as the device has its text is ready for the next record.
  if (first && isSeen(field) && textsNow() === sent) {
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
  if (!first) return undefined;
  const taken = () => writes().filter(({ path, status }) => path === first.path && status === 200);
  // What waits on the device goes out when the former is through.
  const isHeld = () => taken().length === 0 || carries(taken().at(-1)?.text ?? "", shown);
  const isRight = await vi.waitUntil(isHeld, { timeout: 5000 }).catch(() => false);
  if (!isRight) return `${kind} shows ${shown}, and the server has ${taken().at(-1)?.text}`;
  const isFree = await vi.waitUntil(() => !isSeen(field) || !field.readOnly, { timeout: 5000 }).catch(() => false);
  return isFree ? "" : `${kind} still takes nothing in`;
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

  /** `enter` leads to the part, also back from wherever a button has led. */
  async function look(enter: () => Promise<unknown>): Promise<void> {
    await enter();
    await settled(server);
    const page = pageShown();
    await tryForms();
    for (;;) {
      await closeDialogs();
      if (pageShown() !== page) await enter();
      const opener = [...pageShown().querySelectorAll<HTMLElement>("button:enabled, summary")].find(
        (button) => isSeen(button) && BRINGS_FIELDS.test(labelOf(button)) && !pressed.has(kindOf(button)),
      );
      if (!opener) return;
      pressed.add(kindOf(opener));
      opener.click();
      await settled(server);
      if (pageShown() === page) await tryForms();
    }
  }

  return { verdicts, look };
}

const LONG = { timeout: 600_000 };

test(
  "what a form shows last is what the server holds, though it was corrected while the save was on its way",
  LONG,
  async () => {
    vi.stubGlobal("TarkelEnsureMapAssets", () => new Promise(() => {}));
    const server = startInProcess();
    const { open } = await mountScreen("home", "owner", { server });
    const { verdicts, look } = createTrials(server);
    const tabs = () => [...pageShown().querySelectorAll<HTMLElement>("[role=tab]:not([hidden])")];

    for (const route of Object.keys(ROUTES)) {
      await look(() => open(route));
      for (const place of tabs().keys()) {
        if (tabs()[place]?.ariaSelected === "true") continue;
        await look(async () => {
          if (globals.state.route !== route) await open(route);
          const tab = tabs()[place];
          if (tab?.id && !isSeen(tab)) await pressTab(`#${tab.id}`);
          else tab?.click();
        });
      }
    }
    expect(verdicts.filter(Boolean)).toEqual([]);
    expect(verdicts.length).toBeGreaterThan(20);
  },
);

test("the same in a photographer's cabinet", LONG, async () => {
  const server = startInProcess();
  await mountCabinet("today", "photographer", { server });
  const { verdicts, look } = createTrials(server);
  const tabs = [...document.querySelectorAll<HTMLElement>("[data-portal-tab]:not([hidden])")];
  for (const tab of new Set(tabs.map(({ dataset }) => dataset.portalTab ?? "")))
    await look(() => globals.setPortalTab(tab));
  expect(verdicts.filter(Boolean)).toEqual([]);
  expect(verdicts.length).toBeGreaterThan(2);
});
