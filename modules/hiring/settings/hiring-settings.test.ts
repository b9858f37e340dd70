/*
 * Runs the settings' hiring tab in a browser against a server in the same process. Most cases
 * start from `openTab` and compare what the page shows with the records the server holds. Refused
 * reads, lost replies and the passing of time are set through `server.switches`. The two cases
 * about the tab's visibility mount the screen themselves, because their switch has to be set
 * before the first read.
 */
import { expect, test } from "vitest";
import { page } from "vitest/browser";
import { globals } from "../../../lib/globals";
import { cityByCode } from "../../../server/ground/rights";
import { sourcesOf } from "../../../server/hiring/records";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { find, textOf } from "../../../tests/support/on-page";

const within = (id: string) => page.elementLocator(document.getElementById(id) ?? document.body);
/**
 * The exact name keeps "Отправить" apart from "Отправить тест"; `first` settles it when several
 * rows have a button of the same name.
 */
const press = (name: string, id = "settingsPage") =>
  within(id).getByRole("button", { name, exact: true }).first().click();
const tab = (name: string, place: ReturnType<typeof page.getByRole> | typeof page = page) =>
  place.getByRole("tab", { name, exact: true }).click();
const field = (name: string) => page.getByRole("textbox", { name });

/**
 * Waits until the city's name is drawn, so that no test types into a form still waiting for its
 * settings. `sources` is taken before a test acts and examined afterwards, so it has to be the
 * server's live list and not a copy.
 */
async function openTab() {
  const mounted = await mountScreen("settings", "owner");
  find("#hiringSourcesTabBtn").click();
  await expect.poll(() => textOf("#hiringSmsCityHead")).toContain("Северогорск");
  return { ...mounted, sources: sourcesOf(cityByCode(mounted.server.world, "severogorsk")) };
}

// `undefined` leaves the server's own answer in place; the other rows replace it, under status
// 200. They show that `canEdit` outweighs the role: a manager who is granted it sees the tab, an
// owner who is denied it does not.
test.each([
  ["manager", undefined, false],
  ["manager", true, true],
  ["owner", false, false],
])("the city's catalogue says who has this tab: %s, granted %s", async (login, canEdit, hasTab) => {
  const server = startInProcess();
  const catalogue = { ok: true, city: "severogorsk", sources: [], canEdit };
  if (canEdit !== undefined) server.switches.refuse({ path: "/api/hiring/sources" }, 200, catalogue);
  await mountScreen("settings", login, { server });
  expect(document.getElementById("hiringSourcesTabBtn")?.hidden).toBe(!hasTab);
});

test("the tab comes with the next live refresh when the catalogue could not be read at first", async () => {
  const server = startInProcess();
  // Set before mounting, so the very first read of the catalogue fails and the button starts
  // hidden.
  const fault = server.switches.refuse({ path: "/api/hiring/sources" });
  const { reload } = await mountScreen("settings", "owner", { server });
  const button = document.getElementById("hiringSourcesTabBtn");
  expect(button?.hidden).toBe(true);
  fault.off();
  await reload();
  await expect.poll(() => button?.hidden).toBe(false);
});

test("a source is added once although its answer was lost, and the lead form offers it", async () => {
  const { server, toasts, sources, open } = await openTab();
  await field("Новый источник").fill("Школа № 5");
  // Only the answer is lost, the source itself is added. The second press therefore repeats a
  // request already carried out, and the single record below proves that it was not added twice.
  const lost = server.switches.dropReply({ method: "POST", path: "/api/hiring/sources" });
  await press("Добавить", "hiringSourceCreate");
  await expect.poll(() => textOf("#hiringSourceCreate [data-form-problem]")).toBeTruthy();
  lost.off();
  await press("Добавить", "hiringSourceCreate");
  await expect.poll(() => toasts).toContain("Источник добавлен");
  expect(sources.filter(({ label }) => label === "Школа № 5")).toHaveLength(1);

  await open("leads");
  await globals.openLeadDialog?.();
  await expect.poll(() => textOf("#leadForm")).toContain("Школа № 5");
});

