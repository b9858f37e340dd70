/*
 * Drives the heartbeat and the change feed through a fake transport and checks both what is sent
 * and what reaches the page. A test sets `answer`, triggers a ping or a poll, then reads the DOM,
 * the recorded requests or the mocks. The modules under test keep their own state from one test to
 * the next, so the setup resets the shared state and gives each test a day of its own.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Reply } from "../../contracts/reply";
import { state } from "../../shell/state";
import { pollPresenceChanges } from "./change-feed";
import { clearEditingSoon, sendPresencePing, setEditing } from "./heartbeat";
import { takePage } from "./page";

const HERE = { route: "today", city: "primorsk", day: "2026-07-16" };
const PICTURE = "data:image/png;base64,AAAA";

const requests: { query: string; body: Record<string, unknown> }[] = [];
const showToast = vi.fn();
const mergeServerShifts = vi.fn<() => Promise<boolean>>();
/**
 * Called when the reply is read, not when the request is sent, so a test can change the state
 * while a request is under way.
 */
let answer: () => Promise<Reply>;
let visits = 0;

const element = (id: string) => document.getElementById(id) ?? undefined;
/**
 * Looks at the last request only, so the poll in question must be the latest thing sent.
 */
const cursorSent = () => new URLSearchParams(requests.at(-1)?.query).get("since");

async function hear(...active: object[]): Promise<void> {
  answer = async () => ({ ok: true, active });
  await sendPresencePing();
}

async function feed(lastId: unknown, ...changes: object[]): Promise<void> {
  answer = async () => ({ ok: true, lastId, changes });
  await pollPresenceChanges();
}

