// The mounted page: its reads, the actions on duels, and who may do what.
import { expect, test } from "vitest";
import { userEvent } from "vitest/browser";
import type { DuelSeasonsReply } from "../../contracts/arena-league";
import { ANNA, GLEB, MARYA, openArena, SOFYA, TIMUR } from "../../server/arena/arena.fixture";
import { answer, answerPrompt, cardOf, enter, find, has, mountArena, PATIENTLY, press, textOf } from "./arena.fixture";

const CONTENT = "#workdayDuelsContent";
const cardCount = () => document.querySelectorAll("[data-duel-card-id]").length;

/**
 * The pair is made on the server before the page is mounted, so the first read already holds it:
 * the fixture's five cards become six.
 */
async function withPair(first: string, second: string, terms?: object, login = "manager") {
  const far = openArena();
  const id = await far.pair(first, second, terms);
  return { ...(await mountArena(login, far)), id, card: cardOf(id) };
}

test("a final keeps its card, leaves the count, and no later check changes it, but who knows of a mistake", async () => {
  const { far, id, card, hears, reload } = await withPair(ANNA, TIMUR);
  const counts = () => [textOf("[data-duels-live-total]"), textOf("[data-workday-duel-count]")];
  expect(counts()).toEqual(["6", "6"]);
  await press(`${card} [data-duel-action="finish"]`);
  await answer("Завершить");
  await hears("Заруба обновлена");
  const final = textOf(card);
  // The settled card stays in place while both counters drop from 6 to 5, so they follow the live
  // duels and not the cards on the page.
  expect([final, counts()]).toEqual([expect.stringContaining("Финал зафиксирован · перевод 500 ₽"), ["5", "5"]]);

  // A check entered for the loser after the final must leave the card's text as it was, even when
  // the page has read again.
  far.check("Тимур Садыков", 9000);
  await reload();
  expect(textOf(card)).toBe(final);
  await press('[data-duels-section="history"]');
  await expect.poll(() => textOf("[data-arena-history-row]"), PATIENTLY).toContain("Победитель: Анна Ветрова");
  // The final is called off from the history, where the command looks it up among the audit rows,
  // not among the duels on the cards.
  await press(`[data-duel-cancel-final="${id}"]`);
  await answerPrompt("Лишний ноль");
  await expect.poll(() => textOf("[data-arena-history-row]"), PATIENTLY).toContain("Причина: Лишний ноль");
  // The card spoke of a transfer of 500 ₽; once the final is called off, nothing may remain moved.
  expect(far.moved()).toEqual({});
});

test("a tie asks for the winner and a reason", async () => {
  const { far, id, card, hears } = await withPair(GLEB, SOFYA, { stakeAmount: 500, durationMinutes: 30 });
  await press(`${card} [data-duel-action="finish"]`);
  await answer("Завершить");
  // Finishing alone leaves this duel undecided. The press waits until the page offers the button
  // that names the winner.
  await press(`${card} [data-winner-id="${SOFYA}"]`);
  // Two characters fall short of the minimum of three, so the decision is turned down with a
  // message and the winner has to be pressed again.
  await answerPrompt("да");
  await hears("Укажи причину решения — минимум 3 символа");
  await press(`${card} [data-winner-id="${SOFYA}"]`);
  await answerPrompt("Первый чек\n был её");
  await expect.poll(() => far.photoDuel(id), PATIENTLY).toMatchObject({ status: "settled", winnerEmployeeId: SOFYA });
  // The line break and the space after it reach the server as a single space.
  expect(far.server.switches.requests({ path: /action/ }).at(-1)?.body.reason).toBe("Первый чек был её");
});

