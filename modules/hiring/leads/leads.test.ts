/*
 * Drives the leads page in a browser against an in-process server and compares what the page shows
 * with what the server has stored. A test mounts the screen in some role, presses and types
 * through the fixture's helpers, and then polls, because writes and repaints finish later. A
 * colleague is played by direct requests in another role, which the page does not notice by
 * itself. The server's switches delay, refuse, hold or drop replies to bring about the awkward
 * moments, and setOnline() does the same for the connection.
 */
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import type { InterviewsReply } from "../../../contracts/hiring";
import { sleep } from "../../../lib/async";
import { startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { isReloadAsked } from "../../../tests/support/on-page";
import { act, agreeTo, all, at, click, enter, storedLeads, textOf, type } from "./leads.fixture";

/**
 * For polls that wait until a write has gone through the queue and its answer has come back.
 */
const SLOW = { timeout: 20_000 };

/**
 * In the order of the page, so the tests can compare sorting as well as membership.
 */
const shownIds = () => all("#leadsList article").map(({ dataset }) => dataset.leadId);
const pager = () => textOf("#leadsList .pager .note");
const selectOf = (id: string | undefined) => `[data-lead-status-select="${id}"]`;

test("a reload keeps the page; a filter and a search start at the first, and the queue goes by callback time", async () => {
  const { server, reload } = await mountScreen("leads", "manager");
  click("#leadsList [data-page-key=next]");
  await reload();
  // With 40 leads to a page, 45 leave five for the second.
  expect(pager()).toBe("41–45 из 45 · Страница 2 из 2");
  enter("#leadsSort", "name");
  expect(pager()).toBe("1–40 из 45 · Страница 1 из 2");

  click("#leadFilters [data-lead-filter=callback_queue]");
  const leads = await storedLeads(server);
  // A lead without a callback time becomes "none", which sorts after any digit. Equality with the
  // sorted copy therefore means that timed leads come first, and the check of the first entry
  // rules out a list without times.
  const times = shownIds().map((id) => leads.find((lead) => lead.id === id)?.callbackAt ?? "none");
  expect([times.length, times[0] === "none", times]).toEqual([24, false, times.toSorted()]);
  enter("#leadsSearch", "556-00-01");
  await expect.poll(() => shownIds().length).toBe(1);
});

test("the select shows the stored status after a cancelled or refused change", async () => {
  const { server, toasts } = await mountScreen("leads", "owner", { city: "aksai" });
  const id = (await storedLeads(server, "aksai")).find(({ status }) => status === "new")?.id;
  const shown = () => at(selectOf(id))?.value;
  enter(selectOf(id), "callback");
  // Closing the dialog without a time is the cancellation; the select has to fall back to the
  // stored status.
  document.querySelector<HTMLDialogElement>("#callbackAtDialog")?.close();
  await expect.poll(shown).toBe("new");

  // The 422 stands in for a change the server will not take. One message and the old value are
  // expected.
  const refusal = server.switches.refuse({ method: "POST", path: `/api/leads/${id}/status` }, 422);
  enter(selectOf(id), "refused");
  await expect.poll(() => [shown(), toasts.length]).toEqual(["new", 1]);
  // Lifted before the next choice, which uses the same address and has to succeed.
  refusal.off();

  enter(selectOf(id), "callback");
  enter("#callbackAtInput", "2026-07-20T14:30");
  // The form is submitted with a real Enter key from inside its input, not with a click on a
  // button.
  at("#callbackAtForm input")?.focus();
  await userEvent.keyboard("{Enter}");
  await expect.poll(() => textOf(`#leadsList article[data-lead-id="${id}"] .chip`)).toBe("20.07 14:30");
  expect(shown()).toBe("callback");

  act(id, "delete");
  await agreeTo("Удалить лида");
  await expect.poll(shownIds).not.toContain(id);
});

/** Their cards go through the outbox as commands or as edits, and directly. */
const CITIES = ["severogorsk", "primorsk", "zarechye"];
/**
 * Sent with a "T" between date and hour; the server returns it with a space, as the expectations
 * below show.
 */
const AGREED = { status: "callback", callback_at: "2026-07-20T15:00" };

/**
 * Picks a lead that is still new and fails at once if the city has none. `stored` asks the server
 * on each call, and `agree` sets the callback as a colleague would, behind the page's back.
 */
async function openWithNewLead(city: string) {
  const mounted = await mountScreen("leads", "owner", { city });
  const { server } = mounted;
  const lead = (await storedLeads(server, city)).find(({ status }) => status === "new") ?? expect.unreachable();
  const stored = async () => (await storedLeads(server, city)).find(({ id }) => id === lead.id);
  const agree = () => server.api("regional").post(`/api/leads/${lead.id}/status`, AGREED);
  return { ...mounted, lead, stored, agree };
}

test.each(CITIES)(
  "the hour that a colleague has agreed outlives a press on the card as it was, in %s",
  async (city) => {
    const { toasts, lead, stored, agree } = await openWithNewLead(city);
    // Comes before the press, while the page still shows the lead as new. That makes the press one
    // on an outdated card.
    await agree();
    enter(selectOf(lead.id), "no_answer");
    await expect.poll(() => toasts.at(-1), SLOW).toContain("Перезвонить");
    expect(await stored()).toMatchObject({ status: "callback", callbackAt: "2026-07-20 15:00" });
    await expect.poll(() => at(selectOf(lead.id))?.value).toBe("callback");
    // The same press again, now on a card that shows the colleague's hour. This time the person
    // knows what they replace, so it goes through.
    enter(selectOf(lead.id), "no_answer");
    await expect.poll(async () => (await stored())?.status, SLOW).toBe("no_answer");
    // An empty panel shows that nothing of either press is left waiting.
    await expect.poll(() => textOf("[data-hiring-pending=leads]")).toBe("");
  },
);

test.each(CITIES)("so it does when the select was open while the list was read again, in %s", async (city) => {
  const { toasts, reload, lead, stored, agree } = await openWithNewLead(city);
  const select = at(selectOf(lead.id)) ?? expect.unreachable();
  // Focus and pointerdown together imitate a select that the person has opened. The reload then
  // happens around it.
  select.focus();
  select.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  await agree();
  await reload();
  enter(selectOf(lead.id), "no_answer");
  await expect.poll(() => toasts.at(-1), SLOW).toContain("Перезвонить");
  expect((await stored())?.callbackAt).toBe("2026-07-20 15:00");
  // Asks the element taken at the start, so it also shows that the reading did not replace it.
  await expect.poll(() => select.value).toBe("callback");
});

test.each(CITIES)("so it does when the press is corrected before its refusal has come, in %s", async (city) => {
  const { server, toasts, lead, stored, agree } = await openWithNewLead(city);
  await agree();
  // The delay leaves time for the second press before the answer to the first.
  server.switches.delay({ path: /^\/api\/leads/ }, 200);
  enter(selectOf(lead.id), "no_answer");
  enter(selectOf(lead.id), "refused");
  // Neither press counts as saved: both messages name what the colleague has set.
  const refused = expect.stringContaining("Перезвонить");
  await expect.poll(() => toasts, SLOW).toEqual([refused, refused]);
  expect(await stored()).toMatchObject({ status: "callback", callbackAt: "2026-07-20 15:00" });
  await expect.poll(() => at(selectOf(lead.id))?.value).toBe("callback");
});

test.each(CITIES)(
  "a form opened during one's own mark leaves the phone that a colleague has corrected, in %s",
  async (city) => {
    const { server, lead, stored } = await openWithNewLead(city);
    const { id, name, phone, telegram, comment, chatUrl } = lead;
    // `expectedContacts` are the values the colleague's edit claims to start from; only the phone
    // differs in what is sent.
    const [expectedContacts, corrected] = [{ name, phone, telegram, comment }, "+79001112233"];
    const edit = { id, city, name, telegram, comment, chatUrl, expectedChatUrl: chatUrl, expectedContacts };
    // The status is checked so that a failed preparation cannot pass for a kept phone.
    expect((await server.api("regional").post("/api/leads", { ...edit, phone: corrected })).status).toBe(200);
    // Keeps one's own mark under way while the form is opened and filled in.
    server.switches.delay({ path: /^\/api\/leads/ }, 200);
    enter(selectOf(id), "no_answer");
    act(id, "edit");
    // The form still shows the old number, as the page has not read the correction. Saving it
    // unchanged must not write it back.
    await expect.poll(() => at("#leadDialog[open] [name=phone]")?.value).toBe(phone);
    type({ comment: "Перезвонить вечером" });
    click("#leadForm [type=submit]");
    // Either message will do, a saved comment or a reported conflict; what counts is the phone
    // checked next.
    await expect.poll(() => textOf("#leadForm"), SLOW).toMatch(/Изменено: |уже изменена/);
    expect((await stored())?.phone).toBe(corrected);
  },
);

test.each(CITIES)("who corrects their own choice at once is told of no colleague, in %s", async (city) => {
  const { server, toasts, lead, stored } = await openWithNewLead(city);
  const choose = (status: string) => enter(selectOf(lead.id), status);
  const open = () => at(selectOf(lead.id))?.dispatchEvent(new PointerEvent("pointerdown", { bubbles: true }));
  server.switches.delay({ path: /^\/api\/leads/ }, 200);
  open();
  choose("no_answer");
  open();
  await expect.poll(async () => (await stored())?.status, SLOW).toBe("no_answer");
  // Leaves a second for the page to settle, so the next choices do not overlap with the first one.
  await sleep(1000);
  choose("refused");
  open();
  choose("scheduled");
  await expect.poll(async () => (await stored())?.status, SLOW).toBe("scheduled");
  await expect.poll(() => at(selectOf(lead.id))?.value).toBe("scheduled");
  // Three choices give two messages: "refused" was replaced by "scheduled" before it was reported.
  // The exact list also excludes a message about a colleague.
  await expect.poll(() => toasts).toEqual([`${lead.name}: «Не ответил»`, `${lead.name}: «Записан»`]);
});

test("a storage that has failed once holds back no later status of the card", async () => {
  const { server, toasts, setOnline, lead, stored } = await openWithNewLead("severogorsk");
  // A second lead, marked first, shows that the queue worked before the failure.
  const other = (await storedLeads(server)).find(({ id, status }) => status === "new" && id !== lead.id);
  setOnline(false);
  enter(selectOf(other?.id), "no_answer");
  await expect.poll(() => toasts.length).toBe(1);
  // From here each IndexedDB transaction throws, so the next mark cannot be stored and the page
  // has to say so.
  const broken = vi.spyOn(IDBDatabase.prototype, "transaction").mockImplementation(() => {
    throw new DOMException("Internal error", "UnknownError");
  });
  enter(selectOf(lead.id), "no_answer");
  await expect.poll(() => toasts.at(-1)).toContain("Локальное хранилище недоступно");
  broken.mockRestore();
  setOnline(true);
  // The same lead whose mark has just failed: that failure must not block its later one.
  enter(selectOf(lead.id), "refused");
  await expect.poll(async () => (await stored())?.status, SLOW).toBe("refused");
});

test("a chosen status stays in sight on a slow line, though the select keeps the focus", async () => {
  const { lead, stored, server } = await openWithNewLead("severogorsk");
  const select = at(selectOf(lead.id)) ?? expect.unreachable();
  const shown = new Set<string>();
  // Samples the value every 10 ms. No await stands between this and the choice, so the first
  // sample comes after it, and even a short return to "new" would add a second member to the set.
  const watch = setInterval(() => shown.add(select.value), 10);
  server.switches.delay({ path: /^\/api\/leads/ }, 300);
  select.focus();
  enter(selectOf(lead.id), "no_answer");
  await expect.poll(async () => (await stored())?.status, SLOW).toBe("no_answer");
  // Keeps the sampling going past the save, to cover the repaints that follow it.
  await sleep(1000);
  clearInterval(watch);
  expect([...shown]).toEqual(["no_answer"]);
});

test("a call's status goes on over a refused edit of its card, whose text stays to be read", async () => {
  const { server, setOnline } = await mountScreen("leads", "manager");
  const [lead = expect.unreachable()] = await storedLeads(server);
  // Offline, the edit stays in the queue and the dialog closes. The colleague can then change the
  // same comment before it is sent.
  setOnline(false);
  act(lead.id, "edit");
  type({ comment: "Мой вариант" });
  click("#leadForm [type=submit]");
  await expect.poll(() => at("#leadDialog[open]")).toBeNull();
  await server.api("admin").post("/api/leads", { id: lead.id, city: "severogorsk", comment: "Вариант коллеги" });
  setOnline(true);
  const panel = () => textOf("[data-hiring-pending=leads]");
  await expect.poll(panel, SLOW).toContain("автоматическая перезапись остановлена.");
  await expect.poll(() => textOf("#leadsList")).toContain("Вариант коллеги");
  // The refused text is still in the queue at this point. The status has to pass it without taking
  // the old comment along.
  enter(selectOf(lead.id), "no_answer");
  await expect
    .poll(async () => (await storedLeads(server))[0], SLOW)
    .toMatchObject({ status: "no_answer", comment: "Вариант коллеги" });
  // The person's own wording is still there to be copied, though it was not written.
  expect(panel()).toContain("Мой вариант");
});

test("a refused mark outlives a corrected text of its card, and gives way to the next mark", async () => {
  const { server, setOnline } = await mountScreen("leads", "manager");
  const [lead = expect.unreachable()] = await storedLeads(server);
  // The statuses carried by queued entries that have failed. It gives undefined as long as the
  // queue cannot be asked.
  const refused = async () =>
    (await globalThis.TarkelPWA?.queuedEntries())?.flatMap(({ status, body }) =>
      status === "failed" ? [body.status] : [],
    );
  setOnline(false);
  enter(selectOf(lead.id), "refused");
  // Waits until the mark is really in the queue before the colleague's status overtakes it.
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries(), SLOW).toHaveLength(1);
  await server.api("admin").post(`/api/leads/${lead.id}/status`, { status: "no_answer" });
  setOnline(true);
  await expect.poll(refused, SLOW).toEqual(["refused"]);
  await expect.poll(() => at(selectOf(lead.id))?.value, SLOW).toBe("no_answer");
  act(lead.id, "edit");
  type({ comment: "Перезвонит сам" });
  click("#leadForm [type=submit]");
  await expect.poll(async () => (await storedLeads(server))[0]?.comment, SLOW).toBe("Перезвонит сам");
  // The corrected text has been stored, yet the refused mark is still listed: an edit of the text
  // does not settle it.
  expect(await refused()).toEqual(["refused"]);
  await expect.poll(() => at("#leadDialog[open]"), SLOW).toBeNull();
  enter(selectOf(lead.id), "refused");
  await expect.poll(async () => (await storedLeads(server))[0]?.status, SLOW).toBe("refused");
  // The new mark has replaced the failed one, so none is left.
  await expect.poll(refused).toEqual([]);
});

