/*
 * Drives the interviews screen in a browser against a server started in the same process, and
 * checks both what the page shows and what the server's records hold. Most tests begin with
 * openBoard, which mounts the screen for one city and hands back a planned interview as the server
 * keeps it, so a test can read or change that record without a request. The helpers press buttons
 * and submit forms synchronously; whatever follows from them is awaited with expect.poll. The
 * switches of the server delay, refuse or cut requests, which lets a test place a press in the
 * middle of another one's journey.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { InterviewRecord, InterviewsReply } from "../../../contracts/hiring";
import { sleep } from "../../../lib/async";
import { MEANT_MS } from "../../../lib/dom/not-taken";
import { globals } from "../../../lib/globals";
import { cityByCode } from "../../../server/ground/rights";
import { interviewsOf, leadsOf } from "../../../server/hiring/records";
import { startInProcess, TEST_DATE } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";

/** The first city's cards change through the outbox, the third's directly. */
const [LEASED, DIRECT] = [0, 2];
/**
 * Passed to expect.poll where the result may take longer than the default wait, such as a change
 * that travels through the outbox.
 */
const LONG = { timeout: 20_000 };

/**
 * Typed as an input whatever is matched, so that value can be read without a cast. A selector
 * without a match gives null, which the polls on closed dialogs rely on.
 */
const at = (selector: string) => document.querySelector<HTMLInputElement>(selector);
/**
 * Runs of white space become one space, so the expected text doesn't depend on how the markup is
 * broken into lines. A missing element gives undefined, and a poll simply tries again.
 */
const textOf = (selector: string) => at(selector)?.textContent?.replace(/\s+/g, " ").trim();
/**
 * Returns the buttons themselves in document order, as an array, so that find and map work on
 * them.
 */
const labelsIn = (root: string) => [...document.querySelectorAll<HTMLButtonElement>(`${root} button`)];

/**
 * Unlike a click through at(), which does nothing when there is no match, a missing button throws
 * here and names the label that was sought.
 */
function press(root: string, label: string): void {
  // The whole trimmed label has to match: «Пришёл» must not pick the button «Не пришёл».
  const button = labelsIn(root).find(({ textContent }) => textContent?.trim() === label);
  if (!button) throw new Error(`No «${label}» in ${root}`);
  button.click();
}

/**
 * Writes only the fields it is given and then clicks the form's own submit button. The others keep
 * what they held, so a call without values sends the form again as it stands. A name that the form
 * doesn't have is passed over silently.
 */
function submit(form: string, values: Record<string, string> = {}): void {
  for (const [name, value] of Object.entries(values)) Object.assign(at(`${form} [name=${name}]`) ?? {}, { value });
  at(`${form} [type=submit]`)?.click();
}

/**
 * Waits until the dialog is open with the expected question before it clicks; button is a selector
 * here and not a label.
 */
async function answer(question: string, button: string): Promise<void> {
  await expect.poll(() => textOf("#confirmDialog[open]")).toContain(question);
  at(button)?.click();
}

/**
 * The place is an index into the world's cities. Each call starts a server of its own, so records
 * changed by one test don't reach another.
 */
async function openBoard(place: number, login = "owner") {
  const server = startInProcess();
  const city = cityByCode(server.world, server.world.cities[place]?.code ?? "");
  const page = await mountScreen("interviews", login, { server, city: city.code });
  // This is the record that the server itself works on: after a press the tests watch its fields
  // change, and they also write to it directly.
  const [stored] = interviewsOf(city).filter((each) => each.scheduledDate === TEST_DATE && each.status === "planned");
  if (!stored) throw new Error("The seed has no planned interview today");
  at(`[data-ivb-toggle="${stored.id}"]`)?.click();
  // Saves past the screen, as a second person would, so the page still shows the old card until it
  // reloads. The fresh clientKey makes each save a request of its own.
  const colleagueSaves = (body: object) =>
    server.api("owner").send("PATCH", `/api/interviews/${stored.id}`, { ...body, clientKey: crypto.randomUUID() });
  return { ...page, city, stored, colleagueSaves, row: `[data-interview-row="${stored.id}"]` };
}