test("a command stands on what was shown, and its refusal does not hold back the next decision", async () => {
  const { far, id, card, reload, switches, hears } = await withPair(GLEB, SOFYA, {
    stakeAmount: 500,
    durationMinutes: 30,
  });
  // The command takes its baseline at this press, before the dialog asks for a reason. Whatever
  // happens until the answer comes too late for it.
  await press(`${card} [data-duel-action="cancel"]`);
  // The far side finishes the duel while the dialog is open, and the page reads the result. The
  // waiting command still refers to the old state, hence the 409 below.
  await far.act(id, "finish");
  await reload();
  await answerPrompt("Передумали");
  await expect.poll(() => switches.requests({ path: /action/ }).at(-1)?.status, PATIENTLY).toBe(409);
  // The refused cancellation has changed nothing: the duel is active, and the tie made by the
  // finish still waits for its decision.
  expect(await far.photoDuel(id)).toMatchObject({ status: "active", tieNeedsDecision: true });

  await expect.poll(() => textOf("#duelsWaiting"), PATIENTLY).toContain("Убрать отклонённое предложение");
  // This decision starts from the state read after the finish, so it passes although the refused
  // proposal is still listed. The list then hides itself without its removal button being pressed.
  await press(`${card} [data-winner-id="${SOFYA}"]`);
  await answerPrompt("Первый чек был её");
  await hears("Заруба обновлена");
  expect(await far.photoDuel(id)).toMatchObject({ status: "settled", winnerEmployeeId: SOFYA });
  await expect.poll(() => find("#duelsWaiting").hidden, PATIENTLY).toBe(true);
});

test("an overtaking is told once; a tick without news touches nothing, and none takes the search's focus", async () => {
  const { far, toasts, reload } = await withPair(MARYA, GLEB);
  const news = () => toasts.filter((toast) => toast.startsWith("В зарубе"));
  await userEvent.type(find("[data-duels-search]"), "глеб");
  await expect.poll(cardCount).toBe(1);
  // Narrowing six cards to one by a search must not be taken for a change of leader.
  expect(news()).toEqual([]);
  far.check("Глеб Орлов", 3000);
  // The check puts Глеб ahead. The reload has to report success and bring one toast, while the
  // focus stays in the search field.
  expect(await reload()).toBe(true);
  expect([news(), document.activeElement]).toEqual([
    ["В зарубе сменился лидер: Глеб Орлов"],
    find("[data-duels-search]"),
  ]);

  // Children, attributes and text of the whole page are watched, so replacing a node by an equal
  // one would leave a record too, which comparing the text would miss.
  const touched: MutationRecord[] = [];
  const changes = new MutationObserver((records) => touched.push(...records));
  changes.observe(find("#duelsPage"), { subtree: true, childList: true, attributes: true, characterData: true });
  await reload();
  // Records are delivered asynchronously, and disconnecting drops those still queued, so they are
  // taken out by hand first.
  touched.push(...changes.takeRecords());
  changes.disconnect();
  // A photo marks itself when it has loaded or failed.
  expect(touched.filter(({ target }) => !(target instanceof HTMLImageElement))).toEqual([]);
  expect(news().length).toBe(1);
  await press("[data-duels-search-clear]");
  await expect.poll(cardCount).toBe(6);
});

test("a cold failure offers a retry, a later one keeps the cards, and a denial takes them away", async () => {
  const far = openArena();
  // Refusing before the mount makes the first read fail while the page has nothing to show yet.
  const down = far.server.switches.refuse({ path: /^\/api\/work-day/ }, 500);
  const { reload, open, switches } = await mountArena("manager", far);
  expect(textOf(CONTENT)).toContain("Не удалось открыть арену");
  down.off();
  await press("[data-duels-retry]");
  await expect.poll(cardCount).toBe(5);

  const again = switches.refuse({ path: /^\/api\/work-day/ }, 500);
  // With cards already on the page the same refusal makes the reload resolve to false and leaves
  // all five in place, under a notice about the connection.
  expect([await reload(), cardCount()]).toEqual([false, 5]);
  expect(textOf(CONTENT)).toContain("Сеть обновится после восстановления связи");
  expect(textOf("[data-arena-funnel]")).toContain("самостоятельный вызов");
  again.off();
  // The city duels alone answer 403, yet the photographers' cards have to go with them: the count
  // falls from 5 to 0.
  const denial = switches.refuse({ path: "/api/work-day/city-duels" }, 403);
  await reload();
  expect([cardCount(), textOf(CONTENT)]).toEqual([0, expect.stringContaining("Нет доступа к данным.")]);

  // Who comes back meanwhile sees nothing that was kept from before.
  denial.off();
  // Holding the answer back gives a moment in which the page is opening but has read nothing new.
  // Waiting for the hit makes sure that the request is under way before the cards are counted.
  const asked = switches.hold({ path: "/api/work-day/city-duels" });
  const opened = open("duels");
  await asked.hit;
  expect(cardCount()).toBe(0);
  asked.off();
  await opened;
  expect(cardCount()).toBe(5);
});