test("a refused edit is over once its form is closed with the colleague's text taken", async () => {
  const { server, setOnline } = await mountScreen("leads", "manager");
  const [lead = expect.unreachable()] = await storedLeads(server);
  const comment = () => at("#leadForm [name=comment]")?.value;
  setOnline(false);
  act(lead.id, "edit");
  type({ comment: "Мой вариант" });
  click("#leadForm [type=submit]");
  await expect.poll(() => at("#leadDialog[open]")).toBeNull();
  await server.api("admin").post("/api/leads", { id: lead.id, city: "severogorsk", comment: "Вариант коллеги" });
  setOnline(true);
  await expect.poll(() => textOf("#leadsList"), SLOW).toContain("Вариант коллеги");
  // The form is opened only after the refusal is known; otherwise there would be nothing to bring
  // back.
  await expect.poll(() => textOf("[data-hiring-pending=leads]"), SLOW).toContain("остановлена.");
  act(lead.id, "edit");
  // The refused text is back in the field, although the list shows the colleague's.
  await expect.poll(comment, SLOW).toBe("Мой вариант");
  click("#leadForm .field-theirs button");
  expect(comment()).toBe("Вариант коллеги");
  click("#leadForm [data-dialog-dismiss]");
  // With the colleague's text taken there is nothing left to save, so closing the form also
  // settles the queued edit.
  await expect.poll(() => textOf("[data-hiring-pending=leads]")).toBe("");
  expect(at("#leadDialog[open]")).toBeNull();
});