test("a new candidate is checked, waits for the network, arrives once, and the list shows their day", async () => {
  const { city, toasts, setOnline } = await openBoard(LEASED, "manager");
  const problem = () => textOf("#interviewForm [data-form-problem]");
  // The chosen scope decides the day that the form offers: with «Завтра» pressed on 16 July it
  // opens with 2026-07-17.
  press("#ivbScope", "Завтра · 2");
  at("#addInterviewButton")?.click();
  await expect.poll(() => textOf("#interviewForm [data-hiring-draft-state]")).toContain("Новая запись");
  expect(at("#interviewForm [name=scheduledDate]")?.value).toBe("2026-07-17");
  // The three attempts build on each other, since submit leaves earlier fields alone. The second
  // corrects the phone and spoils the age, the third corrects the age and leaves the source empty,
  // so each one reaches the next check. The problem is read right after the click, without
  // waiting.
  const problems = [{ name: "Зоя Ким", phone: "12345" }, { phone: "8 (999) 123-45-67", age: "7" }, { age: "20" }].map(
    (values) => {
      submit("#interviewForm", Object.fromEntries(Object.entries(values)));
      return problem();
    },
  );
  expect(problems).toEqual([
    "Некорректный номер телефона: нужно 10 или 11 цифр",
    "Возраст: целое число от 14 до 80",
    "Выбери источник кандидата",
  ]);

  // The network goes before the submit that is finally valid, so the booking has to wait on the
  // device.
  setOnline(false);
  submit("#interviewForm", { sourceCode: "avito", scheduledDate: TEST_DATE, time: "21:00" });
  await expect.poll(() => toasts).toContain("Сохранено на телефоне. Отправится автоматически при связи");
  // Still 2 while the booking waits, though the scope has moved to today; it becomes 3 after the
  // network is back.
  expect(textOf("#ivbScope [aria-pressed=true]")).toBe("Сегодня · 2");
  setOnline(true);
  await expect.poll(() => textOf("#ivbScope [aria-pressed=true]"), LONG).toBe("Сегодня · 3");
  // One expected element means that exactly one record was made. The age was typed as the text
  // "20" and is stored as a number.
  expect(interviewsOf(city).filter(({ name }) => name === "Зоя Ким")).toMatchObject([{ age: 20, time: "21:00" }]);
});

test("a booking that was begun closes without a question, for its draft comes back, and not on a past day", async () => {
  const { server } = await openBoard(LEASED, "manager");
  const draftIs = (text: string) =>
    expect.poll(() => textOf("#interviewForm [data-hiring-draft-state]"), LONG).toContain(text);
  at("#addInterviewButton")?.click();
  await draftIs("Новая запись");
  Object.assign(at("#interviewForm [name=name]") ?? {}, { value: "Зоя Ким" });
  // Assigning value fires no event, so the input event is sent by hand; without it the form
  // wouldn't hear that something was typed.
  at("#interviewForm [name=name]")?.dispatchEvent(new Event("input", { bubbles: true }));
  at("#interviewForm [data-dialog-dismiss]")?.click();
  await expect.poll(() => at("#interviewDialog[open]")).toBeNull();
  // Returns the pending assertion, so each caller adds its own expected name and day and awaits
  // it.
  const shown = () =>
    expect.poll(() => ["name", "scheduledDate"].map((name) => at(`#interviewForm [name=${name}]`)?.value), LONG);
  at("#addInterviewButton")?.click();
  await shown().toEqual(["Зоя Ким", TEST_DATE]);
  at("#interviewForm [data-dialog-dismiss]")?.click();
  await expect.poll(() => at("#interviewDialog[open]")).toBeNull();
  // Half past midnight on the next day, Moscow offset: the drafted day, 16 July, is now in the
  // past.
  vi.setSystemTime(Date.parse("2026-07-17T00:30:00+03:00"));
  // Has to follow the line above, because Date.now() already gives the moved time and the server
  // then agrees with the page.
  server.switches.setClock(Date.now());
  at("#addInterviewButton")?.click();
  // The typed name survives, while the past date gives way to the new today.
  await shown().toEqual(["Зоя Ким", "2026-07-17"]);
});

