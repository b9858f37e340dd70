/*
 * Drives the offline workspace in a browser against a server that runs in the same process. The
 * central table, `PROPOSALS`, describes changes that are read for with a network, filled in and
 * submitted without one, and must reach the server once the network is back. Helpers on the
 * server's side read its state and pick rows out of it; those on the page's side save reads, open
 * a form, fill it in and submit it, in that order, because forms are drawn from the saved reads.
 * The later tests cover what the table can't: early refusals, two tabs, sign-out, edits that wait
 * for one another, rights and sparse replies.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { Reply } from "../../../../contracts/reply";
import { forgetCopies } from "../../../../lib/device-copies";
import { asRecord, asRecords, asText } from "../../../../lib/parse";
import { settleCity } from "../../../../server/cities/archive.fixture";
import { cityByCode } from "../../../../server/ground/rights";
import type { City } from "../../../../server/ground/world";
import { type InProcessServer, startInProcess, TEST_DATE } from "../../../../server/in-process";
import { mountScreen } from "../../../../tests/support/mount-screen";

const CITY = "severogorsk";
/**
 * Year and month, the first seven characters of the date: "2026-07-22" would give "2026-07".
 */
const MONTH = TEST_DATE.slice(0, 7);
const VERA = "Вера Зимина";
/** The first bytes of a picture are all that its type is told by. */
const PICTURE = new File([new Uint8Array([0xff, 0xd8, 0xff, 0xe0, 0, 16, 74, 70, 73, 70, 0, 1])], "снимок.jpg", {
  type: "image/jpeg",
});

/**
 * One row of the table. `look` is taken twice: it must differ from `done` while the device is
 * offline, and equal it after the confirmation. A row whose `done` already holds at the start
 * would therefore fail.
 */
interface Proposal {
  /**
   * The test takes "manager" when this is left out.
   */
  login?: string;
  /** What happened before the device read anything. */
  before?(server: InProcessServer): unknown;
  /** The saved reads; the form stands in the section of the last. */
  reads: readonly string[];
  /**
   * The name of the button in the dialog that shows the section.
   */
  section: string;
  /** Of the form's block. */
  form: string;
  /** By the fields' labels. */
  fill?: Readonly<Record<string, string | string[]>>;
  /**
   * Goes into the file input of the opened form, after the other fields.
   */
  file?: File;
  /** What the server holds, read by somebody who sees it, and what it must hold in the end. */
  look(server: InProcessServer): unknown;
  /**
   * Compared with `toEqual`, so matchers such as `expect.any(Number)` may stand in it. An empty
   * list means that no row fits, as after a deletion.
   */
  done: unknown;
}

/**
 * Reads as the owner unless told otherwise, whoever made the proposal. Data that depends on who
 * asks, such as a profile, needs the login passed in.
 */
const get = async (server: InProcessServer, path: string, login = "owner") =>
  (await server.api(login).get<Reply>(path)).body;
/** The members of the rows that fit: one row, if it was applied once. */
const rowsWhere = (rows: unknown, fits: Reply, ...names: string[]) =>
  asRecords(rows)
    .filter((row) => Object.entries(fits).every(([name, value]) => row[name] === value))
    .map((row) => names.map((name) => row[name]));

const DAY = `/api/work-day?city=${CITY}&date=${TEST_DATE}`;
/**
 * Puts a check on the server before the device reads the day, so that the saved copy has one to
 * correct or delete.
 */
const withCheck = (server: InProcessServer) => server.switches.deliverCheck({ employee: VERA, amount: 1500 });
/**
 * Gives the last fitting check as a list of one amount, or undefined if none is left, which is
 * what the deletion expects. Amounts are in minor units here: 1700 in the form is 170_000 in the
 * result.
 */
const checksOf = async (server: InProcessServer) =>
  rowsWhere(asRecord((await get(server, DAY)).offlineCurrent).checks, { employee_name: VERA }, "amount_minor").at(-1);

const financeRead = (kind: string, city = CITY) => `/api/finance/offline-context?kind=${kind}&city=${city}`;
/**
 * Finance contexts keep their readable lists under `offlineDisplay`, unlike the replies whose rows
 * lie at the top.
 */
const displayed = async (server: InProcessServer, path: string) => asRecord((await get(server, path)).offlineDisplay);
/**
 * The comment is what identifies a payout here, so a case must use one that no other payout has. A
 * payout made twice would show as two rows.
 */
const payouts = (note: string) => async (server: InProcessServer) =>
  rowsWhere((await displayed(server, financeRead("payroll"))).payouts, { note }, "amount", "employee");
/**
 * A closed month gives one row and an open one gives none, so closing expects [[true]] and
 * reopening expects an empty list.
 */
const closureOf = (month: string) => async (server: InProcessServer) =>
  rowsWhere((await displayed(server, financeRead("director", "personal"))).closures, { month }, "closed");

const CITIES = "/api/cities?all=1";
const cityOf =
  (code: string, ...names: string[]) =>
  async (server: InProcessServer) =>
    rowsWhere((await get(server, CITIES)).cities, { code }, ...names);
/**
 * `tgId` is compared strictly and so must be given as text. A person who is not in the team gives
 * an empty list.
 */
const memberOf = (tgId: string) => async (server: InProcessServer) =>
  rowsWhere((await get(server, "/api/cities/1/team")).items, { tgId }, "adminRole", "workRole");

/** A colleague's change that may be undone. */
const withEvent = (server: InProcessServer) =>
  server.api("manager").post("/api/inventory", { city: CITY, id: "1001", comment: "Царапина" });
/**
 * Decides on the event ahead of the device. Its reason, "Раньше", differs from what the forms
 * type, so `reviewOf` can tell the earlier decision from the proposed one.
 */
const decideEvent =
  (action: string, login = "owner") =>
  (server: InProcessServer) =>
    server.api(login).post(`/api/audit-review/${action}`, { targetKey: "audit_event:1", reason: "Раньше" });
/**
 * Looks at event 1, the one that `decideEvent` addresses. Before a review both members are
 * undefined, which keeps the check before sending from passing by accident.
 */
const reviewOf = async (server: InProcessServer) => {
  const event = asRecords((await get(server, "/api/audit")).events).find(({ id }) => id === 1);
  const { status, reason } = asRecord(event?.review);
  return [status, reason];
};

const STOCK = `/api/inventory?city=${CITY}`;
/**
 * An item that has left the list altogether gives an empty list, while one that remains with
 * nothing in stock gives [[0]]. The write-off and the finished stock-take rely on this difference.
 */
const itemOf =
  (id: string, ...names: string[]) =>
  async (server: InProcessServer) =>
    rowsWhere((await get(server, STOCK)).items, { id }, ...names);
const STOCKTAKE = `/api/inventory/audit?city=${CITY}`;
const startStocktake = (server: InProcessServer) =>
  server.api("owner").post("/api/inventory/audit/start", { city: CITY });
