// Whoever has just saved a record goes on with it at once. Its buttons are found by looking, and each has to open something, act
// or say why not. One that is only pale for a moment may take its time, but not forget the press.
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { sleep } from "../../lib/async";
import { startInProcess } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";

const RECORDS = "li, tr, article, aside, [data-key]";
const EDITS = /^(Изменить|Открыть)/;
const SOON = { timeout: 15_000, interval: 20 };

const page = () => document.querySelector<HTMLElement>("[data-route-page]:not([hidden])") ?? document.body;
const openDialog = () => [...document.querySelectorAll("dialog[open]")].at(-1);
const labelOf = (button: HTMLElement) => (button.ariaLabel || button.textContent).replace(/\s+/g, " ").trim();
const isEditor = (button: HTMLElement) => EDITS.test(labelOf(button));
const seenIn = <Found extends HTMLElement>(place: ParentNode, selector: string) =>
  [...place.querySelectorAll<Found>(selector)].filter((found) => found.checkVisibility({ visibilityProperty: true }));

/** Its menus are opened, so that what is in them can be seen. */
function buttonsOf(record: Element): HTMLElement[] {
  for (const menu of record.querySelectorAll("details")) menu.open = true;
  return seenIn(record, "button, [role=button]");
}

/** The buttons of the first record on the page that can be changed. */
function recordButtons(): HTMLElement[] {
  const records = seenIn(page(), RECORDS).map(buttonsOf);
  return records.find((buttons) => buttons.length > 1 && buttons.some(isEditor)) ?? [];
}

/** A text that somebody can go on typing, in the form that has just opened. */
function openText(): HTMLInputElement | undefined {
  const fields = seenIn<HTMLInputElement>(openDialog() ?? page(), "form :is(input:not([type]), [type=text], textarea)");
  return fields.find(({ value, readOnly, disabled }) => /\p{L}{3}/u.test(value) && !readOnly && !disabled);
}

async function save(): Promise<void> {
  (await vi.waitUntil(() => recordButtons().find(isEditor), SOON)).click();
  const field = await vi.waitUntil(openText, SOON);
  const text = `${field.value}а`;
  await userEvent.fill(field, text);
  const buttons = seenIn<HTMLElement>(field.closest("dialog") ?? field.form ?? page(), "button");
  buttons.findLast((button) => labelOf(button).startsWith("Сохранить"))?.click();
  await vi.waitUntil(() => !field.checkVisibility() || field.value !== text, SOON);
}

async function closeAll(): Promise<void> {
  while (openDialog()) {
    const discard = document.querySelector<HTMLElement>("#confirmDialog[open] #confirmOkBtn");
    if (discard && openDialog()?.textContent?.includes("без сохранения")) discard.click();
    else await userEvent.keyboard("{Escape}");
    await sleep(50);
  }
}

test.each(["tasks", "posts", "settings"])(
  "a record of %s takes every press right after a save",
  async (route) => {
    const server = startInProcess();
    const { toasts } = await mountScreen(route, "manager", { server });
    if (route === "settings")
      seenIn(page(), "[role=tab]")
        .find((tab) => labelOf(tab) === "Напоминания")
        ?.click();
    await vi.waitUntil(() => recordButtons().length, SOON);
    const writes = () => server.switches.requests({ path: /^\/api\// }).filter(({ method }) => method !== "GET");
    const heard = () => [
      ...toasts.map((text, place) => [place, text]),
      ...writes().map(({ path }, place) => [place, path]),
    ];

    // What a save tells and sends by itself answers no press.
    await save();
    await sleep(2500);
    const own = new Set(heard().map(([, what]) => what));
    const labels = [...new Set(recordButtons().map(labelOf))];
    const forgotten: string[] = [];
    for (const label of labels) {
      await save();
      const button = recordButtons().find((each) => labelOf(each) === label);
      // That with the record's name, which the save has changed, only shows the record.
      if (!button) continue;
      const before = new Set(heard().map(String));
      button.click();
      const isNews = (each: (string | number)[]) => !before.has(String(each)) && !own.has(String(each[1]));
      const isAnswered = () => openDialog() || openText() || heard().some(isNews);
      if (!(await vi.waitUntil(isAnswered, SOON).catch(() => false))) forgotten.push(label);
      await closeAll();
    }
    expect(labels.length).toBeGreaterThan(1);
    expect(forgotten).toEqual([]);
  },
  120_000,
);