test("where the outbox may not carry SMS, a booking with them needs a network and goes at once", async () => {
  const { server, city, toasts, setOnline } = await openBoard(LEASED);
  const { body } = await server.api("owner").get<object>(`/api/hiring/sources?city=${city.code}&includeDisabled=1`);
  // Used with status 200, refuse serves a prepared reply: the real one with a single field set to
  // null.
  server.switches.refuse({ path: "/api/hiring/sources" }, 200, { ...body, offlineCreateSmsContract: null });
  at("#addInterviewButton")?.click();
  await expect.poll(() => textOf("#interviewForm [data-hiring-draft-state]")).toContain("Новая запись");
  setOnline(false);
  submit("#interviewForm", { name: "Зоя Ким", sourceCode: "avito", scheduledDate: TEST_DATE, time: "21:00" });
  // Offline the form keeps the booking and asks to untick both SMS boxes instead of putting it in
  // the outbox.
  await expect.poll(() => textOf("#interviewForm [data-form-problem]")).toContain("снимите обе галочки SMS");
  setOnline(true);
  // No values are passed, as the refused form still holds them.
  submit("#interviewForm");
  await expect.poll(() => toasts).toContain("Записано: Зоя Ким, 16.07 в 21:00");
  expect(interviewsOf(city).at(-1)).toMatchObject({ name: "Зоя Ким", smsEnabled: true });
  await expect.poll(() => textOf("#ivbScope [aria-pressed=true]")).toBe("Сегодня · 3");
});

test.each([LEASED, DIRECT])("a lead booked in city %i becomes «Записан» and counts for today", async (place) => {
  const { city, open } = await openBoard(place);
  // Found before the booking, while its status is still new; the same object is read again at the
  // end to see it scheduled.
  const lead = leadsOf(city).find(({ status }) => status === "new");
  await open("leads");
  at(`#leadsPage [data-lead-id="${lead?.id}"][data-lead-action=convert]`)?.click();
  // A read-only name shows that the dialog was opened for this lead and not for a blank candidate.
  await expect.poll(() => at("#interviewDialog[open] [name=name][readonly]")?.value).toBe(lead?.name);
  // Only the time is missing, the rest of the form is already filled when it is opened from a
  // lead.
  submit("#interviewForm", { time: "21:00" });
  await expect.poll(() => textOf("#hireSegLeads"), LONG).toContain("3 сегодня");
  await open("interviews");
  expect([lead?.status, textOf("#ivbScope [aria-pressed=true]")]).toEqual(["scheduled", "Сегодня · 3"]);
});

/** By the number of a lead. */
async function book(lead: { phone: string }, name: string, time: string): Promise<void> {
  // Writes the number in another way than the lead has it: "+7 999 123-45-67" turns into
  // "89991234567". The +7 has to be replaced first, since afterwards only digits are left.
  const phone = lead.phone.replace("+7", "8").replace(/\D/g, "");
  at("#addInterviewButton")?.click();
  await expect.poll(() => textOf("#interviewForm [data-hiring-draft-state]"), LONG).toContain("Новая запись");
  // The comment is typed as a user would type it, with real input events, and holds the time,
  // which tells one attempt's draft from another's.
  await userEvent.fill(at("#interviewForm [name=comment]") ?? document.body, time);
  submit("#interviewForm", { name, phone, sourceCode: "avito", scheduledDate: TEST_DATE, time });
}

test("whoever is booked by the number of somebody else leaves that lead to be called, and its name is told", async () => {
  const { city, toasts } = await openBoard(LEASED, "manager");
  // A seed without a new lead fails the test here; the call also narrows the type, as it never
  // returns.
  const lead = leadsOf(city).find(({ status }) => status === "new") ?? expect.unreachable();
  await book(lead, "Зоя", "21:00");
  // The booking keeps the name that was typed, and the lead with the same number is only mentioned
  // after it.
  await expect.poll(() => toasts, LONG).toEqual([`Записано: Зоя, 16.07 в 21:00 · Тот же номер у лида: ${lead.name}`]);
  expect(lead.status).toBe("new");
});