/** All but the first lines, which are left to the device. */
async function countAll(server: InProcessServer, left = 0): Promise<void> {
  // The lines exist only once a stock-take has been started, and their ids are read back for
  // marking.
  await startStocktake(server);
  const audit = asRecord((await get(server, STOCKTAKE)).audit);
  for (const [index, { id }] of asRecords(audit.lines).entries()) {
    if (index < left) continue;
    // The very first line is marked missing and the others as found. With `left` at 3, the first
    // line is among those skipped, so the marks made here are "ok" throughout.
    const mark = index ? { verdict: "ok" } : { verdict: "missing", comment: "Нет в шкафу" };
    await server.api("owner").post("/api/inventory/audit/check", { auditId: audit.id, lineId: id, ...mark });
  }
}
const SHOTS = `/api/inventory-audit/files?city=${CITY}&month=${MONTH}`;
const ITEM_FILES = "/api/inventory/1001/files";
const namesIn =
  (path: string, list = "items") =>
  async (server: InProcessServer) =>
    asRecords((await get(server, path))[list]).map(({ name }) => name);
/**
 * For files that are put on the server directly, where the request takes a data URL. The forms get
 * `PICTURE` instead.
 */
const PHOTO_DATA = "data:image/jpeg;base64,/9j/4AAQSkZJRgAB";

const POSTS = `/api/posts?city=${CITY}`;
const postsCalled = (title: string) => async (server: InProcessServer) =>
  rowsWhere((await get(server, POSTS)).items, { title }, "status", "photoCount");
const STAFF = `/api/employees?city=${CITY}`;
const staffCalled = (full_name: string) => async (server: InProcessServer) =>
  rowsWhere((await get(server, STAFF)).employees, { full_name }, "phone", "status", "has_avatar");
/**
 * Both broadcast cases send the same text, and the mode tells which of them arrived.
 */
const broadcasts = async (server: InProcessServer) =>
  rowsWhere((await get(server, "/api/broadcasts")).items, { text: "Сбор в девять" }, "mode");

const PLAN = `/api/operations/day-plan?city=${CITY}&date=${TEST_DATE}`;

/**
 * Shared by the duel cases, keyed by the fields' labels. The comment serves `duelsIn` as the mark
 * of the new duel, and the typed "150" must come back as the number 150.
 */
const STAKE = { "Размер ставки (сумма или %)": "150", Комментарий: "До последнего кадра" };
/**
 * Duels of people and of cities come in separate lists. They are pooled, so that one look serves
 * both and `kind` tells them apart.
 */
const duelsIn = (path: string) => async (server: InProcessServer) => {
  const { photo, city } = await get(server, path);
  return rowsWhere([photo, city].flatMap(asRecords), { wagerComment: STAKE.Комментарий }, "kind", "stakeAmount");
};
const ARENA = `/api/work-day/duels?city=${CITY}&date=${TEST_DATE}`;
const PEOPLE = `/api/work-day/duels/participants?city=${CITY}&date=${TEST_DATE}`;

const FINANCE = "Финансовые предложения";
const HISTORY = "История и расхождения";

/**
 * The keys become the names of the tests. A new case needs a `look` that sees the effect on the
 * server itself, not on the page.
 */
