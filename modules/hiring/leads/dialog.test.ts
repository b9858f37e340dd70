/*
 * Drives the lead form in a real browser page against a server running in the same process. Each
 * test mounts the leads screen for a role, types and clicks as a person would, and then checks
 * both what the page says and what the server has stored. Most checks poll, since drafts,
 * catalogues and writes finish in their own time. The tests slow, refuse or hold chosen requests,
 * or take the page offline, to fix the order in which things happen.
 */
import { expect, onTestFinished, test } from "vitest";
import { page } from "vitest/browser";
import { globals } from "../../../lib/globals";
import { archiveCity } from "../../../server/cities/archive.fixture";
import { leadsOf } from "../../../server/hiring/records";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { isReloadAsked } from "../../../tests/support/on-page";
import { act, agreeTo, at, click, enter, storedLeads, textOf, type } from "./leads.fixture";

/**
 * For steps that wait on a write or a draft, which can outlast the default polling time.
 */
const SLOW = { timeout: 20_000 };
const submit = () => click("#leadForm [type=submit]");
const says = (text: string) => expect.poll(() => textOf("#leadForm [data-form-problem]")).toBe(text);

/**
 * Waits for the draft line, so that typing starts in a form that has finished opening.
 */
async function openNew(): Promise<void> {
  click("#addLeadButton");
  await expect.poll(() => textOf("#leadForm [data-hiring-draft-state]")).toContain("Новая запись");
}

test("a recruiter's new lead is checked, warned of its twin, and stored once", async () => {
  const { server, toasts } = await mountScreen("leads", "recruiter");
  await openNew();
  // Phone, link and source are all wrong or missing from the start, yet the form names one problem
  // at a time, in that order.
  type({ name: "Зоя Ким", phone: "12345", chatUrl: "javascript:alert(1)" });
  submit();
  await says("Некорректный номер телефона: нужно 10 или 11 цифр");
  // Typed with an 8 and brackets, it still finds the twin shown as +7 900 556-00-01, so the
  // comparison cannot rest on the typed text.
  type({ phone: "8 (900) 556 00 01" });
  submit();
  await says("Укажите ссылку http:// или https://");
  type({ chatUrl: "" });
  submit();
  await says("Выбери источник кандидата");
  click("#leadForm [data-hire-source-quick-code=aggressive]");
  expect(at("#leadForm [data-hire-recruiter-wrap]")?.hidden).toBe(false);
  // Submitted twice in a row on purpose: the check of the stored leads below expects exactly one
  // record.
  submit();
  submit();
  await agreeTo("Лид с таким телефоном уже есть: Матвей Лисицын · +7 900 556-00-01");
  await expect.poll(() => textOf("#leadsList"), SLOW).toContain("Зоя Ким");
  // On a busy machine the answer may take so long that it is said to be on the phone first.
  await expect.poll(() => toasts.join()).toContain("Лид сохранён");
  expect((await storedLeads(server)).filter(({ name }) => name === "Зоя Ким")).toMatchObject([
    { attribution: { sourceCode: "aggressive" } },
  ]);
  // A stored lead must leave nothing behind in the next new form.
  await openNew();
  expect(at("#leadForm [name=name]")?.value).toBe("");
});

test("what was entered before a name does not pass to the next candidate, and can be brought back", async () => {
  await mountScreen("leads", "recruiter");
  await openNew();
  // Only a comment is entered, so the draft has no name to be listed under and appears as
  // "Незаконченная запись".
  type({ comment: "Просил перезвонить" });
  await expect.poll(() => textOf("#leadForm [data-hiring-draft-state]")).toContain("Черновик сохранён");
  click("#leadForm [data-dialog-dismiss]");
  await expect.poll(() => at("#leadDialog[open]")).toBeNull();
  await openNew();
  // A function rather than a value, because the field is read again after the draft is chosen.
  const comment = () => at("#leadForm [name=comment]")?.value;
  expect(comment()).toBe("");
  await page.getByRole("combobox", { name: "Черновики на телефоне" }).selectOptions("Незаконченная запись");
  await expect.poll(comment).toBe("Просил перезвонить");
});