test("a candidate who is on file is booked as their lead, and once", async () => {
  const { city, toasts } = await openBoard(LEASED, "manager");
  const lead = leadsOf(city).find(({ status }) => status === "new") ?? expect.unreachable();
  // The first word of the lead's name is enough to be taken for the same person: for "Анна Ким"
  // the form gets "Анна".
  const [name = ""] = lead.name.split(" ");
  await book(lead, name, "21:00");
  await expect.poll(() => toasts, LONG).toEqual([`${lead.name}: уже есть в лидах · Записано: ${name}, 16.07 в 21:00`]);
  expect(lead.status).toBe("scheduled");
  // The second booking differs only in its time, and is refused with the day and hour of the
  // first.
  await book(lead, name, "22:00");
  await expect
    .poll(() => textOf("#interviewDialog[open] [data-form-problem]"), LONG)
    .toBe("Кандидат уже записан на собеседование: 16.07.2026 в 21:00");
  expect(interviewsOf(city).filter(({ leadId }) => leadId === lead.id)).toMatchObject([{ time: "21:00" }]);
  at("#interviewForm [data-dialog-dismiss]")?.click();
  await expect.poll(() => at("#interviewDialog[open]")).toBeNull();
  at("#addInterviewButton")?.click();
  // The refused booking is kept as a draft: the comment is that of the second attempt, "22:00".
  await expect.poll(() => at("#interviewForm [name=comment]")?.value, LONG).toBe("22:00");
});

test("a press on the next meeting decides about no other that has just taken its place", async () => {
  const { city, stored, reload, colleagueSaves } = await openBoard(DIRECT);
  // A copy a quarter of an hour after the stored meeting at 19:30, so it moves up as soon as that
  // one is completed.
  const later = { ...structuredClone(stored), id: "later", name: "Позже", time: "19:45" };
  interviewsOf(city).push(later);
  /** Answers whether it was taken. */
  const confirm = () =>
    at("#ivbHero [data-interview-status=confirmed]")?.dispatchEvent(
      new MouseEvent("click", { bubbles: true, cancelable: true, detail: 1 }),
    );
  await reload();
  // The page doesn't know of this yet; the hero changes during the reload below, while the
  // observer is listening.
  await colleagueSaves({ status: "completed" });
  const taken: unknown[] = [];
  // In the very moment when it changes, however busy the machine is.
  const watch = new MutationObserver(() => taken.push(confirm()));
  // Only the direct children of the hero are watched. The callback runs as a microtask after they
  // change, so the press lands before the user could have seen the new meeting.
  watch.observe(at("#ivbHero") ?? expect.unreachable(), { childList: true });
  await reload();
  watch.disconnect();
  // dispatchEvent gives false when a handler has cancelled the event, so a single false means one
  // press, which was stopped.
  expect([textOf("#ivbHero .iv-name"), taken]).toEqual([expect.stringContaining("Позже"), [false]]);
  // After this wait the same press on the same button counts, which shows that the time since the
  // change was what stopped it.
  await sleep(MEANT_MS);
  confirm();
  await expect.poll(() => later.status, LONG).toBe("confirmed");
});

test("a meeting that has begun stays the next one until its outcome is marked", async () => {
  const { city, stored, reload } = await openBoard(DIRECT);
  // An hour before the stored meeting at 19:30. It heads the board although its time has come, and
  // offers the mark «Пришёл».
  interviewsOf(city).push({ ...structuredClone(stored), id: "begun", time: "18:30" });
  await reload();
  expect(textOf("#ivbHero")).toMatch(/сегодня · 18:30.*Пришёл/);
});

test.each([LEASED, DIRECT])("in city %i a candidate who came is hired from the board", async (place) => {
  const { city, stored, row, toasts } = await openBoard(place);
  expect(textOf("#ivbHero .iv-hero-when")).toContain("19:30");
  press(row, "Пришёл");
  // The hire button is pressed only after the row has shown the outcome.
  await expect.poll(() => textOf(`${row} .iv-chips`), LONG).toBe("Проведено");
  press(row, "Оформить сотрудника");
  // The employee form comes with the candidate's name, so the test adds just the level.
  await expect.poll(() => at("#employeeDialog[open] [name=full_name]")?.value, LONG).toBe(stored.name);
  Object.assign(at("#employeeDialog [name=level_code]") ?? {}, { value: "N" });
  at("#employeeSubmit")?.click();
  await expect.poll(() => toasts, LONG).toContainEqual(expect.stringMatching(/^Сотрудник оформлен из собеседования/));
  // The interview keeps the employee's id as text, hence the conversion before comparing.
  expect(city.employees.map(({ id }) => String(id))).toContain(stored.employeeId);
  press(row, "Вышел");
  // The question about the first shift hasn't been answered yet, so the offer to hire goes because
  // of the hire and not because of this mark.
  await expect.poll(() => textOf(row), LONG).not.toContain("Оформить сотрудника");
  await answer("Отметить «Вышел»?", "#confirmOkBtn");
  await expect.poll(() => stored.firstExitAttendance, LONG).toBe("attended");
});