test("without a network the arena opens from the device, and its duels can be acted on", async () => {
  const { far, id, card, open, setOnline, hears } = await withPair(ANNA, TIMUR);
  // Going offline before this read is stored would leave the page without data to open from, so
  // the test waits for the exact address, query included.
  await globalThis.TarkelOfflineOperations?.whenReadSaved(
    "/api/work-day/duels?scope=network&date=2026-07-16&city=severogorsk&limit=300",
  );
  const before = textOf(card);
  setOnline(false);
  await open("duels");
  expect([cardCount(), textOf(card), textOf("#duelsSavedNotice")]).toEqual([
    6,
    before,
    expect.stringContaining("Сохранённые данные"),
  ]);
  // Without a network the command is kept instead of failing. When the network is back it reaches
  // the server with no second press, which the last poll shows.
  await press(`${card} [data-duel-action="finish"]`);
  await answer("Завершить");
  await hears("Команда сохранена на устройстве и ожидает подтверждения сервера");
  setOnline(true);
  await expect.poll(() => far.photoDuel(id), PATIENTLY).toMatchObject({ status: "settled" });
});

test("an observer has no form and no buttons; a manager none on other cities' duels or on seasons", async () => {
  const observer = await mountArena("observer");
  expect([cardCount(), has("[data-duel-action], [data-city-duel-action]")]).toEqual([5, false]);
  await press('[data-duels-section="create"]');
  await observer.hears("Режим наблюдателя: изменения недоступны");
  // Asking for the form brings a toast in its place, and the request log holds no write to the
  // workday's addresses.
  expect([has(".duel-composer"), observer.switches.requests({ method: "WRITE", path: /work-day/ })]).toEqual([
    false,
    [],
  ]);

  // The manager is mounted on the observer's far side, so both look at the same duels.
  const { far } = await mountArena("manager", observer.far);
  await press('[data-duels-section="arena"]');
  const { photo, city } = await far.network();
  const foreign = [...photo, ...city].filter(({ readOnlyNetwork }) => readOnlyNetwork);
  // Three duels are marked as read-only for the manager. Their cards must be there, with no button
  // inside.
  expect(foreign.map(({ id }) => [has(cardOf(id)), has(`${cardOf(id)} button`)])).toEqual(Array(3).fill([true, false]));
  await press('[data-duels-section="league"]');
  await expect.poll(() => has("[data-duel-season-select]")).toBe(true);
  // Choosing a season stays possible, while creating or changing one and asking for a rematch are
  // not offered.
  expect(has(".duel-season-create, [data-duel-season-action], [data-duel-rematch]")).toBe(false);
});

test("the owner finishes the season and starts the next", async () => {
  const { far, hears } = await mountArena("owner");
  await press('[data-duels-section="league"]');
  await press('[data-duel-season-action="finish"]');
  await answer("Завершить сезон");
  await hears("Сезон обновлён");
  await press(".duel-season-create summary");
  await enter('.duel-season-create [name="title"]', "Осень");
  await enter('.duel-season-create [name="startsOn"]', "2026-07-17");
  await enter('.duel-season-create [name="endsOn"]', "2026-09-30");
  await press("[data-duel-season-create]");
  await hears("Сезон создан");
  // The form folds itself again once the season has been created.
  expect(has(".duel-season-create[open]")).toBe(false);
  await press('[data-duel-season-action="activate"]');
  // The new season comes first and the finished one second. The empty object matches a third
  // season whatever it contains, so the length of the list is checked as well.
  await expect
    .poll(() => far.get("owner", "/api/work-day/duels/seasons"), PATIENTLY)
    .toMatchObject({ items: [{ title: "Осень", status: "active" }, { status: "finished" }, {}] });
});