const PROPOSALS: Readonly<Record<string, Proposal>> = {
  "a payout": {
    login: "owner",
    reads: [financeRead("payroll")],
    section: FINANCE,
    form: "Выплата сотруднику (сохранённый каталог)",
    fill: { Сотрудник: "101", "Месяц выплаты": MONTH, "Сумма выплаты": "1000,00", Комментарий: "без связи" },
    look: payouts("без связи"),
    done: [[1000, expect.stringContaining("Анна Ветрова")]],
  },
  "a payout's comment": {
    reads: [financeRead("payroll")],
    section: FINANCE,
    form: "Комментарий выплаты · Анна Миронова",
    fill: { Комментарий: "наличными" },
    look: payouts("наличными"),
    done: [[expect.any(Number), expect.stringContaining("Анна Миронова")]],
  },
  "a decision on an expense": {
    login: "owner",
    reads: [financeRead("expenses")],
    section: FINANCE,
    form: "Решение по расходу · Аккумулятор для камеры",
    fill: { Решение: "approved" },
    // The comment is matched by its beginning, as the form's title is, so words that follow it
    // make no difference.
    look: async (server) =>
      asRecords((await displayed(server, financeRead("expenses"))).expenses)
        .filter(({ comment }) => asText(comment).startsWith("Аккумулятор для камеры"))
        .map(({ approval }) => approval),
    done: ["approved"],
  },
  "a month's closure": {
    login: "owner",
    // Done before the device reads, so that the closed day in June is already part of the saved
    // context from which the form is drawn.
    before: (server) =>
      server.api("owner").post("/api/work-day/commit", { city: "zarechye", date: "2026-06-24", status: "closed" }),
    reads: [financeRead("director", "personal")],
    section: FINANCE,
    form: "Предложить закрытие месяца",
    fill: { Месяц: "2026-06" },
    look: closureOf("2026-06"),
    done: [[true]],
  },
  "a month's reopening": {
    login: "owner",
    reads: [financeRead("director", "personal")],
    section: FINANCE,
    form: "Предложить переоткрытие месяца",
    fill: { "Закрытый месяц": "2026-05" },
    look: closureOf("2026-05"),
    done: [],
  },

  "a corrected check": {
    before: withCheck,
    reads: [DAY],
    section: "Рабочий день",
    form: `Изменить чек · ${VERA}`,
    fill: { "Новая сумма": "1700", "Причина уменьшения / правки": "Ошибка кассы" },
    look: checksOf,
    done: [170_000],
  },
  "a deleted check": {
    before: withCheck,
    reads: [DAY],
    section: "Рабочий день",
    form: `Предложить удаление чека · ${VERA}`,
    fill: { "Причина удаления": "Дубль" },
    look: checksOf,
    done: undefined,
  },

  "a new city": {
    login: "owner",
    reads: [CITIES],
    section: "Города",
    form: "Создать город",
    fill: { "Код города": "tihvin", Название: "Тихвин", "Таймзона IANA": "Europe/Moscow", "Код страны": "RU" },
    look: cityOf("tihvin", "title"),
    done: [["Тихвин"]],
  },
  "a city's title": {
    login: "owner",
    reads: [CITIES],
    section: "Города",
    form: "Название, страна и таймзона",
    fill: { Название: "Северогорск-2" },
    look: cityOf(CITY, "title"),
    done: [["Северогорск-2"]],
  },
  "a city's connection": {
    login: "owner",
    reads: [CITIES],
    section: "Города",
    form: "Запросить подключение / сверку города",
    // Counts the events instead of looking for one: a request carried out twice would give 2.
    look: async (server) => rowsWhere((await get(server, "/api/audit")).events, { action: "city.provision" }).length,
    done: 1,
  },
  "a city's archiving": {
    login: "owner",
    // Changes the city on the server before the screen is mounted, so the saved list is read after
    // it.
    before: (server) => settleCity(server, CITY),
    reads: [CITIES],
    section: "Города",
    form: "Предложить архивацию города",
    look: cityOf(CITY, "is_active"),
    done: [[false]],
  },
  "a new member of a city's team": {
    login: "owner",
    reads: [CITIES],
    section: "Города",
    form: "Добавить участника команды",
    fill: { "Числовой ID Telegram": "104" },
    look: memberOf("104"),
    done: [["member", "member"]],
  },
  "a member's roles": {
    login: "owner",
    reads: [CITIES],
    section: "Города",
    form: "Роли участника · anna_vetrova",
    fill: { "Админ-чат Telegram": "moderator" },
    look: memberOf("101"),
    done: [["moderator", "member"]],
  },
  "a member's removal": {
    login: "owner",
    reads: [CITIES],
    section: "Города",
    form: "Убрать участника · anna_vetrova",
    look: memberOf("101"),
    done: [],
  },

  "an undone change": {
    login: "owner",
    before: withEvent,
    reads: ["/api/audit?limit=20"],
    section: HISTORY,
    form: "Предложить отмену изменения",
    fill: { "Причина отмены": "Не та камера" },
    look: itemOf("1001", "comment"),
    done: [[""]],
  },
  "an explanation": {
    login: "regional",
    before: withEvent,
    reads: ["/api/audit?limit=20"],
    section: HISTORY,
    form: "Передать на проверку",
    fill: { Объяснение: "Камера упала" },
    file: PICTURE,
    look: reviewOf,
    done: ["submitted", "Камера упала"],
  },
  "a review's result": {
    login: "owner",
    before: withEvent,
    reads: ["/api/audit?limit=20"],
    section: HISTORY,
    form: "Зафиксировать результат разбора",
    fill: { Результат: "Всё верно" },
    look: reviewOf,
    done: ["resolved", "Всё верно"],
  },
  "a review's return": {
    login: "owner",
    // The elements are awaited from left to right. The event has to exist before it can be
    // resolved, and it has to be resolved before it can be returned for review.
    before: async (server) => [await withEvent(server), await decideEvent("resolve")(server)],
    reads: ["/api/audit?limit=20"],
    section: HISTORY,
    form: "Вернуть на проверку",
    fill: { Причина: "Есть вопрос" },
    look: reviewOf,
    done: ["reopened", "Есть вопрос"],
  },
  "the result of a discrepancy without an event": {
    login: "owner",
    reads: ["/api/integrity-center"],
    section: HISTORY,
    form: "Зафиксировать результат разбора",
    fill: { Результат: "Камера нашлась" },
    // There is no event to look up in this case, so the summary's count of resolved discrepancies
    // is the evidence.
    look: async (server) => asRecord((await get(server, "/api/integrity-center")).summary).resolved,
    done: 1,
  },

  "an item's quantity": {
    reads: [STOCK],
    section: "Инвентарь",
    form: "Количество и состояние",
    fill: { Количество: "3", Комментарий: "Нашли ещё две" },
    look: itemOf("1001", "qty", "comment"),
    done: [[3, "Нашли ещё две"]],
  },
  "an item that goes to repair": {
    reads: [STOCK],
    section: "Инвентарь",
    form: "Количество и состояние",
    fill: { Состояние: "repair" },
    look: itemOf("1001", "status", "repair_qty"),
    done: [["repair", 1]],
  },
  "a write-off": {
    login: "owner",
    reads: [STOCK],
    section: "Инвентарь",
    form: "Списать позицию",
    fill: { "Причина списания": "Разбита" },
    file: PICTURE,
    look: itemOf("1001", "qty"),
    done: [],
  },
  "a counted line": {
    before: startStocktake,
    reads: [STOCKTAKE],
    section: "Инвентарь",
    form: "Результат сверки",
    fill: { Результат: "diff", "Фактическое количество": "4", "Причина / комментарий": "Лишние" },
    // Looks at the first line because `openForm` takes the first form of that title. The quantity
    // is typed as "4" and held as a number.
    look: async (server) => {
      const [line] = asRecords(asRecord((await get(server, STOCKTAKE)).audit).lines);
      return [line?.verdict, line?.qty_actual, line?.comment];
    },
    done: ["diff", 4, "Лишние"],
  },
  "a finished stock-take": {
    // Counts the whole list on the server, so what is left for the device is the finish.
    // `countAll` marks the first line missing, and that is why item 1001 ends with a quantity of
    // 0.
    before: (server) => countAll(server),
    reads: [STOCKTAKE],
    section: "Инвентарь",
    form: "Завершить ревизию и применить расхождения",
    look: itemOf("1001", "qty"),
    done: [[0]],
  },
  "a stock-take's photo": {
    reads: [SHOTS],
    section: "Инвентарь",
    form: "Добавить фото ревизии",
    fill: { Название: "Шкаф" },
    file: PICTURE,
    look: namesIn(SHOTS),
    done: ["Шкаф"],
  },
  "a stock-take's deleted photo": {
    // The photo must be on the server before the read, or the saved list would have nothing to
    // delete.
    before: (server) =>
      server.api("manager").post("/api/inventory-audit/files", { city: CITY, month: MONTH, data: PHOTO_DATA }),
    reads: [SHOTS],
    section: "Инвентарь",
    form: "Удалить фото с сервера",
    look: namesIn(SHOTS),
    done: [],
  },
  "an item's file": {
    reads: [ITEM_FILES],
    section: "Инвентарь",
    form: "Добавить файл",
    fill: { Название: "Чек" },
    file: PICTURE,
    look: namesIn(ITEM_FILES),
    done: ["Чек"],
  },
  "an item's deleted file": {
    // As with the stock-take's photo, the file is there first and the read that saves it comes
    // after.
    before: (server) => server.api("manager").post(ITEM_FILES, { name: "Чек", data: PHOTO_DATA }),
    reads: [ITEM_FILES],
    section: "Инвентарь",
    form: "Удалить файл с сервера",
    look: namesIn(ITEM_FILES),
    done: [],
  },
  "a model's photo": {
    reads: [ITEM_FILES],
    section: "Инвентарь",
    form: "Добавить фото модели",
    fill: { Название: "A65" },
    file: PICTURE,
    // Photos of a model lie in `binaryFiles` and not in the `items` that `namesIn` reads by
    // default.
    look: async (server) => rowsWhere((await get(server, ITEM_FILES)).binaryFiles, { kind: "model-photo" }).length,
    done: 1,
  },

  "the own contacts and photo": {
    reads: ["/api/profile/offline-context"],
    section: "Свой профиль",
    form: "Контакты и фото профиля",
    fill: { Телефон: "+79005550199", Telegram: "@olga_new" },
    file: PICTURE,
    // Read as the manager, the login that the case proposes with. The default owner would see
    // another profile.
    look: async (server) => {
      const { phone, contact_telegram, avatar_version } = asRecord(
        asRecord((await get(server, "/api/profile/offline-context", "manager")).offlineCurrent).row,
      );
      // The handle is typed with an "@" and held without it. The avatar's version can't be
      // foretold, so it is reduced to whether there is one.
      return [phone, contact_telegram, Boolean(avatar_version)];
    },
    done: ["+79005550199", "olga_new", true],
  },
  "a personal broadcast": {
    reads: ["/api/broadcasts/targets"],
    section: "Рассылки",
    form: "Личная рассылка",
    fill: { "Текст сообщения": "Сбор в девять", Получатели: ["101", "102"] },
    look: broadcasts,
    done: [["personal"]],
  },
  "a broadcast to work chats with a picture": {
    reads: ["/api/broadcasts/targets"],
    section: "Рассылки",
    form: "Рассылка в рабочие чаты с вложением",
    fill: { "Текст сообщения": "Сбор в девять", Города: [CITY], Канал: "both" },
    file: PICTURE,
    look: broadcasts,
    done: [["workchats"]],
  },
  "a new employee": {
    reads: [STAFF],
    section: "Сотрудники",
    form: "Новый сотрудник",
    fill: { "Фамилия и имя": "Мила Орлова", Телефон: "+79005550777" },
    file: PICTURE,
    look: staffCalled("Мила Орлова"),
    done: [["+79005550777", "active", true]],
  },
  "an employee's contacts": {
    reads: [STAFF],
    section: "Сотрудники",
    form: "Контакты и фото сотрудника",
    fill: { Телефон: "+79005550777" },
    look: staffCalled("Анна Ветрова"),
    done: [["+79005550777", "active", false]],
  },
  "a new post": {
    reads: [POSTS],
    section: "Посты",
    form: "Новый пост",
    fill: { Название: "Скидка", Текст: "Только сегодня" },
    file: PICTURE,
    look: postsCalled("Скидка"),
    done: [["draft", 1]],
  },
  "a post's text": {
    reads: [POSTS],
    section: "Посты",
    form: "Редактировать текст",
    fill: { Название: "Лучшие отзывы" },
    look: postsCalled("Лучшие отзывы"),
    done: [["draft", 0]],
  },
  "the text of a post that goes on waiting for its approval": {
    // `submit: true` makes the post wait for approval. The expected "pending" then shows that a
    // change of the text does not send it back to a draft.
    before: (server) => server.api("manager").post("/api/posts", { title: "Ждёт", body: "", city: CITY, submit: true }),
    reads: [POSTS],
    section: "Посты",
    form: "Редактировать текст",
    fill: { Название: "Ждёт решения" },
    look: postsCalled("Ждёт решения"),
    done: [["pending", 0]],
  },
  "an approved post": {
    login: "owner",
    reads: [POSTS],
    section: "Посты",
    form: "Согласовать",
    look: postsCalled("Новая точка на Причале"),
    done: [["approved", expect.any(Number)]],
  },
  "a rejected post": {
    login: "owner",
    reads: [POSTS],
    section: "Посты",
    form: "Отклонить",
    fill: { Причина: "Рано" },
    look: postsCalled("Новая точка на Причале"),
    done: [["rejected", expect.any(Number)]],
  },
  "a deleted post": {
    reads: [POSTS],
    section: "Посты",
    form: "Удалить пост",
    look: postsCalled("Отзывы гостей"),
    done: [],
  },

  "a day plan's comment": {
    reads: [PLAN],
    section: "Командные планы",
    form: "Комментарий к плану",
    fill: { Комментарий: "Ждём дождь" },
    // The header's comment is a plain text, so `done` is one as well, without the nested lists
    // that `rowsWhere` gives.
    look: async (server) => asRecord((await get(server, PLAN)).header).summaryNote,
    done: "Ждём дождь",
  },
  "a row's comment and risk": {
    reads: [PLAN],
    section: "Командные планы",
    form: "Комментарий и риск",
    fill: { Комментарий: "Опоздает", "Причина риска": "Экзамен", Риск: "watch" },
    // The form has risk and reason as two flat fields; the server holds them as one object. The
    // first row of the roster belongs to the first form of that title.
    look: async (server) => {
      const [row] = asRecords((await get(server, PLAN)).roster);
      return [row?.note, row?.risk];
    },
    done: ["Опоздает", { level: "watch", reason: "Экзамен" }],
  },
  "a day off": {
    login: "photographer",
    reads: ["/api/my/availability?from=2026-07-20&to=2026-07-26"],
    section: "Смены",
    form: "Доступность · 22.07 ср",
    fill: { Доступность: "unavailable", Комментарий: "Экзамен" },
    // Availability is read as the photographer who proposed it, since the path names no person.
    // The reply covers a week, and the day picks out the changed one.
    look: async (server) =>
      rowsWhere(
        (await get(server, "/api/my/availability?from=2026-07-20&to=2026-07-26", "photographer")).days,
        { day: "2026-07-22" },
        "status",
        "note",
      ),
    done: [["unavailable", "Экзамен"]],
  },
  "a task template": {
    reads: ["/api/tasks/templates"],
    section: "Задачи",
    form: "Новый шаблон задачи",
    fill: { Название: "Помыть стенд", "Нужно фото": "yes", "Пункты списка (по строке)": "Вода\n\nТряпка" },
    // The checklist is typed with an empty line in the middle and must arrive as two items, and
    // the chosen "yes" as true.
    look: async (server) =>
      rowsWhere(
        (await get(server, "/api/tasks/templates")).templates,
        { title: "Помыть стенд" },
        "need_photo",
        "checklist",
      ),
    done: [[true, [{ text: "Вода" }, { text: "Тряпка" }]]],
  },
  "a document's name": {
    reads: [`/api/documents/browse?city=${CITY}`],
    section: "Документы",
    form: "Переименовать",
    fill: { Название: "Карта точек" },
    // The new title is searched for among the documents of the city, and exactly one must bear it.
    look: async (server) =>
      rowsWhere((await get(server, `/api/documents/browse?city=${CITY}`)).documents, { title: "Карта точек" }).length,
    done: 1,
  },

  "a challenge": {
    login: "photographer",
    reads: ["/api/my/duels"],
    section: "Арена",
    form: "Вызвать соперника",
    fill: STAKE,
    look: duelsIn(ARENA),
    done: [["photo_pair", 150]],
  },
  "a duel of two photographers": {
    reads: [PEOPLE, ARENA],
    section: "Арена",
    form: "Новое соревнование фотографов",
    fill: { "Второй участник": "102", ...STAKE },
    look: duelsIn(ARENA),
    done: [["photo_pair", 150]],
  },
  "a duel of several photographers": {
    reads: [PEOPLE, ARENA],
    section: "Арена",
    form: "Новое групповое соревнование фотографов",
    fill: { "От двух до пяти участников": ["101", "102"], ...STAKE },
    look: duelsIn(ARENA),
    done: [["photo_group", 150]],
  },
  "a duel across cities": {
    login: "owner",
    reads: [ARENA, PEOPLE],
    section: "Арена",
    form: "Межгородское соревнование фотографов",
    fill: { "От двух до пяти фотографов из разных городов": ["101", "201"], ...STAKE },
    look: duelsIn(ARENA),
    done: [["photo_group", 150]],
  },
  "a duel of two cities": {
    login: "owner",
    reads: [ARENA],
    section: "Арена",
    form: "Новое соревнование городов",
    fill: { "Второй город": "primorsk", ...STAKE },
    look: duelsIn(ARENA),
    done: [["city_pair", 150]],
  },
  "a duel of several cities": {
    login: "owner",
    reads: [ARENA],
    section: "Арена",
    form: "Новое групповое соревнование городов",
    fill: { "Города (включая Северогорск)": [CITY, "primorsk", "zarechye"], ...STAKE },
    look: duelsIn(ARENA),
    done: [["city_group", 150]],
  },
};