test("at 400 % a new lead's first field stays in sight", async () => {
  onTestFinished(() => page.viewport(1440, 900));
  // A window of 1280 by 1024 at 400 % has 320 by 256 CSS pixels left.
  await page.viewport(320, 256);
  await mountScreen("leads", "recruiter");
  await openNew();
  const name = at("#leadForm [name=name]") ?? expect.unreachable();
  const isInSight = () => {
    const { left, top, bottom } = name.getBoundingClientRect();
    // Asks which element is really on top at two points, 4 pixels inside the upper and lower
    // edges. A field covered by a header or scrolled out of view fails, though it is still in the
    // document.
    return [top + 4, bottom - 4].every((y) => document.elementFromPoint(left + 20, y) === name);
  };
  expect(document.activeElement).toBe(name);
  await expect.poll(isInSight).toBe(true);
});

test.each([1440, 390])(
  "what comes after a new lead's form has opened moves none of its fields, at %i",
  async (width) => {
    onTestFinished(() => page.viewport(1440, 900));
    await page.viewport(width, 844);
    const { server } = await mountScreen("leads", "recruiter");
    // The catalogue comes a second late, so that it lands after the first measurement.
    server.switches.delay({ path: "/api/hiring/sources" }, 1000);
    // Takes the rounded top of each visible named field; a field that appears later changes the
    // length of the list and fails the comparison too.
    const places = () =>
      [...document.querySelectorAll("#leadForm :is(input, select, textarea)[name]")]
        .filter((field) => field.checkVisibility())
        .map((field) => Math.round(field.getBoundingClientRect().top));
    click("#addLeadButton");
    const slides = at("#leadDialog")?.getAnimations({ subtree: true }) ?? [];
    // The positions are only steady once the opening animation is over. allSettled is used because
    // `finished` rejects when an animation is cancelled.
    await Promise.allSettled(slides.map(({ finished }) => finished));
    const before = places();
    await expect.poll(() => textOf("#leadForm [data-hiring-draft-state]")).toContain("Новая запись");
    expect(places()).toEqual(before);
  },
);

test("a lead for another city waits for that city's catalogue, and is compared with that city's leads", async () => {
  const { server, toasts } = await mountScreen("leads", "owner");
  // A lead of the other city: its phone is used below, so the warning can only come from comparing
  // with that city's list.
  const [known] = await storedLeads(server, "aksai");
  await openNew();
  type({ name: "Ян Рой", sourceCode: "avito" });
  // Set after the first catalogue has been used and before the city changes, so it is the second
  // city's catalogue that fails.
  const outage = server.switches.refuse({ path: "/api/hiring/sources" }, 500);
  type({ city: "aksai" });
  await expect.poll(() => textOf("#leadForm [data-hire-attribution-retry]")).toContain("— повторить");
  // The source chosen from the first city's catalogue must not survive the change, and none can be
  // chosen until the new catalogue is there.
  expect(at("#leadForm [name=sourceCode]")).toMatchObject({ value: "", disabled: true });
  outage.off();
  // The retry loads the catalogue without closing the form; the name typed earlier is still in the
  // lead that is stored at the end.
  click("#leadForm [data-hire-attribution-retry]");
  await expect.poll(() => at("#leadForm [name=sourceCode]")?.disabled).toBe(false);
  type({ sourceCode: "avito", phone: known?.phone ?? "" });
  submit();
  await agreeTo(`Лид с таким телефоном уже есть: ${known?.name}`);
  await expect.poll(async () => (await storedLeads(server, "aksai"))[0]?.name, SLOW).toBe("Ян Рой");
  await expect.poll(() => toasts.at(-1), SLOW).toBe("Лид сохранён: Ян Рой · Аксай");
});