test.each([LEASED, DIRECT])("«Пришёл» that is put right at once ends as «Не пришёл», in city %i", async (place) => {
  const { server, stored, row, toasts } = await openBoard(place);
  // With 300 ms on each request, the second press comes while the first mark is still under way.
  server.switches.delay({ path: /^\/api\/interviews/ }, 300);
  press(row, "Пришёл");
  press(row, "Не пришёл");
  await expect.poll(() => textOf(`${row} .iv-chips`), LONG).toBe("Не пришёл");
  expect(stored.status).toBe("no_show");
  // Exactly one message, for the final outcome; the mark that was put right isn't announced.
  await expect.poll(() => toasts).toEqual([`${stored.name}: «Не пришёл»`]);
});

test.each([LEASED, DIRECT])(
  "in city %i a form opened during one's own mark saves over it, and keeps it",
  async (place) => {
    const { server, stored, row, toasts } = await openBoard(place);
    // Holds the confirmation back long enough for the editor to be opened and submitted before its
    // reply.
    server.switches.delay({ path: /^\/api\/interviews/ }, 300);
    press(row, "Подтвердить");
    press(row, "Изменить");
    submit("#interviewEditForm", { name: "Зоя Ким" });
    await expect.poll(() => toasts, LONG).toContainEqual(expect.stringContaining("Сохранено: Зоя Ким"));
    // Both changes must survive: the new name from the form and the status from the mark that was
    // in flight when it opened.
    expect(stored).toMatchObject({ name: "Зоя Ким", status: "confirmed" });
  },
);

test("a second mark made before the list is read again stands on the first one's receipt", async () => {
  const { server, stored, row } = await openBoard(LEASED);
  let outage: { off(): void } | undefined;
  function cutReads(): void {
    outage = server.switches.cut({ method: "GET", path: "/api/interviews" });
  }
  // Registered before the press so that the event can't be missed. From the first confirmation on,
  // reads of the list are cut while changes still pass, so the second mark can't lean on a fresh
  // list. With once, the later confirmation doesn't cut the reads again.
  addEventListener("tarkel:offline-actions-confirmed", cutReads, { once: true });
  press(row, "Подтвердить");
  await expect.poll(() => textOf(`${row} .iv-chips`), LONG).toBe("Подтверждено");
  press(row, "Пришёл");
  outage?.off();
  await expect.poll(() => stored.status, LONG).toBe("completed");
});

test("on a classic card a refused question sends nothing, and a no-show with a lost reply makes one lead", async () => {
  const { server, city, stored, row, toasts } = await openBoard(DIRECT);
  // The city already has leads, so the end of the test compares with this count and not with one.
  const leadsBefore = leadsOf(city).length;
  press("#interviewsSwitch", "Список");
  expect(textOf("#interviewsRail")).toContain("Воронка найма");
  press(row, "Отменить");
  // Declining must send no PATCH; otherwise it would use up the one dropped reply that is set up
  // next.
  await answer("Отменить собеседование?", "#confirmCancelBtn");

  server.switches.dropReply({ method: "PATCH", times: 1 });
  press(row, "Не пришёл");
  await expect.poll(() => toasts).toHaveLength(1);
  // The page learnt nothing of the first attempt's result, so the button is still there and the
  // same mark is sent once more.
  press(row, "Не пришёл");
  await expect.poll(() => toasts).toContain(`${stored.name}: «Не пришёл»`);
  expect([stored.status, textOf(`${row} .iv-outcome`)]).toEqual(["no_show", "Не пришёл"]);
  // One lead more and not two, though the no-show was pressed twice.
  expect(leadsOf(city)).toHaveLength(leadsBefore + 1);
});

