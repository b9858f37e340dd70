// From the form to the server, over the real outbox.
import { expect, test, vi } from "vitest";
import { userEvent } from "vitest/browser";
import { ANNA, GLEB, MARYA, openArena, TIMUR } from "../../server/arena/arena.fixture";
import {
  answer,
  answerPrompt,
  CREATE,
  cardOf,
  enter,
  fillPair,
  find,
  has,
  launch,
  mountArena,
  PATIENTLY,
  press,
  textOf,
  valueIn,
} from "./arena.fixture";

/**
 * Compared with whole toasts below, so it has to match the shown text exactly.
 */
const QUEUED = "Команда сохранена на устройстве и ожидает подтверждения сервера";
const DONE = "Заруба обновлена";

/**
 * Serialised so that a poll can look for a fragment; a missing draft reads as the text "null". The
 * key names the city and the day, so it finds only drafts saved under that pair.
 */
async function savedDraft(): Promise<string> {
  return JSON.stringify(
    (await globalThis.TarkelOfflineOperations?.getDraft("arena-editor:severogorsk:2026-07-16")) ?? null,
  );
}

test("a reviewed pair starts, the form closes and is empty the next time", async () => {
  const { hears, duelsOf, switches } = await mountArena();
  await fillPair(ANNA, TIMUR);
  await press("[data-duel-create]");
  await expect.poll(() => textOf(".arena-review dl")).toMatch(/Анна Ветрова · Тимур.*Весь день.*500 ₽ с каждого/);
  await answer("Запустить и зарезервировать ставки");
  await hears(DONE);

  const [duel] = await duelsOf(ANNA);
  expect(duel).toMatchObject({ status: "active", stakeAmount: 500, duelMode: "day" });
  expect(textOf(cardOf(duel?.id ?? ""))).toContain("Идёт сейчас");
  // A successful start closes the composer and switches the filter to photographers, which keeps
  // the new duel's card in view.
  expect([has(".duel-composer"), textOf("[data-duels-filter][aria-pressed=true] span")]).toEqual([false, "Фотографы"]);
  // toMatchObject also compares array length, so this proves that exactly one create request went
  // out, besides checking the state it was based on.
  expect(switches.requests(CREATE).map(({ body }) => body.expectedCurrent)).toMatchObject([
    { kind: "photo_pair", days: [{ city: "severogorsk" }] },
  ]);

  // Anna is now in a duel, so the reopened form neither keeps nor offers her. The duration field
  // is present again, although the duel just sent was for the whole day.
  await press("[data-duels-new]");
  expect([
    valueIn("[data-duel-first]"),
    has(`[data-duel-first] [value="${ANNA}"]`),
    has("[data-duel-duration]"),
  ]).toEqual(["", false, true]);
});

// Three ways to stop short: no second photographer, a review that is dismissed, and a city
// challenge with no measure chosen.
test("an incomplete form and «Назад» send nothing", async () => {
  const { hears, switches } = await mountArena();
  await fillPair(ANNA, "");
  await press("[data-duel-create]");
  await hears("Выбери минимум двух фотографов");
  await enter("[data-duel-second]", TIMUR);
  await press("[data-duel-create]");
  await answer("Назад");

  await press('[data-workday-duel-view="cities"]');
  await enter('[data-city-duel-field="opponentCity"]', "primorsk");
  await press("[data-city-duel-create]");
  await hears("Выбери, что определяет победителя: общий сбор или сбор на выход");
  // Both places are checked, since a command could wait on the device without having been
  // requested, or have been requested and already left the queue.
  expect([await globalThis.TarkelPWA?.queuedEntries(), switches.requests({ method: "POST", path: /duels/ })]).toEqual([
    [],
    [],
  ]);
});

test("a lost reply makes one duel", async () => {
  const { hears, duelsOf, switches } = await mountArena();
  // The server handles the first request and only its answer is lost; with times at 1 the repeat
  // gets its reply.
  const lost = switches.dropReply({ ...CREATE, times: 1 });
  await fillPair(ANNA, TIMUR);
  await launch();
  await lost.hit;
  await expect.poll(() => textOf("#duelsWaiting"), PATIENTLY).toContain("Команда Арены");
  // Setting the system time moves the date but fires no timers, so the queue is flushed by hand
  // afterwards.
  vi.setSystemTime(Date.now() + 60_000);
  await globalThis.TarkelPWA?.flushQueue();
  await hears("Отложенная запись синхронизирована");
  await expect.poll(() => find("#duelsWaiting").hidden, PATIENTLY).toBe(true);
  // Two requests and one duel: the server took the repeat for the command it had already carried
  // out.
  expect([(await duelsOf(ANNA)).length, switches.requests(CREATE).length, find("#duelsWaiting").hidden]).toEqual([
    1,
    2,
    true,
  ]);
});