beforeEach(() => {
  // The fake clock has to be in place before a ping starts the 30 s expiry timer or a field starts
  // the 1.5 s one.
  vi.useFakeTimers();
  requests.length = 0;
  showToast.mockClear();
  mergeServerShifts.mockReset().mockResolvedValue(true);
  // A new dayId makes a new presence context, so the first poll of each test counts as a first
  // read whatever the test before it left behind.
  Object.assign(state, { profile: { id: "5" }, route: "today", date: HERE.day, dayId: ++visits });
  Object.assign(state, { presenceActive: [], presenceEditing: null });
  // The quote inside the row id checks that such an id still finds its card.
  document.body.innerHTML = `<div id="presenceStack"></div><div id="workdayPresence"></div>
    <div id="betaList"><div data-row-id='a"1'><input data-field="revenue"><input data-field="bonus"></div></div>`;
  vi.stubGlobal("elements", { presenceStack: element("presenceStack"), workdayPresence: element("workdayPresence") });
  vi.stubGlobal("ROUTES", {});
  vi.stubGlobal("mergeServerShifts", mergeServerShifts);
  takePage({
    state,
    city: { code: () => HERE.city, select: async () => true },
    toast: showToast,
    transport: {
      async request(url, init) {
        requests.push({ query: String(url).split("?")[1] ?? "", body: JSON.parse(String(init?.body ?? "{}")) });
        // The body can stay empty because the reply comes from readJsonSafe below.
        return new Response();
      },
      readJsonSafe: () => answer(),
    },
  });
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("only the first colleague on the same day marks a card, and all vanish 30 s after the last answer", async () => {
  const editing = { slotId: 'a"1', field: "revenue" };
  // The first person edits the same card but on the day before, so the mark has to go to the
  // second, whose leading "@" is dropped.
  await hear(
    { ...HERE, uid: 1, name: "Вчерашний", day: "2026-07-15", editing },
    { ...HERE, uid: 2, name: "@olga", editing },
    { ...HERE, uid: 3, name: "Роман", editing },
  );
  expect(element("betaList")?.textContent).toBe("✎ olga");
  expect(element("workdayPresence")?.textContent).toContain("olga и Роман тоже здесь");

  // The failed ping at 29 s must not restart the 30 s life of the list: everybody is still there
  // then, and gone one second later.
  await vi.advanceTimersByTimeAsync(29_000);
  answer = async () => ({ ok: false });
  await sendPresencePing();
  expect(element("presenceStack")?.hidden).toBe(false);
  await vi.advanceTimersByTimeAsync(1000);
  expect([element("presenceStack")?.hidden, element("workdayPresence")?.hidden]).toEqual([true, true]);
  expect(element("betaList")?.textContent).toBe("");
});

test("a picture is asked for once per version, and only a picture is shown", async () => {
  const shown = () => element("presenceStack")?.querySelector("img")?.src;
  // An avatar that is not a data:image/ text is discarded, so version v1 still counts as lacking
  // and the next ping asks for it.
  await hear({ uid: 8, av: "v1", avatar: "https://elsewhere.example/pixel" });
  expect(shown()).toBeUndefined();
  await hear({ uid: 8, av: "v1", avatar: PICTURE });
  await hear({ uid: 8, av: "v1" });
  expect(shown()).toBe(PICTURE);
  await hear({ uid: 8, av: "v2" });
  expect(shown()).toBeUndefined();
  await hear();
  // Each ping asks for what the answer before it lacked: v1 after the first, v2 after the fourth.
  // JSON drops an undefined needAvatars, hence the gaps.
  expect(requests.map(({ body }) => body.needAvatars)).toEqual([undefined, ["8"], undefined, undefined, ["8"]]);
});

test("going from one field to the next never tells colleagues that the card is free", async () => {
  answer = async () => ({ ok: true, active: [] });
  for (const field of document.querySelectorAll("input")) {
    setEditing(field);
    clearEditingSoon();
    // 1400 ms is just short of the 1500 ms delay, so entering the second field cancels the pending
    // clear. The last 100 ms complete the delay after that field, and only then is null sent.
    await vi.advanceTimersByTimeAsync(1400);
  }
  await vi.advanceTimersByTimeAsync(100);
  expect(requests.map(({ body }) => body.editing)).toMatchObject([{ field: "revenue" }, { field: "bonus" }, null]);
});

test("the first read only places the cursor; the first change of an empty day is announced", async () => {
  await feed(0, { actorUid: 2, actorName: "Ольга", summary: "давнее" });
  // The own change is skipped although its id is a string, "@ " leaves no name and becomes
  // "Кто-то", and a commit makes the day stale without a toast. One merge covers them together.
  await feed(
    3,
    { actorUid: "5", actorName: "Я", summary: "своё" },
    { actorUid: 2, actorName: "@ ", summary: "добавлен выход" },
    { actorUid: 2, actorName: "Ольга", summary: "день закрыт", action: "work_day.commit" },
  );
  await feed(3);
  expect(showToast.mock.calls).toEqual([["Кто-то: добавлен выход", "news"]]);
  expect([cursorSent(), mergeServerShifts.mock.calls.length]).toEqual(["3", 1]);
});

test("a change counts as seen only once a merge has brought it to the screen", async () => {
  await hear({ ...HERE, uid: 2, name: "Ольга" });
  await feed(40);
  // The failed merge leaves the cursor at 40 and the refresh button on screen, so the next poll
  // asks from 40 again, and its successful merge removes the button.
  mergeServerShifts.mockResolvedValueOnce(false);
  await feed(41, { actorUid: 2 });
  expect(element("workdayPresence")?.textContent).toContain("Обновить");
  await feed(41, { actorUid: 2 });
  expect(cursorSent()).toBe("40");
  expect(element("workdayPresence")?.textContent).not.toContain("Обновить");
});

test("an answer asked for before the person left and came back says nothing", async () => {
  await feed(40);
  answer = async () => {
    state.route = "summary";
    // This poll sends nothing, but it notes the context while the route is "summary". Without it,
    // leaving and coming back would go unnoticed.
    await pollPresenceChanges();
    state.route = "today";
    return { ok: true, lastId: 41, changes: [{ actorUid: 2 }] };
  };
  await pollPresenceChanges();
  await feed(41, { actorUid: 2 });
  // The late answer is dropped, and the next poll is a first read again: it asks from 0 and
  // announces nothing.
  expect([cursorSent(), showToast.mock.calls]).toEqual(["0", []]);
});