test("no lead is begun in an archived city, which would refuse it after the phone has taken it", async () => {
  const server = startInProcess();
  // Archived before the screen is mounted, so the page starts out in a city that takes no writes.
  await archiveCity(server, "primorsk");
  const { toasts, host } = await mountScreen("leads", "owner", { server, city: "primorsk" });
  click("#addLeadButton");
  await expect.poll(() => toasts.at(-1)).toBe("Город недоступен для записи");
  expect(await host.city.select("severogorsk")).toBe(true);
  await openNew();
  const offered = [...document.querySelectorAll<HTMLOptionElement>("#leadForm [name=city] option")];
  // The archived city is missing from the form's own choice as well, so it cannot be reached from
  // an open form.
  expect(offered.map(({ value }) => value)).toEqual(["severogorsk", "zarechye", "kedrovsk", "aksai"]);
});

test.each([
  ["lead", (city: string) => globals.openLeadDialog?.(undefined, { cityCode: city })],
  ["interview", (city: string) => globals.openInterviewDialog({ cityCode: city })],
])("what is typed for a new %s belongs to the city of its form, not to the screen's", async (kind, open) => {
  await mountScreen("leads", "owner");
  const form = `#${kind}Form`;
  // Opens the form for a city and returns its name and city fields. A restored draft is as good an
  // ending as a new record, since the last loop meets both.
  const openIn = async (city: string) => {
    await open(city);
    await expect
      .poll(() => textOf(`${form} [data-hiring-draft-state]`), SLOW)
      .toMatch(/Новая запись|Черновик восстановлен/);
    return [at(`${form} [name=name]`)?.value, at(`${form} [name=city]`)?.value];
  };
  // Waits until the draft is saved before dismissing, otherwise the reopening might be checked
  // against text not yet kept.
  const close = async () => {
    await expect.poll(() => textOf(`${form} [data-hiring-draft-state]`), SLOW).toContain("Черновик сохранён");
    click(`${form} [data-dialog-dismiss]`);
    await expect.poll(() => at(`#${kind}Dialog[open]`)).toBeNull();
  };
  await openIn("primorsk");
  enter(`${form} [name=name]`, "Ян Рой");
  await close();
  // The name typed for primorsk must not show up here, and the city must be the one asked for.
  expect(await openIn("severogorsk")).toEqual(["", "severogorsk"]);

  // Typed for one city, and then the form is led to another.
  enter(`${form} [name=name]`, "Зоя Ким");
  // The draft follows the city chosen in the form: it is found under aksai afterwards, while
  // severogorsk, where the form was opened, stays empty.
  enter(`${form} [name=city]`, "aksai");
  await close();
  const held = [];
  for (const city of ["severogorsk", "aksai", "primorsk"]) {
    held.push((await openIn(city))[0]);
    click(`${form} [data-dialog-dismiss]`);
  }
  expect(held).toEqual(["", "Зоя Ким", "Ян Рой"]);
});

test("an edit keeps a recruiter who has left, and another source needs a reason", async () => {
  const server = startInProcess();
  const city = server.world.cities[2] ?? expect.unreachable();
  const lead = leadsOf(city).find(({ attribution }) => attribution.recruiterEmployeeId) ?? expect.unreachable();
  const { recruiterEmployeeId } = lead.attribution;
  // Marked as fired before the screen is mounted, so the page never sees this recruiter as active.
  Object.assign(city.employees.find(({ id }) => id === recruiterEmployeeId) ?? {}, { status: "fired" });
  const { toasts } = await mountScreen("leads", "owner", { server, city: city.code });
  act(lead.id, "edit");
  // The catalogue has to be there before a source can be chosen.
  await expect.poll(() => at("#leadForm [name=sourceCode] [value=avito]")).not.toBeNull();
  expect(textOf("#leadForm [name=recruiterEmployeeId] :checked")).toMatch(/ · архив$/);
  // Opening the form and filling it from the record must not count as an unsaved change; typing
  // must.
  expect(isReloadAsked()).toBe(false);
  type({ comment: "После шести", sourceCode: "avito" });
  expect(isReloadAsked()).toBe(true);
  submit();
  await says("Укажи причину исправления атрибуции");
  type({ attributionReason: "Ошиблись" });
  submit();
  await expect.poll(() => toasts).toEqual([`Лид сохранён: ${lead.name}`]);
  // `lead` is the server's own record, so this reads what was stored, including the recruiter who
  // has left.
  expect(lead).toMatchObject({ comment: "После шести", attribution: { sourceCode: "avito", recruiterEmployeeId } });
});