const dialog = page.getByRole("dialog", { name: "Работа без связи" });

/**
 * The full text after a confirmation while the form is still on the screen. `submit` is content
 * with its beginning, or with the words for a queued change.
 */
const CONFIRMED = "Сервер подтвердил изменение. Обновите сохранённый раздел.";

/**
 * Must run while the network is on. It waits until each reply is stored on the device, because
 * going offline right after the request could leave the workspace without a copy to draw from.
 * Without an engine the comparison with `true` fails instead of being skipped.
 */
async function readAll(paths: readonly string[]): Promise<void> {
  const engine = globalThis.TarkelOfflineOperations;
  for (const path of paths) {
    await engine?.read(path);
    expect(await engine?.whenReadSaved(path)).toBe(true);
  }
}

/** The block of the first form whose title begins so, or of a later one. */
async function openForm(title: string, index = 0): Promise<Element> {
  // The queries below look just once, so the wait for the title has to come before them.
  await expect.element(dialog.getByText(title).first()).toBeVisible();
  const summaries = [...document.querySelectorAll("#offlineWorkspace summary")];
  // Titles are matched by their beginning, so a caller may leave out a person's name or a date at
  // the end. `index` picks among forms that begin alike, in the order of the page.
  const summary = summaries.filter(({ textContent }) => textContent?.startsWith(title))[index];
  const block = summary?.parentElement;
  if (!summary || !block) throw new Error(`no form «${title}»`);
  // A click on a summary toggles its block, so one that is already open must not be clicked.
  if (!block.hasAttribute("open")) await userEvent.click(summary);
  // The form may appear some time after the block opens, and `fillIn` would not find its fields
  // before that.
  await expect.poll(() => block.querySelector("form")).toBeTruthy();
  return block;
}