test("sent twice without a network and reloaded, it is one duel, and the restored form is cleared", async () => {
  const first = await mountArena();
  await fillPair(ANNA, TIMUR);
  first.setOnline(false);
  await launch();
  await first.hears(QUEUED);
  await launch();
  // Waiting for the second toast matters: checked any earlier, a queue of one could just mean that
  // the second launch had not arrived yet.
  await expect.poll(() => first.toasts.filter((toast) => toast === QUEUED).length).toBe(2);
  expect(await globalThis.TarkelPWA?.queuedEntries()).toHaveLength(1);
  await expect.poll(savedDraft).toContain('"key":"arena:');

  // Mounting again on the same server stands for the reload. The form comes back from the saved
  // draft, and the queued command outlives the first page.
  const second = await mountArena("manager", first.far);
  expect(valueIn("[data-duel-first]")).toBe(ANNA);
  second.setOnline(true);
  // The receipt reaches a page that did not send the command, and still empties the photographers'
  // part of the draft.
  await expect.poll(savedDraft, PATIENTLY).toContain('"photo":null');
  expect([(await second.duelsOf(ANNA)).length, second.switches.requests(CREATE).length]).toEqual([1, 1]);
});

test("the same pair on other terms is another challenge, not the one that waits", async () => {
  const { hears, setOnline } = await mountArena();
  await fillPair(ANNA, TIMUR);
  setOnline(false);
  await launch();
  await hears(QUEUED);
  await expect.poll(() => textOf("#duelsWaiting"), PATIENTLY).toContain("Команда Арены");
  await press('[data-duel-window-mode="timed"]');
  await launch();
  // The first command is for the whole day and has no duration, the second runs 30 minutes. Both
  // must wait side by side, whereas identical terms would have merged into one.
  await expect
    .poll(async () => (await globalThis.TarkelPWA?.queuedEntries())?.map(({ body }) => body.durationMinutes), PATIENTLY)
    .toEqual([undefined, 30]);
});

test("a form that was changed while its command waited is not cleared by the receipt", async () => {
  const { hears, switches } = await mountArena();
  // Holding the request leaves time to edit the stake between sending and the receipt; without it
  // the reply could come before the edit.
  const held = switches.hold(CREATE);
  await fillPair(ANNA, TIMUR);
  await launch();
  await held.hit;
  await enter("[data-duel-stake]", "700");
  held.off();
  await hears(DONE);
  await press("[data-duels-new]");
  expect(valueIn("[data-duel-stake]")).toBe("700");
});

test("a refusal is shown and can be removed; the form keeps its terms and can be sent again", async () => {
  const { far, hears, toasts, duelsOf } = await mountArena();
  await fillPair(ANNA, TIMUR);
  await enter("[data-duel-stake]", "750");
  // Timur is taken on the server behind the page's back, so the form still offers him and the
  // refusal comes from the server.
  await far.pair(TIMUR, MARYA);
  // The same pair is refused directly to learn the server's own wording, so the toast is compared
  // with that and not with a copy kept here.
  const { error = "" } = (await far.create({ participantAId: ANNA, participantBId: TIMUR, stakeAmount: 1 })).body;
  await launch();
  await expect.poll(() => toasts.at(-1), PATIENTLY).toContain(error);
  await expect.poll(() => valueIn("[data-duel-second]")).toBe("");
  expect([valueIn("[data-duel-first]"), valueIn("[data-duel-stake]")]).toEqual([ANNA, "750"]);
  await expect.poll(() => textOf("#duelsWaiting"), PATIENTLY).toContain("Убрать отклонённое предложение");

  await enter("[data-duel-second]", GLEB);
  await launch();
  await hears(DONE);
  expect(await duelsOf(ANNA)).toMatchObject([{ stakeAmount: 750 }]);
  // The later success does not sweep away the card of the refused command; it waits until someone
  // removes it.
  expect(document.querySelectorAll("#duelsWaiting [data-offline-card]")).toHaveLength(1);
});

test("a refused duel does not start later, when the queue is sent again for something else", async () => {
  const { far, duelsOf, switches } = await mountArena();
  await fillPair(ANNA, TIMUR);
  const obstacle = await far.pair(TIMUR, MARYA);
  await launch();
  await expect.poll(() => textOf("#duelsWaiting"), PATIENTLY).toContain("Убрать отклонённое предложение");
  const sent = switches.requests(CREATE).length;

  // With the obstacle gone, the refused command would succeed if it were sent again. Without this
  // step a second refusal would look just like no sending at all.
  await far.act(obstacle, "cancel", { reason: "Ошибка" });
  await globalThis.TarkelPWA?.retryFailed();
  await globalThis.TarkelPWA?.flushQueue();
  expect(await globalThis.TarkelPWA?.queuedEntries()).toMatchObject([{ status: "failed" }]);
  expect([await duelsOf(ANNA), switches.requests(CREATE).length]).toEqual([[], sent]);
});