test("a lead that is booked for today becomes «Записан» and counts among today's interviews", async () => {
  const { server } = await mountScreen("leads", "manager");
  const [lead] = await storedLeads(server);
  act(lead?.id, "convert");
  await expect.poll(() => at("#interviewDialog[open] [name=name]")?.value).toBe(lead?.name);
  expect(at("#interviewForm [name=time]")?.value, "the usual hour is over by the evening").toBe("");
  enter("#interviewForm [name=scheduledDate]", "2026-07-16");
  enter("#interviewForm [name=time]", "21:00");
  click("#interviewForm [type=submit]");
  await expect.poll(() => at(selectOf(lead?.id))?.value).toBe("scheduled");
  await expect.poll(() => textOf("#hireSegLeads")).toContain("3 сегодня");
  // Once booked, the lead no longer offers to be booked.
  expect(at(`[data-lead-id="${lead?.id}"][data-lead-action=convert]`)).toBeNull();
});

test("leads that came after a clearing whose reply was lost are cleared, too", async () => {
  const { server, toasts, reload } = await mountScreen("leads", "owner");
  // Only the first clearing loses its reply; the second is answered normally.
  server.switches.dropReply({ method: "DELETE", times: 1 });
  const lead = { city: "severogorsk", name: "Новый", phone: "+79005550999", sourceCode: "avito" };
  // The first round clears the original leads, the second a lead that was added afterwards.
  for (const isLater of [false, true]) {
    if (isLater) expect((await server.api("owner").post("/api/leads", lead)).status).toBe(200);
    await reload();
    // Counted before the press, so the poll waits for a message of this round and not for an
    // earlier one.
    const said = toasts.length;
    click("#clearLeadsButton");
    await agreeTo("Удалить ВСЕ лиды");
    await expect.poll(() => toasts.length).toBeGreaterThan(said);
  }
  // The count of one shows that the first round had removed the others despite its lost reply, and
  // that the second was carried out as a clearing of its own.
  expect([toasts.at(-1), await storedLeads(server)]).toEqual(["Очищено лидов: 1", []]);
});