test("a meeting changes also where the server calls its version otherwise or names none, and its outcome by the revision alone", async () => {
  const { server, city, stored, row, toasts, reload } = await openBoard(DIRECT);
  // A recognisable number, to be looked for in what the page sends.
  stored.version = 3;
  const read = { path: "/api/interviews", method: "GET" };
  const { body } = await server.api("owner").get<InterviewsReply>(`/api/interviews?city=${city.code}`);
  // Collects the version that each PATCH claimed to be based on, in the order of sending.
  const sent = () => server.switches.requests({ method: "PATCH" }).map((request) => request.body.expectedVersion);
  let answer: { off(): void } | undefined;
  // Makes the list come with other version fields. It first waits until no button of the row is
  // disabled, that is, until the previous change is done, then lifts the former reply before
  // setting the next one and reloading.
  async function nameAs(fields: (interview: InterviewRecord) => object): Promise<void> {
    await expect.poll(() => at(`${row} button:disabled`)).toBeNull();
    answer?.off();
    // Both version fields are taken off each interview, and only what the callback returns is put
    // back, so an empty object leaves them out altogether. The rest comes from the list read at
    // the start, which is why «Вкл» can be pressed again after SMS were switched off.
    const interviews = body.interviews.map(({ version, workflowRevision, ...rest }) => ({
      ...rest,
      ...fields({ ...rest, version, workflowRevision }),
    }));
    answer = server.switches.refuse(read, 200, { ...body, interviews });
    await reload();
  }

  // The version travels under the other name, and the page must still send it: the first PATCH
  // carries 3.
  await nameAs(({ version, workflowRevision }) => ({ version: null, bridge_version: version, workflowRevision }));
  press(row, "Вкл");
  await expect.poll(() => stored.smsEnabled).toBe(false);
  await nameAs(() => ({}));
  // A press that follows at once is the second half of a double click.
  await sleep(500);
  press(row, "Вкл");
  await expect.poll(sent).toEqual([3, undefined]);

  press("#interviewsSwitch", "Список");
  press(row, "Пришёл");
  await expect.poll(() => toasts).toContain("Обновите карточку перед изменением");
  // Without a revision the outcome isn't even sent: the number of PATCH requests stays at two.
  expect([sent().length, stored.status]).toEqual([2, "planned"]);
  // A revision named as null is accepted where a missing one was not.
  await nameAs(() => ({ workflowRevision: null }));
  press(row, "Пришёл");
  await expect.poll(() => stored.status).toBe("completed");
});

test.each([LEASED, DIRECT])("in city %i an open editor does not overwrite what a re-read brought", async (place) => {
  const { stored, row, reload, colleagueSaves } = await openBoard(place);
  // Taken out before the colleague's save, to be sent back unchanged and compared with at the end.
  const { name, scheduledDate, time, status } = stored;
  press(row, "Изменить");
  await colleagueSaves({ action: "edit", name, scheduledDate, time, status, comment: "Придёт с камерой" });
  await reload();
  // The row below the open editor already shows the colleague's comment, while the form was filled
  // before it.
  expect(textOf(row)).toContain("Придёт с камерой");
  submit("#interviewEditForm", { name: "Зоя Ким" });
  await expect
    .poll(() => textOf("#interviewEditDialog[open] [data-form-problem]"), LONG)
    .toMatch(/^(Запись изменена на сервере|Собеседование уже изменено коллегой)/);
  expect(stored).toMatchObject({ name, comment: "Придёт с камерой" });
});

test("a move that fails after the card was saved says so, and the retry stands on the saved card", async () => {
  const { server, stored, row, toasts } = await openBoard(DIRECT);
  press(row, "Перенести");
  // A new name and a new time go out as two PATCH requests, the card first and then the move; the
  // second one is refused.
  server.switches.refuse({ method: "PATCH", nth: 2 });
  submit("#interviewEditForm", { name: "Зоя Ким", time: "21:45" });
  await expect
    .poll(() => textOf("#interviewEditForm [data-form-problem]"))
    .toBe("Карточка сохранена, но перенос не выполнен: Сервер временно недоступен");
  // The half that succeeded stays: the name is new and the time is still 19:30.
  expect(stored).toMatchObject({ name: "Зоя Ким", time: "19:30" });
  // The form still holds 21:45, so the retry needs no values.
  submit("#interviewEditForm");
  await expect.poll(() => toasts).toEqual(["Сохранено: Зоя Ким, 16.07 в 21:45"]);
  expect(textOf(`${row} .iv-time b`)).toBe("21:45");
});