test("a row is saved whole, and what is typed in another stays", async () => {
  const { toasts, sources } = await openTab();
  await expect.element(field("Название источника Avito")).toBeDisabled();
  await field("Название источника Колледж искусств").fill("Колледж");
  // A lone space counts as an empty name. The refusal comes without a request, so its toast is
  // checked without polling.
  await field("Название источника Газета").fill(" ");
  await press("Сохранить", "hiringSourcesList");
  expect(toasts.at(-1)).toBe("Название источника не может быть пустым");
  await field("Название источника Газета").fill("Вестник");
  // The switch and the name go out in one save, and the record must show both.
  document.querySelector<HTMLElement>("[data-hire-source-row=newspaper] .switch")?.click();
  await press("Сохранить", "hiringSourcesList");
  await expect.poll(() => toasts).toContain("Источник обновлён");
  expect(sources.find(({ code }) => code === "newspaper")).toMatchObject({ label: "Вестник", enabled: true });
  // Typed before the other row was saved and never saved itself, so the redrawn list must not take
  // it away.
  await expect.element(field("Название источника Колледж искусств")).toHaveValue("Колледж");
});

test("a test SMS shows in the history and is delivered there, while unsaved input stays", async () => {
  const { server, toasts, reload } = await openTab();
  await field("Имя руководителя").fill("Вера");
  await press("Отправить тест");
  await field("Номер получателя").fill("9001234567");
  await press("Отправить", "hiringSmsTestDialog");
  await expect.poll(() => textOf("#hiringSmsLog")).toMatch(/Тест .*45-67/);
  expect(toasts).toContain("Тест принят МТС · дождись статуса «Доставлено»");
  // Ten seconds on the server's clock are enough for the message to count as delivered at the next
  // reload.
  server.switches.setClock(server.world.now() + 10_000);
  await reload();
  expect(textOf("#hiringSmsLog")).toContain("Доставлено");
  await tab("Города", page.getByRole("tabpanel", { name: "Найм" }));
  await expect.element(field("Имя руководителя")).toHaveValue("Вера");

  // Leaving the tab and coming back loads the pane again; neither the provider's state nor the
  // unsaved name may change by it.
  const provider = textOf("#hiringSmsProvider");
  find("#profileTabBtn").click();
  find("#hiringSourcesTabBtn").click();
  await expect.poll(() => textOf("#hiringSmsProvider")).toBe(provider);
  await expect.element(field("Имя руководителя")).toHaveValue("Вера");
});

test("a city's own text is previewed, guarded against a switch of city, and saved for that city alone", async () => {
  const { toasts } = await openTab();
  await tab("Сообщения");
  const own = field("Подтверждение для выбранного города");
  await own.fill("{имя} {фамилия}, ждём");
  await press("Сохранить", "hiringSmsForm");
  await expect
    .poll(() => textOf("#hiringSmsForm [data-form-problem]"))
    .toMatch(/^Переменной {фамилия} нет. Есть {имя}, /);
  // Counted after substitution: "Анна, Северогорск. " has 19 characters, and 60 letters make 79.
  // One SMS in Cyrillic holds 70, hence two.
  await own.fill(`{имя}, {город}. ${"я".repeat(60)}`);
  expect(textOf("#hiringSmsPreview")).toMatch(/Анна, Северогорск\..* 79 знаков · 2 SMS · сократи текст/);
  // Looks the button up at each call, since the list may have been redrawn in between.
  const chooseNext = () => document.querySelectorAll<HTMLElement>("[data-sms-city]")[1]?.click();
  // This switch meets unsaved text and is cancelled, so the save still goes to the first city.
  // After the save the same switch needs no answer.
  chooseNext();
  await page.getByRole("dialog").getByRole("button", { name: "Отмена" }).click();
  await press("Сохранить", "hiringSmsForm");
  await expect.poll(() => toasts).toContain("Настройки SMS сохранены");
  expect(textOf("#hiringSmsPreview")).toContain("Анна, Северогорск");
  chooseNext();
  await expect.element(own).toHaveValue("");
});
