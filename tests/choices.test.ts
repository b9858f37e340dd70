// What is ticked or chosen stays, whatever is painted around it. Screens, tabs, dialogs, ticks and lists are found by looking.
import { raiseCursor } from "../server/ground/live-cursor";
import { expect, test } from "./support/app";
import { FORMS_AND_CHOICES } from "./support/openers";
import { routes } from "./support/views";
import { lookAway, walk, watchTraffic } from "./support/walk";

/** Its form is one section of another screen. */
const SHUT = ["goals"];

/** What pages write unasked. */
const BY_ITSELF = /presence|user-prefs|team-chat/;

interface Choice {
  address: string;
  /** Equal for the same control of another record. */
  kind: string;
  value: string;
  /** What else can be chosen. */
  other: string;
  isInDialog: boolean;
}

/** Runs in the page. With an address, that control alone, which is changed to the given value. */
function lookForChoices({ wanted = "", value = "" }): Choice[] {
  const dialog = [...document.querySelectorAll("dialog[open]")].at(-1);
  const root = dialog ?? document.querySelector("main.screens, main");
  const found = new Map<string, Choice>();
  for (const control of root?.querySelectorAll<HTMLInputElement | HTMLSelectElement>("[type=checkbox], select") ?? []) {
    if (control.matches(":disabled") || !control.checkVisibility({ visibilityProperty: true })) continue;
    const path: string[] = [];
    for (let place: Element | null = control; place && place !== root; place = place.parentElement)
      for (const mark of place.attributes)
        if (
          place === control ? /^(id|name|value|data-.+)$/.test(mark.name) : /^data-([a-z-]+-)?(key|id)$/.test(mark.name)
        )
          path.push(`${mark.name}=${mark.value}`);
    const address = path.join(" ");
    if ((wanted && wanted !== address) || found.has(address)) continue;
    const isTick = control instanceof HTMLInputElement;
    if (value && isTick) control.click();
    else if (value) {
      control.value = value;
      for (const type of ["input", "change"]) control.dispatchEvent(new Event(type, { bubbles: true }));
    }
    const marks = control.getAttributeNames().filter((name) => name.startsWith("data-"));
    const offered = isTick ? [] : [...control.options].filter((option) => !option.disabled && option.value);
    found.set(address, {
      address,
      kind: [control.form?.getAttribute("id"), control.name.split(" ").at(-1), ...marks].join(" "),
      value: isTick ? String(control.checked) : control.value,
      other: isTick ? String(!control.checked) : (offered.findLast((option) => !option.selected)?.value ?? ""),
      isInDialog: dialog !== undefined,
    });
  }
  return [...found.values()];
}

/** Runs in the page: the people that each list offers, found by the names that the company has. */
function lookForPeople(names: readonly string[]): string[][] {
  const lists = [...document.querySelectorAll("select")].filter((list) => list.checkVisibility());
  return lists.map((list) =>
    [...list.options].flatMap(({ text }) => names.find((name) => text.trim().startsWith(name)) ?? []),
  );
}

/** Runs in the page: somebody types on in the fields beside it, which changes what is drawn from them. */
function typeBeside(): void {
  const root = [...document.querySelectorAll("dialog[open]")].at(-1) ?? document.querySelector("main.screens, main");
  for (const field of root?.querySelectorAll("form input:not([type=checkbox], [type=radio], [type=file])") ?? [])
    if (field.checkVisibility()) field.dispatchEvent(new Event("input", { bubbles: true }));
}

const PARTS = 3;
const BY_NAME = new Intl.Collator("ru").compare;

for (let part = 0; part < PARTS; part++) {
  test(`what is chosen stays chosen, ${part + 1} of ${PARTS}`, async ({ app }) => {
    test.slow();
    app.account("owner").prefs = { "tk:prefs": JSON.stringify({ lessMotion: true }) };
    const page = await app.open("owner");
    const settled = watchTraffic(page);
    const kinds = new Set<string>();
    const names = [
      ...app.world.accounts.map(({ fullName }) => fullName),
      ...app.world.cities.flatMap(({ employees }) => employees.map(({ fullName }) => fullName)),
    ];
    const dialogs = () => page.locator("dialog[open]").count();
    const seen = async (wanted: string) => (await page.evaluate(lookForChoices, { wanted }))[0];

    /** How many different ones: a refused one may be tried again at any time. */
    function writes(): number {
      const own = app.switches.requests({ method: "WRITE" }).filter(({ path }) => !BY_ITSELF.test(path));
      return new Set(own.map(({ path, body }) => path + JSON.stringify(body))).size;
    }

    async function choose(view: string, { address, kind, value, other, isInDialog }: Choice): Promise<void> {
      const opened = await dialogs();
      // The next screens need the world as it is.
      const refusal = app.switches.refuse({ method: "WRITE", login: "owner" }, 422);
      const before = writes();
      await page.evaluate(lookForChoices, { wanted: address, value: other });
      await settled();
      raiseCursor(app.world, null);
      await page.evaluate(typeBeside);
      await page.evaluate(lookAway);
      await settled();
      /** What was sent and refused may go back. So may all where a question or another view has come. */
      async function isKept(): Promise<boolean> {
        const now = await seen(address);
        return !now || now.value === other || writes() > before || (await dialogs()) !== opened;
      }
      await expect.soft.poll(isKept, `${view}: ${kind}`).toBe(true);
      refusal.off();
      if (!isInDialog && value && writes() === before) await page.evaluate(lookForChoices, { wanted: address, value });
    }

    async function visit(view: string): Promise<void> {
      for (const people of await page.evaluate(lookForPeople, names))
        expect.soft(people, `${view}: people are looked for by name`).toEqual(people.toSorted(BY_NAME));
      // One choice may bring the next.
      for (;;) {
        const choices = await page.evaluate(lookForChoices, {});
        const next = choices.find(({ kind, other }) => other && !kinds.has(kind));
        if (!next) return;
        kinds.add(next.kind);
        await choose(view, next);
      }
    }

    for (const route of routes.filter((name, index) => index % PARTS === part && !SHUT.includes(name))) {
      await walk(page, route, visit, FORMS_AND_CHOICES);
      for (const group of await page.locator("main.screens [data-settings-group]:visible").all()) {
        await group.click();
        await walk(page, route, visit, FORMS_AND_CHOICES);
      }
    }
  });
}
