/*
 * Drives the offline form in a browser, from its opening to what the server or a later form then
 * holds. Both tests store the list of assignees by requesting it while online, because the form
 * takes its people from that saved copy. Loading, storing and sending finish in their own time, so
 * the texts on the page are awaited, not read once.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { TaskListReply } from "../../../contracts/tasks";
import { globals } from "../../../lib/globals";
import { ASSIGNEES } from "../../../lib/screen/task-assignees";
import { mountScreen } from "../../../tests/support/mount-screen";

const one = <Found extends Element>(selector: string) =>
  vi.waitUntil(() => document.querySelector<Found>(`#offlineTaskDialog ${selector}`));
const state = () => document.getElementById("offlineTaskState")?.textContent;

async function openOffline() {
  const mounted = await mountScreen("tasks.offline-task", "manager");
  const { host, setOnline } = mounted;
  const { profile } = host.state;
  if (!profile) throw new Error("Nobody is signed in");
  const open = () => globals.openOfflineTask?.({ profile, city: host.city.code() });
  return { ...mounted, open, setOnline };
}

test("without a network a task is made from the saved list of people, and arrives once", async () => {
  const { server, host, open, setOnline } = await openOffline();
  await open();
  await vi.waitFor(() =>
    expect(state()).toBe("Каталог исполнителей не сохранён. Сначала откройте задачи с интернетом"),
  );
  await host.transport.request(ASSIGNEES);
  // The reply may arrive before its copy is stored, and a form opened too soon would find no
  // catalogue.
  await vi.waitUntil(() => globalThis.TarkelOfflineReads?.getSaved(ASSIGNEES));
  setOnline(false);
  await open();
  const submit = await one<HTMLButtonElement>("#offlineTaskSubmit");
  await vi.waitFor(() => expect(submit.disabled).toBe(false));

  await userEvent.fill(await one("[name=title]"), "Без сети");
  await userEvent.fill(await one("[name=checklist]"), "раз\n\nдва\n");
  // Setting the value fires no event; the draft learns of the date through the change that the
  // next click on a person causes.
  (await one<HTMLInputElement>("[name=due_date]")).value = "2026-08-01";
  (await one<HTMLInputElement>("[name=assignees]")).click();
  submit.click();
  await vi.waitFor(() => expect(state()).toBe("Сохранено на телефоне, ожидает отправки"));
  expect([submit.disabled, (await one<HTMLFieldSetElement>("#offlineTaskFields")).disabled]).toEqual([true, true]);

  setOnline(true);
  await vi.waitFor(() => expect(state()).toBe("Сохранено на сервере"));
  const { tasks } = (await server.api("manager").get<TaskListReply>("/api/tasks")).body;
  // The expected array has one element, so a second task with this title would fail the test. Four
  // lines were typed, two of them empty, and two items arrive.
  expect(tasks.filter(({ title }) => title === "Без сети")).toMatchObject([
    { checklist: [{ text: "раз" }, { text: "два" }] },
  ]);
});

test("a form whose account or city has changed locks itself, and its draft waits for the next one", async () => {
  const { host, open } = await openOffline();
  await host.transport.request(ASSIGNEES);
  await vi.waitUntil(() => globalThis.TarkelOfflineReads?.getSaved(ASSIGNEES));
  await open();
  await vi.waitFor(async () => expect((await one<HTMLButtonElement>("#offlineTaskSubmit")).disabled).toBe(false));
  await userEvent.fill(await one("[name=title]"), "Черновик");
  // The title must be stored before the city changes, as a form that is no longer current saves no
  // further input.
  await vi.waitFor(async () =>
    expect((await one(".task-drafts [role=status]")).textContent).toContain("сохранены на телефоне"),
  );
  const city = host.state.summaryCity;
  host.state.summaryCity = "elsewhere";
  await vi.waitFor(() => expect(state()).toContain("Аккаунт или город изменился"));
  expect((await one<HTMLFieldSetElement>("#offlineTaskFields")).disabled).toBe(true);

  host.state.summaryCity = city;
  // Putting the city back does not revive the ended form. A new opening has to find the draft, and
  // brings it back unasked because it has a title.
  await open();
  await vi.waitFor(async () => expect((await one<HTMLInputElement>("[name=title]")).value).toBe("Черновик"));
});