test("a removed participant stays removed, and a read leaves half-typed text alone", async () => {
  const { reload, far } = await mountArena();
  await fillPair(ANNA, TIMUR);
  await press('[data-duel-format="group"]');
  await press(`[data-duel-participant-id][value="${MARYA}"]`);
  expect(textOf("[data-duel-stake-summary]")).toBe("500 ₽ с каждого · банк победителя до 1 000 ₽");
  await press(`[data-duel-participant-remove="${ANNA}"]`);
  // An empty comment is drawn with its fold closed, so it has to be opened before typing.
  await userEvent.click(find('[data-key="comment"] summary'));
  // The trailing space is deliberate: a repaint that wrote back a trimmed value would lose it.
  await userEvent.type(find("[data-duel-wager-comment]"), "На кофе ");
  far.check("Анна Ветрова", 500);
  await reload();

  const ticked = [...document.querySelectorAll<HTMLInputElement>("[data-duel-participant-id]:checked")].map(
    ({ value }) => value,
  );
  expect([ticked, valueIn("[data-duel-wager-comment]")]).toEqual([[TIMUR, MARYA], "На кофе "]);
  expect(document.activeElement).toBe(find("[data-duel-wager-comment]"));
});

test("a draft across cities keeps its participants until the candidates have come", async () => {
  const first = await mountArena("owner");
  await press("[data-duels-new]");
  await press("[data-duel-cross-city]");
  await expect.poll(() => textOf("[data-duel-first]")).toContain("Приморск");
  const rival =
    [...find<HTMLSelectElement>("[data-duel-first]").options].find(({ text }) => text.includes("Приморск"))?.value ??
    "";
  await fillPair(ANNA, rival);
  await expect.poll(savedDraft).toContain('"duelMode":"day"');

  // With the candidates held back, the second page has a draft naming people whom it cannot list
  // yet. Choosing a preset meanwhile changes that draft, and the pair must survive the change.
  const held = first.switches.hold({ path: "/api/work-day/duels/participants" });
  const second = await mountArena("owner", first.far, { settled: false });
  await expect.poll(() => textOf(".duel-composer"), PATIENTLY).toContain("Загружаем свободных фотографов…");
  await press('[data-duel-stake-preset="250"]');
  held.off();
  await expect.poll(() => [valueIn("[data-duel-first]"), valueIn("[data-duel-second]")]).toEqual([ANNA, rival]);
  await launch();
  await second.hears(DONE);
  expect(await second.duelsOf(rival)).toMatchObject([{ crossCity: true, stakeAmount: 250 }]);
});

test("a template keeps the conditions and not the people", async () => {
  const { hears } = await mountArena();
  await fillPair(ANNA, TIMUR);
  // "1.500" is refused and the field goes back to 500. The next entry is understood despite its
  // spaces, kopecks and sign, but is brought down to 1000000.
  await enter("[data-duel-stake]", "1.500");
  await hears("Введи сумму цифрами");
  expect(valueIn("[data-duel-stake]")).toBe("500");
  await enter("[data-duel-stake]", "2 500 000,50 ₽");
  expect(valueIn("[data-duel-stake]")).toBe("1000000");
  await press('[data-duel-template-save="photo"]');
  await answerPrompt("Ва-банк");
  await hears("Шаблон сохранён");

  // Switching to percentage first shows that the template brings back the fixed mode along with
  // the sum, while Marya, chosen after it was saved, stays.
  await press('[data-duel-stake-mode="percentage"]');
  await enter("[data-duel-first]", MARYA);
  await press("[data-duel-template-apply]");
  expect([valueIn("[data-duel-stake]"), valueIn("[data-duel-first]")]).toEqual(["1000000", MARYA]);
  await press("[data-duel-template-archive]");
  await hears("Шаблон убран");
  expect(has("[data-duel-template-apply]")).toBe(false);
});

test("a city that counts in tenge stakes tenge", async () => {
  await mountArena("regional2", openArena(), { city: "aksai" });
  await press("[data-duels-new]");
  // Anchored at both ends with no ₽ allowed between, so one rouble sign anywhere in the composer
  // fails it.
  expect(textOf(".duel-composer")).toMatch(/^[^₽]*500 ₸ с каждого[^₽]*$/);
});

test("a challenge waits for the other leader, who confirms it and does not see the rival's pay", async () => {
  const { far, hears } = await mountArena();
  await press("[data-duels-new]");
  await press('[data-workday-duel-view="cities"]');
  await enter('[data-city-duel-field="opponentCity"]', "kedrovsk");
  expect(find("[data-city-duel-create]")).toBeDisabled();
  await enter('[data-city-duel-field="opponentCity"]', "primorsk");
  await press('[data-city-duel-metric="total_revenue"]');
  await press("[data-city-duel-create]");
  await answer("Отправить вызов");
  await hears("Вызов отправлен");
  const id = (await far.network()).city.find(({ status }) => status === "pending")?.id ?? "";
  expect(textOf(cardOf(id))).toContain("Ждём подтверждения: Приморск");

  // The second leader opens the same server from the rival city, where the challenge stands in the
  // queue.
  const rival = await mountArena("admin", far, { city: "primorsk" });
  await press(`[data-duels-queue] [data-city-duel-id="${id}"]`);
  await answer("Подтвердить условия");
  await rival.hears("Городская заруба обновлена");
  expect(await far.cityDuel(id)).toMatchObject({ status: "active" });
  expect(textOf(cardOf(id))).toContain("скрыта");
});