test("a lead that comes while the clearing is being confirmed stays", async () => {
  const { server, toasts } = await mountScreen("leads", "owner");
  click("#clearLeadsButton");
  const lead = { city: "severogorsk", name: "Новый", phone: "+79005550999", sourceCode: "avito" };
  // Arrives after the question has been asked and before it is answered, so the person has not
  // seen it.
  expect((await server.api("owner").post("/api/leads", lead)).status).toBe(200);
  await agreeTo("Удалить ВСЕ лиды");
  await expect.poll(() => toasts.join()).toContain("Очищено лидов");
  // The array has to match in length too, so all the leads that were there before are gone.
  expect(await storedLeads(server)).toMatchObject([{ name: "Новый" }]);
});

test("a saved rule marks the leads that have waited longer, and the funnel follows its period", async () => {
  const { server, toasts } = await mountScreen("leads", "manager");
  const leads = await storedLeads(server);
  // The tabs for the conversion view are painted only outside the board.
  click("#leadsModes [data-presentation=classic]");
  click("[data-lead-mode=funnel]");
  const figures = () => all("#funnelFigures [data-count-up]").map(({ dataset }) => Number(dataset.countUp));
  // The total, then the shares booked, contacted and refused. Of 45 leads, 5 make 11.1%, 20 make
  // 44.4% and 10 make 22.2%.
  await expect.poll(figures).toEqual([45, 11.1, 44.4, 22.2]);
  click("[data-funnel-period='7']");
  // The tests take 16 July as today, so seven days with today included begin on the 10th.
  await expect.poll(() => figures()[0]).toBe(leads.filter(({ leadDate }) => leadDate >= "2026-07-10").length);

  click("[data-rule-stage=new] [type=checkbox]");
  enter("[data-rule-stage=new] [type=number]", "10");
  click("[data-rule-save=new]");
  await expect.poll(() => toasts).toEqual(["Правило сохранено"]);
  click("[data-lead-mode=list]");
  click("#leadFilters [data-lead-filter=new]");
  // Ten days back from 16 July is the 6th, so leads of that day or earlier have reached the limit.
  const waiting = leads.filter(({ status, leadDate }) => status === "new" && leadDate <= "2026-07-06");
  // Without a waiting lead the comparison below would hold for two empty lists.
  expect(waiting.length).toBeGreaterThan(0);
  await expect
    .poll(() => all("[data-stuck]").map(({ dataset }) => dataset.leadId))
    .toEqual(waiting.map(({ id }) => id));
});