/**
 * Fills the fields in the order given. A label that is not found stops the test with its name, so
 * a renamed field does not pass unnoticed.
 */
async function fillIn(block: Element, values: NonNullable<Proposal["fill"]>): Promise<void> {
  for (const [label, value] of Object.entries(values)) {
    // The label's text must match exactly, unlike a form's title.
    const field = [...block.querySelectorAll("label")].find(
      (each) => each.querySelector(".field-label")?.textContent === label,
    );
    const control = field?.querySelector("input, select, textarea");
    if (!control) throw new Error(`no field «${label}»`);
    // An option can be chosen by its value or by its visible text, so both "101" and a person's
    // name work. A list of values chooses several.
    if (control instanceof HTMLSelectElement) await userEvent.selectOptions(control, value);
    else await userEvent.fill(control, asText(value));
  }
}

/**
 * Undefined as long as the block shows no status; the polls simply try again.
 */
const statusOf = (block: Element) => block.querySelector('[role="status"]')?.textContent;

/**
 * For forms that are expected to be accepted. Where a refusal or a wait is expected, the tests
 * press the button themselves, since the poll here would time out.
 */
async function submit(block: Element): Promise<void> {
  // The fallback to the block satisfies the types. Without a button the click sends nothing, and
  // the poll that follows reports the failure.
  await userEvent.click(block.querySelector('[type="submit"]') ?? block);
  // With a network the answer may come before anybody looks.
  await expect.poll(() => statusOf(block)).toMatch(/^(Сохранено в очереди|Сервер подтвердил)/);
}

// Order matters throughout: the server is prepared, the screen mounted, the reads saved, and then
// the network goes. What the form offers can thus come from the device alone.
test.each(Object.entries(PROPOSALS))("%s, proposed without a network, is applied once", async (_name, proposal) => {
  const { login = "manager", before, reads, section, form, fill = {}, file, look, done } = proposal;
  const server = startInProcess();
  await before?.(server);
  const { setOnline } = await mountScreen("offline.workspace", login, { server });
  await readAll(reads);
  setOnline(false);
  expect(await globalThis.TarkelOfflineOperations?.open()).toBe(true);
  const pill = dialog.getByRole("button", { name: section }).first();
  // A section that is shown already has its button pressed, and pressing it again is avoided.
  if (pill.element().getAttribute("aria-pressed") !== "true") await pill.click();
  const block = await openForm(form);
  await fillIn(block, fill);
  if (file) await userEvent.upload(block.querySelector('[type="file"]') ?? block, file);
  await submit(block);
  // Nothing may have reached the server yet. This also proves that the expected state was not
  // there from the start.
  expect(await look(server)).not.toEqual(done);

  setOnline(true);
  // The same block is watched, so the status has to change in the open form without a reload.
  await expect.poll(() => statusOf(block)).toBe(CONFIRMED);
  // Looked at once, after the confirmation. For looks that return rows, a change applied twice
  // would add a row or a count and no longer be equal.
  expect(await look(server)).toEqual(done);
});

test("a discrepancy that is decided without a network says what it is about, when it came and how much is missing", async () => {
  const { setOnline } = await mountScreen("offline.workspace", "owner");
  await readAll(["/api/integrity-center"]);
  setOnline(false);
  await globalThis.TarkelOfflineOperations?.open();
  const titles = () => [...document.querySelectorAll("#offlineWorkspace h4")].map(({ textContent }) => textContent);
  // `toContain` on a list wants one title that is equal as a whole, so the no-break spaces in the
  // sum have to be written out; ordinary ones would not match.
  await expect.poll(titles).toContain("Недостача по ревизии: Sony A57 · 13.07.2026 · 12\u00a0000\u00a0₽");
});

