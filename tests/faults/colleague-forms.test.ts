// Two people save one tab of the settings, each another field of it, and both fields hold. Tabs, forms and fields are found by
// looking: a form is what stands round a button that says «Сохранить», and a setting what shows again on a new page.
import { expect, test, vi } from "vitest";
import { sleep } from "../../lib/async";
import { type InProcessServer, startInProcess } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { at, PATIENTLY, pressTab } from "./hands";

type Field = HTMLInputElement | HTMLTextAreaElement;

interface Setting {
  tab: string;
  /** The form's place among those of its tab, and the field's in the form. */
  form: number;
  field: number;
  text: string;
  /** What its save has sent. */
  request: { method: string; path: string; body: object };
}

const SAVES = /^Сохранить/;
const TYPED = "input:not([type=checkbox], [type=radio], [type=file], [type=password], [type=search]), textarea";

const tabs = () =>
  [...document.querySelectorAll<HTMLElement>("#settingsPage .settings-tab:not([hidden])")].map(({ id }) => id);

async function openTab(server: InProcessServer, id: string): Promise<HTMLElement> {
  await pressTab(`#${id}`);
  const name = at(`#${id}`)?.dataset.pageTab;
  const pane = () => at(`[data-settings-pane="${name}"]:not([hidden])`);
  const found = await vi.waitUntil(pane, PATIENTLY);
  const answered = () => server.switches.requests().every(({ status, struck }) => status || struck);
  await vi.waitUntil(answered, PATIENTLY);
  await sleep(100);
  return found;
}

/** What has such a button and more than one field. Of equal cards in a list, the first. */
function formsIn(pane: HTMLElement): { fields: Field[]; button: HTMLElement }[] {
  const kinds = new Set<string>();
  return [...pane.querySelectorAll<HTMLButtonElement>("button:enabled:not([hidden])")].flatMap((button) => {
    let place: Element | null = button.form ?? button;
    while (place && !button.form && place !== pane && !place.querySelector(TYPED)) place = place.parentElement;
    const fields = [...(place?.querySelectorAll<Field>(TYPED) ?? [])].filter(({ disabled }) => !disabled);
    const kind = `${place?.getAttribute("id")} ${place?.className}`;
    if (!SAVES.test(button.textContent.trim()) || place === pane || fields.length < 2 || kinds.has(kind)) return [];
    kinds.add(kind);
    return { button, fields };
  });
}

function enter(field: Field, value: string): void {
  field.focus();
  field.value = value;
  for (const type of ["input", "change"]) field.dispatchEvent(new Event(type, { bubbles: true }));
}

const another = (value: string) => (/^\d+$/.test(value) ? String(Number(value) + 1) : `${value}1`);

/** Answers the write that the press has caused, once it is through. */
async function save(server: InProcessServer, button: HTMLElement) {
  const before = server.switches.requests({ method: "WRITE" }).length;
  const next = () => server.switches.requests({ method: "WRITE" })[before];
  button.click();
  // Nothing leaves when the form itself refuses what was typed.
  for (let looks = 0; looks < 25 && !next()?.status; looks++) await sleep(20);
  await vi.waitUntil(() => button.ariaBusy !== "true", PATIENTLY);
  return next();
}

/** The first and the last field of each form that can be saved. */
async function findSettings(server: InProcessServer): Promise<Setting[][]> {
  const found: Setting[][] = [];
  for (const tab of tabs()) {
    const pane = await openTab(server, tab);
    for (const form of formsIn(pane).keys()) {
      const settings: Setting[] = [];
      for (const isLast of [false, true]) {
        const count = formsIn(pane)[form]?.fields.length ?? 0;
        const places = [...Array(count).keys()];
        for (const place of (isLast ? places.reverse() : places).slice(0, 3)) {
          const { button, fields } = formsIn(pane)[form] ?? {};
          const field = fields?.[place];
          if (!field || !button || settings.some((known) => known.field === place)) continue;
          const [old, text] = [field.value, another(field.value)];
          enter(field, text);
          const request = await save(server, button);
          if (request?.status === 200) {
            settings.push({ tab, form, field: place, text, request });
            break;
          }
          enter(field, old);
        }
      }
      if (settings.length === 2) found.push(settings);
    }
  }
  return found;
}

/** Three pages one after another, each through all tabs. */
const LONG = { timeout: 180_000 };

test("two people save another field of the same form, and both hold", LONG, async () => {
  const known = startInProcess();
  await mountScreen("settings", "owner", { server: known });
  const forms = await findSettings(known);
  expect(forms.length).toBeGreaterThan(3);

  const server = startInProcess();
  await mountScreen("settings", "owner", { server });
  const colleague = server.api("owner");
  for (const [theirs, mine] of forms) {
    if (!theirs || !mine) continue;
    const pane = await openTab(server, mine.tab);
    const { method, path, body } = theirs.request;
    expect((await colleague.send(method, path, body)).status).toBe(200);
    const { fields = [], button } = formsIn(pane)[mine.form] ?? {};
    enter(fields[mine.field] as Field, mine.text);
    for (let presses = 0; presses < 2 && button; presses++) if ((await save(server, button))?.status === 200) break;
  }

  await mountScreen("settings", "owner", { server });
  for (const settings of forms)
    for (const { tab, form, field, text } of settings) {
      const pane = await openTab(server, tab);
      expect.soft(formsIn(pane)[form]?.fields[field]?.value, `${tab}, field ${field}`).toBe(text);
    }
});