test("an observer sees a lead's status and can change nothing", async () => {
  const { toasts } = await mountScreen("leads", "observer");
  const [id] = shownIds();
  // The press must have no effect: neither a message nor a dialog is expected afterwards.
  click("#addLeadButton");
  expect(at(selectOf(id))).toMatchObject({ value: "new", disabled: true, title: "Только просмотр" });
  expect([toasts, at("dialog[open]")]).toEqual([[], null]);
});

test("a recruiter neither deletes nor changes the rules", async () => {
  const server = startInProcess();
  // The server is created beforehand and handed in, so the test can send it a request of its own
  // at the end.
  await mountScreen("leads", "recruiter", { server });
  click("#leadsModes [data-presentation=classic]");
  // The first page is full with 40 leads, so the missing delete buttons are not due to an empty
  // list.
  expect([shownIds().length, at("[data-lead-action=delete]"), at("#clearLeadsButton")?.hidden]).toEqual([
    40,
    null,
    true,
  ]);
  click("[data-lead-mode=funnel]");
  await expect.poll(() => all("#hiringRules :disabled").length).toBe(9);
  const rule = { city: "severogorsk", stage: "new", days: 1, enabled: true };
  // The same rule is sent past the screen: the server has to refuse it as well, not just the
  // disabled controls.
  expect((await server.api("recruiter").post("/api/hiring/rules", rule)).status).toBe(403);
});