// Pairs of the expected words and a proposal that breaks one rule: a result that is not filled in,
// a sum of 1000,50 where whole units are wanted, and a group duel with one city.
test.each<[string, Pick<Proposal, "reads" | "section" | "form" | "fill">]>([
  [
    "Укажи причину изменения",
    { reads: ["/api/integrity-center"], section: HISTORY, form: "Зафиксировать результат разбора" },
  ],
  [
    "Введите сумму без копеек",
    {
      reads: [financeRead("payroll")],
      section: FINANCE,
      form: "Выплата сотруднику (сохранённый каталог)",
      fill: { Сотрудник: "101", "Месяц выплаты": MONTH, "Сумма выплаты": "1000,50" },
    },
  ],
  [
    "Выберите минимум два города",
    {
      reads: [ARENA],
      section: "Арена",
      form: "Новое групповое соревнование городов",
      fill: { "Города (включая Северогорск)": [CITY], ...STAKE },
    },
  ],
])("what the server would refuse hours later is refused at once: %s", async (words, proposal) => {
  const { setOnline } = await mountScreen("offline.workspace", "owner", { server: startInProcess() });
  await readAll(proposal.reads);
  setOnline(false);
  await globalThis.TarkelOfflineOperations?.open();
  // Uses the section that the workspace opens with, so `section` in these cases is not read.
  const block = await openForm(proposal.form);
  await fillIn(block, proposal.fill ?? {});
  // Pressed directly, because `submit` waits for words of acceptance that must not come here.
  await userEvent.click(block.querySelector('[type="submit"]') ?? block);
  await expect.poll(() => statusOf(block)).toBe(`${words} · исходная форма сохранена`);
  // The status alone would not prove it: the queue has to be empty, so nothing is left to be sent
  // later.
  expect(await globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
});

test("a city competes neither with an archived one nor for another currency", async () => {
  const server = startInProcess();
  // Archived before the reads, so that the saved copy already knows of it.
  cityByCode(server.world, "zarechye").isArchived = true;
  const { setOnline } = await mountScreen("offline.workspace", "owner", { server });
  await readAll([ARENA]);
  setOnline(false);
  await globalThis.TarkelOfflineOperations?.open();
  const block = await openForm("Новое соревнование городов");
  // The first list of the form holds the possible rivals.
  const [rivals] = block.querySelectorAll("select");
  // The rule is worked out again from the server's cities, so the test holds for whichever cities
  // are there: another city, the same currency, not archived.
  const isFit = ({ code, currencyCode, isArchived }: City) => code !== CITY && currencyCode === "RUB" && !isArchived;
  const fit = server.world.cities.filter(isFit).map(({ code }) => code);
  // Both sides are sorted, since the question is which cities are offered and not in what order.
  expect([...(rivals?.options ?? [])].map(({ value }) => value).sort()).toEqual(fit.sort());
});

/** Marks the line as the person in the cellar does. */
async function markLine(index: number, values: Readonly<Record<string, string>>): Promise<void> {
  const block = await openForm("Результат сверки", index);
  await fillIn(block, values);
  await submit(block);
}

test("a stock-take that is counted and finished without a network changes the stock", async () => {
  const server = startInProcess();
  // Leaves the first three lines unmarked for the device and marks the rest as found, so that
  // three marks made offline complete the count.
  await countAll(server, 3);
  const { setOnline } = await mountScreen("offline.workspace", "manager", { server });
  await readAll([STOCKTAKE]);
  setOnline(false);
  await globalThis.TarkelOfflineOperations?.open();
  await markLine(0, { Результат: "diff", "Фактическое количество": "5", "Причина / комментарий": "Нашлись" });
  await markLine(1, { Результат: "missing", "Причина / комментарий": "Нет в шкафу" });
  await markLine(2, { Результат: "ok" });
  // Submitted after the three marks and still offline, so it is accepted although the server has
  // not heard of them.
  const finish = await openForm("Завершить ревизию и применить расхождения");
  await submit(finish);
  setOnline(true);
  // The finish was queued last, and its confirmation is what the look at the stock waits for.
  await expect.poll(() => statusOf(finish)).toBe(CONFIRMED);
  // The differing line takes the typed quantity of 5, the missing one drops to 0, and the one
  // found in order keeps its 1.
  expect(await Promise.all(["1001", "1002", "1003"].map((id) => itemOf(id, "qty")(server)))).toEqual([
    [[5]],
    [[0]],
    [[1]],
  ]);
});

// Plays two tabs in one page by swapping the stored draft under the form: `typed` is the draft
// before sending, `sent` the same draft after it.
test("a payout that two tabs show is paid once, though it is sent from both", async () => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("offline.workspace", "owner", { server });
  await readAll([financeRead("payroll")]);
  setOnline(false);
  const engine = globalThis.TarkelOfflineOperations;
  await engine?.open();
  // The key under which the payout form stores its draft. It must match the form's own key, or the
  // swaps below would touch nothing.
  const key = `finance:payroll:${CITY}|payout`;
  const keep = (draft: unknown) => engine?.saveDraft(key, draft, Date.now() + 60_000);
  const block = await openForm("Выплата сотруднику");
  await fillIn(block, { Сотрудник: VERA, "Месяц выплаты": MONTH, "Сумма выплаты": "1000", Комментарий: "Одна" });
  // The draft is saved some time after the typing; read earlier, `typed` could be incomplete.
  await expect.poll(() => statusOf(block)).toBe("Черновик сохранён на устройстве");
  const typed = await engine?.getDraft(key);
  await submit(block);
  // The mark that the draft is on its way may be stored after the status has changed, so it is
  // waited for before `sent` is taken.
  await expect.poll(async () => asRecord(await engine?.getDraft(key)).isPending).toBe(true);
  const sent = await engine?.getDraft(key);

  // The form as the other tab has it: drawn before the payout was sent.
  await keep(typed);
  // Redraws the section from the draft put back just now. The form takes the payout for unsent,
  // and its button can be pressed again.
  await dialog.getByRole("button", { name: "Обновить сохранённый раздел" }).click();
  const again = dialog.getByRole("button", { name: "Сохранить для отправки" }).first();
  await expect.element(again).toBeEnabled();
  // Now the store knows that the payout was sent while the drawn form does not, as in a second tab
  // left open.
  await keep(sent);
  await again.click();
  await expect.element(dialog.getByText("Предложение сохранено · результат смотрите в очереди")).toBeVisible();
  setOnline(true);
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  // The queue is empty by now, so a second payout would have arrived and be counted.
  expect(await payouts("Одна")(server)).toHaveLength(1);
});