test("a rematch is reviewed like a new duel and leads to its card", async () => {
  const far = openArena();
  const id = await far.pair(ANNA, TIMUR, { stakeAmount: 250 });
  // A cancelled duel is enough for a rematch, which needs a row in the history and not a winner.
  await far.act(id, "cancel", { reason: "Дождь" });
  const { hears, duelsOf } = await mountArena("owner", far);
  await press('[data-duels-section="history"]');
  await press(`[data-duel-rematch="${id}"]`);
  // The stake of 250 ₽ comes from the original, since nothing is typed for a rematch.
  await expect.poll(() => textOf(".arena-review")).toContain("250 ₽ с каждого");
  await answer("Запустить и зарезервировать ставки");
  await hears("Заруба обновлена");
  // The rematch gets an id of its own, so the server is asked for it. Were none found, the empty
  // id would match no card and the expectation would fail.
  const [rematch] = await duelsOf(ANNA);
  expect(textOf(cardOf(rematch?.id ?? ""))).toContain("Идёт сейчас");
});

test("while the season has no finals, those that the history shows instead can be played again", async () => {
  const far = openArena();
  const id = await far.pair(ANNA, TIMUR, { stakeAmount: 250 });
  await far.act(id, "cancel", { reason: "Дождь" });
  const season = { title: "Осень", startsOn: "2026-09-01", endsOn: "2026-11-30" };
  // This season begins in September and has no finals, so its archive is empty. The history still
  // lists the cancelled duel, and the rematch has to find it there while this season is selected.
  const { body } = await far.post("owner", "/api/work-day/duels/seasons", season);
  await mountArena("owner", far);
  await press('[data-duels-section="league"]');
  await enter("[data-duel-season-select]", body.id);
  await expect.poll(() => textOf('[data-key="archive"]'), PATIENTLY).toContain("В этом сезоне финалов пока нет");
  await press('[data-duels-section="history"]');
  await press(`[data-duel-rematch="${id}"]`);
  await expect.poll(() => textOf(".arena-review"), PATIENTLY).toContain("250 ₽ с каждого");
});

test("a duel that is decided after its season's end stands in the history, and can be called off there", async () => {
  const far = openArena();
  const earlier = await far.pair(MARYA, GLEB);
  await far.act(earlier, "cancel", { reason: "Дождь" });
  const id = await far.pair(ANNA, TIMUR);
  const { items } = await far.get<DuelSeasonsReply>("owner", "/api/work-day/duels/seasons");
  // The waits set three moments apart: the pair is made, then the season ends, then the duel is
  // decided. Its final therefore falls after the end of the season in which it began.
  far.wait(1);
  await far.post("owner", `/api/work-day/duels/seasons/${items[0]?.id}/action`, { action: "finish" });
  far.wait(1);
  await far.act(id, "finish");
  await mountArena("manager", far);
  await press('[data-duels-section="history"]');
  await press(`[data-duel-cancel-final="${id}"]`);
  await answerPrompt("Лишний ноль");
  await expect.poll(() => textOf("[data-arena-history-row]"), PATIENTLY).toContain("Причина: Лишний ноль");
  // The duel cancelled before the season's end is still listed, so the late final joins the other
  // rows and does not replace them.
  expect(has(`[data-key="${earlier}"]`)).toBe(true);
});

test("a closed day has no form, and says why", async () => {
  const { host, open, hears } = await mountArena();
  // The day is moved back before the page is opened again, since the screen was mounted on a day
  // that is still open.
  host.state.date = "2026-07-10";
  await open("duels");
  await press("[data-duels-new]");
  await hears("Рабочий день закрыт — новую зарубу создать нельзя");
  expect(has(".duel-composer")).toBe(false);
});

test("each view is counted once, and again after a failure", async () => {
  const far = openArena();
  const events = { path: "/api/work-day/arena-events" };
  // The refusal hits one request. The log keeps refused requests too, so both modes appear in it
  // although the first was not accepted.
  far.server.switches.refuse({ ...events, times: 1 });
  const { reload, switches } = await mountArena("manager", far);
  const seen = () => switches.requests(events).map(({ body }) => body.mode);
  await expect.poll(seen).toEqual(["paid", "practice"]);
  // A reload that is quicker than the first one's refusal leaves the repeat to the next.
  const seenAfterReload = () => reload().then(seen);
  // Polling reloads the page on every try, which does no harm: a view that was accepted is not
  // sent again, and just the refused one is repeated.
  await expect.poll(seenAfterReload).toEqual(["paid", "practice", "paid"]);
  await reload();
  expect(seen()).toHaveLength(3);
});