test("a lead is booked at the first press right behind its new status", async () => {
  const { server } = await mountScreen("leads", "manager");
  const lead = (await storedLeads(server)).find(({ status }) => status === "new") ?? expect.unreachable();
  // Holds the status back long enough for the booking to be started while it is still under way.
  server.switches.delay({ method: "PATCH", path: /^\/api\/leads/ }, 300);
  enter(selectOf(lead.id), "no_answer");
  act(lead.id, "convert");
  await expect.poll(() => at("#interviewDialog[open] [name=name]")?.value).toBe(lead.name);
  enter("#interviewForm [name=time]", "21:00");
  click("#interviewForm [type=submit]");
  await expect.poll(() => at("#interviewDialog[open]"), SLOW).toBeNull();
  expect((await storedLeads(server)).find(({ id }) => id === lead.id)?.status).toBe("scheduled");
});

test("a lead that a colleague has changed meanwhile is booked at the second press, for the time that was chosen", async () => {
  const { server } = await mountScreen("leads", "manager");
  const lead = (await storedLeads(server)).find(({ status }) => status === "new") ?? expect.unreachable();
  act(lead.id, "convert");
  await expect.poll(() => at("#interviewDialog[open] [name=name]")?.value).toBe(lead.name);
  enter("#interviewForm [name=time]", "21:00");
  // Changes the lead while the booking form is open, so the first press is based on an outdated
  // record.
  await server.api("admin").post("/api/leads", { id: lead.id, city: "severogorsk", comment: "Занят до семи" });
  click("#interviewForm [type=submit]");
  await expect.poll(() => textOf("#interviewForm [data-form-problem]"), SLOW).toContain("Запись изменена на сервере");
  // The form has taken over the colleague's comment, so the second press is made with it in view.
  expect(at("#interviewForm [name=comment]")?.value).toBe("Из лида · Занят до семи");
  click("#interviewForm [type=submit]");
  await expect.poll(() => at("#interviewDialog[open]"), SLOW).toBeNull();
  const { body } = await server.api("admin").get<InterviewsReply>("/api/interviews?city=severogorsk");
  // The chosen hour has survived the refusal and was not reset with the rest.
  expect(body.interviews.find(({ leadId }) => leadId === lead.id)).toMatchObject({ time: "21:00" });
});

