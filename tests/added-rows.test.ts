// Whoever adds several rows to a form, one after the other, has a field for each and their text in it, though the mouse still lies on
// the button. Such buttons are found by pressing, so a new form is tried here unasked.
import type { Page } from "@playwright/test";
import { sleep } from "../lib/async";
import { expect, test } from "./support/app";
import { routes } from "./support/views";
import { closeDialogs, walk, watchTraffic } from "./support/walk";

/** The form of the goals is one section of another screen. */
const SHUT = ["goals"];
/** No field holds one of these by itself. */
const TEXTS = ["5071", "5072", "5073"];

interface Adder {
  kind: string;
  x: number;
  y: number;
}

/** Runs in the page: unfolds the rest of the open form, and finds the next button that may add something to it. */
function findAdder({ known, wanted }: { known: readonly string[]; wanted?: string }): Adder | undefined {
  const isDialog = document.querySelector("dialog[open]") !== null;
  const form = isDialog ? "dialog[open] :is(form, [role=form])" : "main.screens";
  const folded = "button[aria-expanded=false]:not([aria-haspopup]), details:not([open]) > summary";
  if (!wanted && isDialog)
    for (const fold of document.querySelectorAll<HTMLElement>(`${form} :is(${folded})`)) fold.click();
  for (const button of document.querySelectorAll<HTMLElement>(`${form} button:enabled`)) {
    const label = (button.ariaLabel ?? button.textContent).trim();
    const marks = button.getAttributeNames().filter((name) => name.startsWith("data-") && name !== "data-key");
    const kind = `«${label}» ${marks.join()}`;
    if (wanted ? wanted !== kind : known.includes(kind) || !/^(Добавить|Ещё|Нов)/.test(label)) continue;
    if (!button.checkVisibility({ visibilityProperty: true })) continue;
    button.scrollIntoView({ block: "center", behavior: "instant" });
    const { left, top, width, height } = button.getBoundingClientRect();
    return { kind, x: left + width / 2, y: top + height / 2 };
  }
  return undefined;
}

/** Runs in the page: puts the caret into a field that has come since the last call, unless it is there already. */
function goToNewField(): boolean {
  const known: WeakSet<Element> = Reflect.get(window, "knownFields") ?? new WeakSet();
  const others = "[type=checkbox], [type=radio], [type=file], [type=hidden], [type=search], [type=date], [type=time]";
  const fields = [...document.querySelectorAll<HTMLInputElement>("input, textarea")].filter(
    (field) => !field.matches(others) && field.checkVisibility({ visibilityProperty: true }),
  );
  const fresh = fields.filter((field) => !known.has(field) && !field.disabled && !field.readOnly && !field.value);
  for (const field of fields) known.add(field);
  Object.assign(window, { knownFields: known });
  if (fresh.length && !fresh.some((field) => field === document.activeElement)) fresh[0]?.focus();
  return fresh.length > 0;
}

/** Answers what stands in the fields in place of the texts, or nothing if the button adds no field. */
async function addThree(page: Page, kind: string): Promise<string[] | undefined> {
  const dialogs = await page.locator("dialog[open]").count();
  await page.evaluate(goToNewField);
  for (const [index, text] of TEXTS.entries()) {
    const place = await page.evaluate(findAdder, { known: [], wanted: kind });
    // It has given way to a form of its own.
    if (!place) return undefined;
    await page.mouse.move(place.x, place.y, { steps: 3 });
    await page.mouse.down();
    await page.mouse.up();
    await sleep(250);
    if ((await page.locator("dialog[open]").count()) !== dialogs) return undefined;
    if (!(await page.evaluate(goToNewField)) && index === 0) return undefined;
    await page.keyboard.type(text, { delay: 20 });
  }
  await sleep(250);
  const values = await page
    .locator("input:visible, textarea:visible")
    .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value.replace(/\D/g, "")));
  // What a row says in its head is not said twice.
  return [...new Set(values.filter((value) => value.includes("507")))];
}

const PARTS = 2;

for (let part = 0; part < PARTS; part++) {
  test(`each press that adds a row has a field for its text, ${part + 1} of ${PARTS}`, async ({ app }) => {
    test.slow();
    // What half a form is refused for.
    app.expectError(/status of 4\d\d/);
    const page = await app.open("owner");
    const settled = watchTraffic(page);
    const known: string[] = [];
    const found: string[] = [];
    for (const route of routes.filter((name, index) => index % PARTS === part && !SHUT.includes(name))) {
      await walk(page, route, async (view) => {
        for (;;) {
          const adder = await page.evaluate(findAdder, { known });
          if (!adder) return;
          known.push(adder.kind);
          const isInForm = await page.locator("dialog[open]").count();
          const texts = await addThree(page, adder.kind);
          await settled();
          if (texts) found.push(`${view}: ${adder.kind}`);
          if (texts) expect.soft(texts.sort(), `${view}: ${adder.kind}`).toEqual(TEXTS);
          // Its own form was tried by itself.
          else if (isInForm === 0) await closeDialogs(page);
          if ((await page.locator("body").getAttribute("data-mono-route")) !== route) return;
        }
      });
    }
    // What finds no form proves nothing.
    expect(found.length).toBeGreaterThan(0);
  });
}