test("a payout that has arrived is not offered once more after a sign-out", async () => {
  const { setOnline } = await mountScreen("offline.workspace", "owner", { server: startInProcess() });
  const engine = globalThis.TarkelOfflineOperations;
  await readAll([financeRead("payroll")]);
  setOnline(false);
  await engine?.open();
  const block = await openForm("Выплата сотруднику");
  await fillIn(block, { Сотрудник: VERA, "Месяц выплаты": MONTH, "Сумма выплаты": "1000" });
  await submit(block);
  setOnline(true);
  await expect.poll(() => statusOf(block)).toBe(CONFIRMED);

  // Removes the saved copies from the device, so the form that is opened below is drawn from a
  // fresh read and not from what was there before.
  await forgetCopies();
  // The page hears of it a moment later, and keeps no copy before that.
  await expect.poll(() => readAll([financeRead("payroll")]).then(() => engine?.open())).toBe(true);
  const anew = await openForm("Выплата сотруднику");
  // Emptied copies must not make the form look unused: it still says that the payout was
  // confirmed. `:disabled` also matches a button that is disabled through its fieldset, which the
  // attribute alone would not show.
  expect([statusOf(anew), anew.querySelector("[type=submit]")?.matches(":disabled")]).toEqual([
    "Сервер подтвердил изменение",
    true,
  ]);
  // A further payout has to be asked for, and it starts with empty fields instead of the values
  // already paid.
  await dialog.getByRole("button", { name: "Новая правка" }).click();
  await expect.element(dialog.getByLabelText("Сумма выплаты").first()).toHaveValue("");
  await expect.element(dialog.getByLabelText("Сотрудник").first()).toHaveValue("");
});

/** The list is on the device, and `changeLevel` does what the team's card does. */
async function openTeam() {
  const server = startInProcess();
  const { setOnline } = await mountScreen("offline.workspace", "manager", { server });
  await readAll([STAFF]);
  // The state on which the change of level is based. It is taken from the first employee in the
  // list, who must be number 101, since the key and the look below use that id.
  const [{ _offlineCurrent: current } = {}] = asRecords((await get(server, STAFF, "manager")).employees);
  // The whole saved record goes back with nothing but the level changed, so an outdated copy of it
  // could put back other members.
  const body = { ...asRecord(asRecord(current).rows), level_code: "N" };
  // The entity key ties this request to the same person as the contacts form, which is what makes
  // the one wait for the other.
  const standing = { operation: "employee.edit", city: CITY, current, entityKey: "101", readPath: STAFF };
  return {
    server,
    setOnline,
    changeLevel: () => globalThis.TarkelOfflineOperations?.request("/api/employees", { body }, standing),
    // Both members are looked at together, because the danger is that a change of one puts back
    // the other.
    levelAndPhone: async () => rowsWhere((await get(server, STAFF)).employees, { id: "101" }, "level_code", "phone"),
  };
}

test("a level that was changed in the team's card and waits is not put back by the same person's new phone", async () => {
  const { server, setOnline, changeLevel, levelAndPhone } = await openTeam();
  // From here the change of level is queued and not sent, so the saved list still has the old
  // level when the phone is typed.
  setOnline(false);
  await changeLevel();
  await globalThis.TarkelOfflineOperations?.open();
  const block = await openForm("Контакты и фото сотрудника");
  await fillIn(block, { Телефон: "+79005550999" });
  // The form must not accept the edit yet: it is based on a record with the old level, and sending
  // that would undo the queued change.
  await userEvent.click(block.querySelector('[type="submit"]') ?? block);
  await expect.poll(() => statusOf(block)).toMatch(/^Предыдущая правка этой записи ожидает сверки/);

  // The command's own question comes through, the read after its confirmation does not.
  const lost = server.switches.cut({ method: "GET", path: "/api/employees", login: "manager", nth: 2 });
  // With the network back, the level goes through on its own and the phone stays as it was. The
  // refused form has put nothing in the queue.
  setOnline(true);
  await expect.poll(levelAndPhone).toEqual([["N", "+79005550101"]]);
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  // Makes sure that the read after the confirmation was really cut. Without that, the device could
  // already have the new list and the case would not be tested.
  await lost.hit;
  // Reads the section anew, now with the new level. The old block leaves the page, and waiting for
  // that keeps `openForm` from finding it again.
  await dialog.getByRole("button", { name: "Обновить сохранённый раздел" }).click();
  await expect.poll(() => block.isConnected).toBe(false);
  // Nothing is typed a second time: the phone comes from the draft that was kept. It must arrive
  // together with the new level.
  await submit(await openForm("Контакты и фото сотрудника"));
  await expect.poll(levelAndPhone).toEqual([["N", "+79005550999"]]);
});

test("a level that was just changed is not put back by a new phone, though an older list has come after it", async () => {
  const { server, setOnline, changeLevel, levelAndPhone } = await openTeam();
  // Holds back the reply to the read of the directory, so that a list from before the change can
  // arrive after it.
  const late = server.switches.holdReply({ path: /directory/ });
  // Not awaited on purpose, since the reply is held. `late.hit` tells that the request has come to
  // the server, and only then is the level changed.
  const older = readAll([`${STAFF}&projection=directory`]);
  await late.hit;
  await changeLevel();
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  late.off();
  // Now the outdated list has been saved last. The form must still not treat its old level as the
  // current one.
  await older;
  setOnline(false);
  await globalThis.TarkelOfflineOperations?.open();
  const block = await openForm("Контакты и фото сотрудника");
  await fillIn(block, { Телефон: "+79005550999" });
  await userEvent.click(block.querySelector('[type="submit"]') ?? block);
  // It waits, unless the list that is read after the confirmation has come by now.
  await expect.poll(() => statusOf(block)).toMatch(/^(Предыдущая правка этой записи|Сохранено в очереди)/);
  setOnline(true);
  await expect.poll(() => globalThis.TarkelPWA?.queuedEntries()).toEqual([]);
  // Just the level is checked. The phone may have been sent or may still wait, depending on which
  // of the two statuses came.
  expect((await levelAndPhone())[0]?.[0]).toBe("N");
});

test("a record that somebody has put back since an own change can be changed again", async () => {
  const server = startInProcess();
  const { setOnline } = await mountScreen("offline.workspace", "manager", { server });
  await readAll([STOCK]);
  // The comment at the start, which the owner puts back later. The default keeps the destructuring
  // from failing if there is no such item.
  const [[comment] = []] = await itemOf("1001", "comment")(server);
  // One full round: typed offline, sent, confirmed and read again. The read at the end matters,
  // since the next round must start from a copy that has this change.
  const propose = async (text: string) => {
    setOnline(false);
    await globalThis.TarkelOfflineOperations?.open();
    const block = await openForm("Количество и состояние");
    await fillIn(block, { Комментарий: text });
    await submit(block);
    setOnline(true);
    await expect.poll(itemOf("1001", "comment").bind(null, server)).toEqual([[text]]);
    await expect.poll(() => statusOf(block)).toBe(CONFIRMED);
    await readAll([STOCK]);
  };
  await propose("Царапина");
  // Returns the item to the comment it had before the own change. A device that merely waits to
  // see its own value could take this state for an old one and wait for good.
  await server.api("owner").post("/api/inventory", { city: CITY, id: "1001", comment });
  await readAll([STOCK]);
  await dialog.getByRole("button", { name: "Новая правка" }).click();
  // Wait for the finished form to give way to a new one, or the second round could find the old
  // block.
  await expect.element(dialog.getByRole("button", { name: "Новая правка" })).not.toBeInTheDocument();
  await propose("Скол");
});