test.each([LEASED, DIRECT])("in city %i one SMS is sent on request, and none without consent", async (place) => {
  const { stored, row, toasts } = await openBoard(place);
  press(row, "Отправить сейчас");
  await expect.poll(() => toasts, LONG).toEqual(["SMS поставлено в очередь"]);
  await expect.poll(() => textOf(`${row} .iv-sms-state`), LONG).toBe("Запланировано");
  press(row, "Отправить сейчас");
  await expect.poll(() => toasts, LONG).toContain("SMS уже поставлено в очередь");
  // The button is labelled with the present state, so pressing «Вкл» switches SMS off, and the
  // consent goes with them.
  press(row, "Вкл");
  await expect.poll(() => textOf(`${row} .iv-sms-state`)).toBe("SMS выключены");
  expect(stored).toMatchObject({ smsEnabled: false, smsConsent: false });
});

test("keys go through the list and its tiles in the order in which the window shows them", async () => {
  await mountScreen("interviews", "owner");
  // Tops of the visible, non-empty blocks in document order, which is the order the Tab key
  // follows.
  const places = () => {
    const parts = [...document.querySelectorAll("#interviewsBody > :not([hidden], :empty)")];
    return parts.map((part) => part.getBoundingClientRect().top);
  };
  const tilesTop = () => at("#ivbStrip")?.getBoundingClientRect().top ?? 0;
  const listTop = () => at("#ivBetaBoard")?.getBoundingClientRect().top ?? 0;
  // In the low window the list stands above the tiles, in the high one below them.
  for (const [height, tilesFirst] of [
    [640, false],
    [1000, true],
  ] as const) {
    await page.viewport(1366, height);
    await expect.poll(() => tilesTop() < listTop()).toBe(tilesFirst);
    // Tops that are already sorted mean that document order and the order on the page agree.
    expect(places()).toEqual(places().toSorted((one, other) => one - other));
  }
});

test("an observer only looks, and a recruiter sees neither SMS nor the hire", async () => {
  const { row, toasts } = await openBoard(LEASED, "observer");
  const buttons = labelsIn(`${row} .board-details`);
  // The set folds equal entries, so one entry means that each button is disabled and has the same
  // title. A row without buttons would give an empty set and fail.
  expect(new Set(buttons.map(({ disabled, title }) => `${disabled} ${title}`))).toEqual(
    new Set(["true Только просмотр"]),
  );
  // Goes past the disabled buttons through the global function, which has to refuse by itself.
  await globals.openInterviewDialog();
  expect([toasts, at("#interviewDialog[open]")]).toEqual([["Город недоступен для записи"], null]);

  await openBoard(LEASED, "recruiter");
  // The widest scope, so that the absences checked below hold for a list that does show past
  // outcomes.
  press("#ivbScope", "Все");
  press("#interviewsSwitch", "Список");
  expect(textOf("#interviewList")).toContain("Не вышел");
  expect(textOf("#interviewList")).not.toMatch(/SMS|Оформить сотрудника/);
});

test("a link shows its meeting, and owns up to one that is cancelled and so in no list", async () => {
  const { host, stored, reload, row } = await openBoard(DIRECT);
  const target = { kind: "interview", id: stored.id } as const;
  press("#ivbScope", "Все");
  // The answer alone isn't enough; the row must also be marked as revealed.
  expect([await host.reveal("interviews", target), at(row)?.matches(".is-revealed")]).toEqual([true, true]);
  stored.status = "cancelled";
  await reload();
  expect(await host.reveal("interviews", target)).toBe(false);
});

test("a meeting within the hour is announced once, also after a reload", async () => {
  // A mock that can be called with new and also carries the static permission, so the page takes
  // notifications as allowed.
  const shown = Object.assign(vi.fn(), { permission: "granted" });
  vi.stubGlobal("Notification", shown);
  onTestFinished(() => void vi.unstubAllGlobals());
  const { server, stored } = await openBoard(LEASED);
  // Mounts the screen a second time on the same server, as a reload does; both mounts share the
  // mock.
  await mountScreen("interviews", "owner", { server });
  const { id, name, phone } = stored;
  // One call across both mounts. The tag is made of the id, the day and the time of the meeting.
  expect(shown.mock.calls.filter(([title]) => title === "Собеседование через час")).toEqual([
    ["Собеседование через час", { body: `19:30 · ${name} · ${phone}`, tag: `${id}|${TEST_DATE}|19:30` }],
  ]);
});