test.each(CITIES.slice(0, 2))(
  "a choice that is corrected while no answer comes outlives its page, in %s",
  async (city) => {
    const { server, toasts, lead, stored } = await openWithNewLead(city);
    const held = server.switches.hold({ method: "WRITE", path: /^\/api\/leads/ });
    const panel = () => textOf("[data-hiring-pending=leads]");
    enter(selectOf(lead.id), "no_answer");
    // Waits until the first choice has reached the server. The later ones then correct a write
    // that is already out and unanswered.
    await held.hit;
    for (const status of ["scheduled", "refused"]) {
      enter(selectOf(lead.id), status);
      await sleep(300);
    }
    await expect.poll(panel, SLOW).toContain("Отказался");
    // While no answer has come, nothing may be reported as saved.
    expect(toasts.filter((text) => text.includes(lead.name))).toEqual([]);
    // Mounts the page again on the same server. The last choice can be known to it only from what
    // was stored on the device.
    await mountScreen("leads", "owner", { server, city });
    held.off();
    const sent = async () => {
      // Each poll also pushes the queue, so the test does not depend on its own timing.
      await globalThis.TarkelPWA?.flushQueue();
      return (await stored())?.status;
    };
    await expect.poll(sent, SLOW).toBe("refused");
    await expect.poll(() => at(selectOf(lead.id))?.value, SLOW).toBe("refused");
    expect(toasts.filter((text) => /другими данными|не сохранено/.test(text))).toEqual([]);
  },
);

test("leaving the page asks while a chosen status is in it alone", async () => {
  const { server, lead, stored } = await openWithNewLead("zarechye");
  // Leaves a span in which the first choice is stored and the second is not.
  server.switches.delay({ path: /^\/api\/leads/ }, 300);
  enter(selectOf(lead.id), "no_answer");
  enter(selectOf(lead.id), "refused");
  await expect.poll(async () => (await stored())?.status, SLOW).toBe("no_answer");
  // The second choice is in the page only at this moment, so reloading would lose it.
  expect(isReloadAsked()).toBe(true);
  await expect.poll(async () => (await stored())?.status, SLOW).toBe("refused");
  // Once it is stored as well, the page lets go without asking.
  await expect.poll(isReloadAsked, SLOW).toBe(false);
});