// The network stays on throughout. An unchanged form must still come to an end as confirmed and
// not leave a pending record that the next edit would wait for.
test("a press on a form in which nothing was changed does not hold up the next edit", async () => {
  await mountScreen("offline.workspace", "manager", { server: startInProcess() });
  await readAll([STOCK]);
  await globalThis.TarkelOfflineOperations?.open();
  const block = await openForm("Количество и состояние");
  await submit(block);
  await expect.poll(() => statusOf(block)).toBe(CONFIRMED);
  await dialog.getByRole("button", { name: "Новая правка" }).click();
  // The new form replaces the block, and looking for it sooner could return the old one.
  await expect.poll(() => block.isConnected).toBe(false);
  const next = await openForm("Количество и состояние");
  await fillIn(next, { Комментарий: "Скол" });
  await submit(next);
});

test("a unit that goes without a new word on it is asked about before it waits for hours", async () => {
  const { setOnline } = await mountScreen("offline.workspace", "manager", { server: startInProcess() });
  await readAll([STOCK]);
  setOnline(false);
  await globalThis.TarkelOfflineOperations?.open();
  const block = await openForm("Количество и состояние");
  await fillIn(block, { Количество: "0" });
  // Pressed directly, because the answer is a question and not an acceptance.
  await userEvent.click(block.querySelector('[type="submit"]') ?? block);
  await expect.poll(() => statusOf(block)).toMatch(/^Напиши в комментарии, куда делась единица/);
  // Only the comment is added. The quantity of 0 is still in the form, and with a reason beside it
  // the change is accepted.
  await fillIn(block, { Комментарий: "Разбита" });
  await submit(block);
});

test("a decision that a colleague was faster with holds up none on another expense", async () => {
  const server = startInProcess();
  // A second expense, so that at least two can wait for a decision. It is entered before the
  // device reads.
  const taxi = { city: CITY, date: TEST_DATE, amount: 500, comment: "Такси", category: "Транспорт" };
  await server.api("manager").post("/api/expenses", taxi);
  const { setOnline } = await mountScreen("offline.workspace", "owner", { server });
  const context = financeRead("expenses");
  await readAll([context]);
  const waiting = asRecords((await displayed(server, context)).expenses).filter(
    ({ approval }) => approval === "pending",
  );
  // The titles are built as the form builds them, from the comment, so the two forms can be told
  // apart.
  const [first, second] = waiting.map(({ id, comment }) => ({ id, title: `Решение по расходу · ${comment}` }));
  setOnline(false);
  await globalThis.TarkelOfflineOperations?.open();
  // Spreading turns a missing expense into an empty object, which keeps the destructuring valid
  // for the types.
  for (const { title = "" } of [{ ...first }, { ...second }]) {
    const block = await openForm(title);
    await fillIn(block, { Решение: "approved" });
    await submit(block);
  }
  // The director rejects the first expense on the server while the owner's approval of it waits on
  // the device, so that approval arrives too late.
  await server.api("director").post(`/api/expenses/${first?.id}/approval`, { approval: "rejected" });
  setOnline(true);
  const decided = async () => (await get(server, "/api/expenses/approved-all")).items;
  // The second approval was queued behind the one that is too late, and must get through all the
  // same.
  await expect.poll(async () => asRecords(await decided()).some(({ id }) => id === second?.id)).toBe(true);
});

/** Which kinds of finance forms somebody is offered, and whether any can be sent. */
test.each([
  [
    "owner",
    ["Выплата сотруднику", "Комментарий выплаты", "Предложить закрытие", "Предложить переоткрытие", "Решение по"],
  ],
  ["manager", ["Выплата сотруднику", "Комментарий выплаты"]],
  ["observer", []],
])("%s is offered the finance forms of their rights", async (login, kinds) => {
  const server = startInProcess();
  await mountScreen("offline.workspace", login, { server });
  const contexts = [financeRead("payroll"), financeRead("expenses"), financeRead("director", "personal")];
  for (const path of contexts) {
    // Some logins may not read a context. Its path is then left out, because `readAll` would fail
    // on a reply that is not saved.
    if ((await server.api(login).get(path)).status === 200) await readAll([path]);
  }
  await globalThis.TarkelOfflineOperations?.open();
  await expect.element(dialog.getByRole("heading", { name: FINANCE })).toBeVisible();
  const titles = [...document.querySelectorAll("#offlineContent summary")].map(({ textContent }) => textContent ?? "");
  // Two checks in opposite directions: first that no title falls outside the expected kinds, then
  // that no expected kind is without a title. For the observer, the first one means that there are
  // no forms at all.
  expect(titles.filter((title) => !kinds.some((kind) => title.startsWith(kind)))).toEqual([]);
  expect(kinds.filter((kind) => !titles.some((title) => title.startsWith(kind)))).toEqual([]);
});

test("saved duels are listed as the arena words them, whatever their server leaves out", async () => {
  const server = startInProcess();
  // One participant has `full_name` and the other `name`, and both must be shown. The stake is in
  // minor units, so 50_000 is read as 500.
  const photo = {
    id: 7,
    status: "finished",
    stake: { amountMinor: 50_000 },
    participants: [{ full_name: "Анна" }, { name: "Тимур" }],
  };
  const city = { id: 8, status: "active", challenger: { cityTitle: "Заречье" }, opponent: { name: "Аксай" } };
  // Has the same id as the duel of people above but is of another kind, so the list must not take
  // the two for one.
  const final = { id: 7, kind: "city", status: "settled", participants: [{ name: "Глинка" }, { name: "Приморск" }] };
  // The rest of the reply is the server's own; just the three lists are replaced.
  const reply = { ...(await get(server, ARENA, "manager")), photo: [photo], city: [city], items: [final] };
  // Called with status 200, so the prepared reply is delivered as an ordinary answer and can be
  // saved.
  server.switches.refuse({ path: "/api/work-day/duels" }, 200, reply);
  const { setOnline } = await mountScreen("offline.workspace", "manager", { server });
  await readAll([ARENA]);
  setOnline(false);
  await globalThis.TarkelOfflineOperations?.open();
  const entries = () =>
    [...document.querySelectorAll("#offlineWorkspace article")].map(({ textContent }) => textContent);
  // The patterns are bound to the beginning of an entry, and further entries are allowed. Names,
  // status and stake are separate elements, which is why their texts run together.
  await expect
    .poll(entries)
    .toEqual(
      expect.arrayContaining([
        expect.stringMatching(/^Анна — ТимурЗафиксирована\s*Ставка: 500/),
        expect.stringMatching(/^Заречье — АксайИдёт сейчас/),
        expect.stringMatching(/^Глинка — ПриморскЗафиксирована/),
      ]),
    );
});