test("an edit made offline does not overwrite a colleague's, and comes back when its card is opened", async () => {
  const { server, setOnline } = await mountScreen("leads", "manager");
  const id = (await storedLeads(server))[0]?.id;
  // Goes offline before the edit, so the form opens from what the page already holds and the save
  // has to wait on the device.
  setOnline(false);
  act(id, "edit");
  type({ comment: "Мой вариант" });
  submit();
  await expect.poll(() => at("#leadDialog[open]")).toBeNull();
  // Written directly to the server while the page is offline, so the waiting edit is based on an
  // older record by the time it is sent.
  await server.api("admin").post("/api/leads", { id, city: "severogorsk", comment: "Вариант коллеги" });
  setOnline(true);
  await expect
    .poll(() => textOf("[data-hiring-pending=leads]"), SLOW)
    .toContain("Ваш вариант сохранён; автоматическая перезапись остановлена.");
  // The conflict leaves the server with the colleague's text; the person's own is kept on the
  // device.
  expect((await storedLeads(server))[0]?.comment).toBe("Вариант коллеги");

  await expect.poll(() => textOf("#leadsList")).toContain("Вариант коллеги");
  act(id, "edit");
  // Both versions are in view: the colleague's beside the field with a button to take it, the
  // person's own in the field.
  await expect.poll(() => textOf("#leadForm .field-theirs")).toContain(": Вариант коллегиВзять");
  expect(at("#leadForm [name=comment]")?.value).toBe("Мой вариант");
  // Saving again after having seen the other version is a decision, and this time it replaces the
  // colleague's text.
  submit();
  await expect.poll(async () => (await storedLeads(server))[0]?.comment, SLOW).toBe("Мой вариант");
  await expect.poll(() => textOf("[data-hiring-pending=leads]")).toBe("");
});

test("a new lead stands in sight from the moment its form closes, and with a quick answer in its list alone", async () => {
  const { server } = await mountScreen("leads", "manager");
  const panel = () => textOf("[data-hiring-pending=leads]") ?? "";
  const seen = new Set<string>();
  // Collects each distinct text of the panel every 5 ms, because a line that flashes up and
  // vanishes would escape a single check at the end.
  const watch = setInterval(() => seen.add(panel()), 5);
  const add = async (name: string, phone: string) => {
    await openNew();
    type({ name, phone, sourceCode: "avito" });
    submit();
    await expect.poll(() => at("#leadDialog[open]"), SLOW).toBeNull();
  };
  await add("Ян Рой", "9005550191");
  await expect.poll(() => textOf("#leadsList"), SLOW).toContain("Ян Рой");
  clearInterval(watch);
  // The empty text alone was seen: with a quick answer the lead goes straight to the list.
  expect([...seen]).toEqual([""]);

  // Holds the answer back, so the lead is neither stored nor refused for as long as the test
  // needs.
  const held = server.switches.hold({ method: "POST", path: "/api/leads" });
  await add("Зоя Ким", "9005550192");
  // One second instead of the long limit, since the lead has to be seen soon after its form
  // closes.
  await expect.poll(panel, { timeout: 1000 }).toContain("Зоя Ким");
  held.off();
  await expect.poll(() => textOf("#leadsList"), SLOW).toContain("Зоя Ким");
  // Once the answer is in, the lead stands in the list only, not in both places.
  await expect.poll(panel, SLOW).toBe("");
});
