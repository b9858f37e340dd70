/*
 * Runs the academy through an in-process server: learners read lessons and submit tests, an owner
 * edits the content, and the replies are checked for points, streaks, ranks, locks and conflicts.
 * `start` gives each test a server of its own together with the live academy state behind it,
 * which tests also read or change directly to reach what the replies leave out. Writes that depend
 * on an earlier read are built by `command`, which copies the state that read reported, so the
 * order of reading and writing decides whether they are accepted.
 */
import { expect, test } from "vitest";
import type {
  AcademyCatalogue,
  AcademyLeaderboardRead,
  AcademyLessonRead,
  AcademyModuleRead,
  AcademyOverview,
  AcademyTeamReport,
  AcademyTestRead,
  AcademyTestResult,
  LearningProfile,
  LessonReadResult,
} from "../../contracts/academy";
import type { GameProfile } from "../../contracts/game";
import type { AuditFeedReply } from "../../contracts/history";
import type { OfflineCapabilityLease } from "../../contracts/offline-operations";
import type { RosterEmployee } from "../../contracts/team";
import { sha256Hex } from "../../lib/canonical-json";
import { shownEvents } from "../../lib/domain/audit/merge";
import { type ApiClient, startInProcess } from "../in-process";
import { academyOf, moveLearner } from "./academy";
import { readLesson, recordAttempt } from "./progress";
import { readAnswer, reviewOf } from "./scoring";

/**
 * The account of employee 102, the id by which the tests find this learner in reports, in previews
 * and in `academy.learners`.
 */
const NEWCOMER = "photographer2";

/**
 * The lookups search the academy's state at each call, so they also see content that a test has
 * changed or deleted since. An unknown code gives an empty id or no lessons instead of throwing.
 */
function start(options?: Parameters<typeof startInProcess>[0]) {
  const server = startInProcess(options);
  const academy = academyOf(server.world);
  const own = server.api(NEWCOMER);
  const get = async <Reply>(path: string, api = own) => (await api.get<Reply>(`/api/academy/${path}`)).body;
  const moduleCoded = (code: string) => academy.modules.find((module) => module.code === code)?.id ?? "";
  const lessonsOf = (code: string) => academy.lessons.filter(({ moduleId }) => moduleId === moduleCoded(code));
  const testOf = (code: string) => academy.tests.find(({ moduleId }) => moduleId === moduleCoded(code))?.id ?? "";
  const read = async (lessonId = "") =>
    (await own.post<LessonReadResult>("/api/academy/lesson/read", { lessonId })).body;
  // Taken from the server's own state, because the replies do not carry the right answers. Each
  // answer is sent as a list of option indexes, whatever the question's type.
  const rightAnswers = (testId: string) =>
    Object.fromEntries(
      academy.questions.filter((question) => question.testId === testId).map(({ id, correct }) => [id, correct]),
    );
  const submit = async (testId: string, answers: object = rightAnswers(testId)) =>
    (await own.post<AcademyTestResult>("/api/academy/test/submit", { testId, answers })).body;
  // The lessons come first, as a test stays locked until all of its module's lessons are read. The
  // result is that of the test, so its `xpGained` leaves out what the lessons paid.
  async function finish(code: string) {
    for (const { id } of lessonsOf(code)) await read(id);
    return submit(testOf(code));
  }
  return { ...server, academy, own, get, moduleCoded, lessonsOf, testOf, read, rightAnswers, submit, finish };
}

/**
 * What a reply must carry for a command to be built on it. The lease may be absent, and then the
 * actor and city stay undefined.
 */
interface Source {
  offlineOperations?: OfflineCapabilityLease;
  offlineCurrent: object;
}

/**
 * Shared by the whole file, so no two commands get the same `clientKey`. To send something again,
 * a test must post the same object, not build another.
 */
let lastKey = 0;

/**
 * Wraps a body as a queued operation that expects the state `source` was read in. The envelope is
 * spread after the body, so a field of the same name in the body cannot replace it.
 */
function command(
  { offlineOperations, offlineCurrent }: Source,
  offlineOperation: string,
  entityKey: string,
  body = {},
) {
  const { actor, city } = offlineOperations ?? {};
  const envelope = { offlineProtocol: 3, expectedActor: actor, expectedCity: city, expectedCurrent: offlineCurrent };
  return { ...body, ...envelope, offlineOperation, entityKey, clientKey: `op:academy-${++lastKey}` };
}

/**
 * Every kind of edit names the same entity, the content as a whole.
 */
const edit = (source: AcademyCatalogue, kind: string, body: object) =>
  command(source, `academy.admin.${kind}`, "academy-admin:content", body);

const catalogueFor = async (api: ApiClient) => (await api.get<AcademyCatalogue>("/api/academy/admin/content")).body;

test("a lesson, the quest and a test pay once, whatever is sent again, and every figure is the same sum", async () => {
  const { own, api, get, lessonsOf, testOf, read, submit } = start();
  const game = async () => (await own.get<GameProfile>("/api/my/gamification-profile")).body.xp;
  // The game profile may hold points from elsewhere, so only the difference is compared below.
  const before = await game();
  const [first, second, third] = lessonsOf("service").map(({ id }) => id);
  // The quest asks for two lessons a day: the first brings it to 1, the second completes it and
  // pays 10 on top of the lesson's 5, and the third leaves it at 2.
  expect(await read(first)).toMatchObject({ xpGained: 5, streak: { current: 1 }, quest: { progress: 1, xpGained: 0 } });
  expect((await read(first)).xpGained).toBe(0);
  expect(await read(second)).toMatchObject({ xpGained: 5, quest: { progress: 2, done: true, xpGained: 10 } });
  expect(await read(third)).toMatchObject({ xpGained: 5, quest: { progress: 2, xpGained: 0 } });

  const scope = { scope: "service", title: "Подход к клиенту" };
  const passed = await submit(testOf("service"));
  expect(passed).toMatchObject({ passed: true, scorePercent: 100, xpGained: 20, certificates: [scope] });
  expect(passed.newBadges).toEqual(["service"]);
  expect(await submit(testOf("service"))).toMatchObject({ passed: true, xpGained: 0, certificates: [], newBadges: [] });

  const overview = await get<AcademyOverview>("overview");
  // Three lessons at 5, the quest's 10 and the test's 20 make 45. The leaderboard and the game
  // profile must arrive at the same figure.
  expect([overview.profile.points, overview.certificates]).toEqual([45, [scope]]);
  expect((await get<AcademyLeaderboardRead>("leaderboard")).me?.points).toBe(45);
  expect((await game()) - before).toBe(45);
  const { team } = await get<AcademyTeamReport>("team", api("manager"));
  const row = { lessonsRead: 3, modulesDone: 1, streak: 1 };
  expect(team.find(({ employeeId }) => employeeId === "102")).toMatchObject({ ...row, testsPassed: 1 });
  const roster = await api("manager").get<{ employees: RosterEmployee[] }>("/api/employees?city=severogorsk");
  // `toEqual` allows no further fields here, so `testsPassed`, which the team report has, must not
  // appear in the roster.
  expect(roster.body.employees.find(({ id }) => id === "102")?.academy).toEqual({ ...row, lessonsTotal: 13 });
});

test("quest and streak go by the calendar on the city's wall, not by the working day", async () => {
  // Half an hour before midnight; the next reading comes an hour later, on a new date. That
  // lengthens the streak to 2 and starts the quest again from 1.
  const { switches, get, lessonsOf, read } = start({ now: "2026-07-16T23:30:00+03:00" });
  const [first, second, third, fourth] = [...lessonsOf("service"), ...lessonsOf("light")].map(({ id }) => id);
  await read(first);
  switches.setClock("2026-07-17T00:30:00+03:00");
  expect(await read(second)).toMatchObject({ streak: { current: 2 }, quest: { progress: 1, done: false } });
  expect(await read(third)).toMatchObject({ quest: { done: true, xpGained: 10 } });
  // The last lesson was on the 17th, so the 18th and 19th were missed. Two freezes cover them,
  // which leaves the streak at 2 and no freeze in hand.
  switches.setClock("2026-07-20T12:00:00+03:00");
  expect((await get<LearningProfile>("learning-profile")).streak).toEqual({ current: 2, longest: 2, freezes: 0 });
  // Nothing is read in between; the clock alone adds a third missed day, and the streak falls to
  // 0. The next lesson starts a new one at 1 with two freezes again, while the longest stays 2.
  switches.setClock("2026-07-21T12:00:00+03:00");
  expect((await get<LearningProfile>("learning-profile")).streak.current).toBe(0);
  expect((await read(fourth)).streak).toEqual({ current: 1, longest: 2, freezes: 2 });
});

const QUESTION = { id: "q", testId: "t", text: "?", options: ["а", "б", "в"], explanation: "", ord: 1 };

// The order of the chosen options does not matter, but a missing or an extra one makes the answer
// wrong. No answer at all is wrong too, not refused. Refused are those that no form could give:
// two choices for a single question, one option twice, index 3 where three options end at 2, and
// text in place of a number.
test.each([
  ["multi", [0, 2], [2, 0], true],
  ["multi", [0, 2], [0], false],
  ["multi", [0, 2], [0, 1, 2], false],
  ["multi", [0, 2], undefined, false],
  ["single", [1], 1, true],
  ["single", [1], [0, 1], "refused"],
  ["multi", [0, 2], [0, 0], "refused"],
  ["multi", [0, 2], [0, 3], "refused"],
  ["single", [1], ["1"], "refused"],
] as const)("of a %s question with %j right, the answer %j is %s", (qtype, correct, answer, expected) => {
  // `as const` makes the rows readonly, so the lists are copied into ordinary arrays.
  const question = { ...QUESTION, options: [...QUESTION.options], qtype, correct: [...correct] };
  // A function, because `toThrow` has to make the call itself to catch the refusal.
  const judge = () => reviewOf(question, readAnswer(answer, question)).ok;
  if (expected === "refused") expect(judge).toThrow("Ответ не подходит");
  else expect(judge()).toBe(expected);
});

test("a step opens by its modules, a test by its lessons, and a lesson of an open module out of turn", async () => {
  const { own, get, moduleCoded, lessonsOf, testOf, read, submit, finish } = start();
  // A locked page still answers with status 200; the refusal shows only in `ok` and `error`, so
  // all three are returned.
  const refusal = async (path: string) => {
    const { status, body } = await own.get(`/api/academy/${path}`);
    return [status, body.ok, body.error];
  };
  const lockedModule = [200, false, "Сначала пройди предыдущую ступень"];
  expect(await refusal(`module?id=${moduleCoded("posing")}`)).toEqual(lockedModule);
  expect(await refusal(`lesson?id=${lessonsOf("posing")[0]?.id}`)).toEqual(lockedModule);
  expect((await refusal("lesson?id=0")).slice(0, 2)).toEqual([200, false]);
  const lockedTest = "Тест откроется после всех уроков модуля";
  expect(await refusal(`test?id=${testOf("light")}`)).toEqual([200, false, lockedTest]);
  expect(await submit(testOf("light"))).toMatchObject({ ok: false, error: lockedTest });

  // The third lesson is read before the first two and still pays. In the list it is read and open,
  // the first is open as the next in turn, and the second stays locked behind the first.
  expect((await read(lessonsOf("light")[2]?.id)).xpGained).toBe(5);
  const rows = (await get<AcademyModuleRead>(`module?id=${moduleCoded("light")}`)).lessons;
  expect(rows.map(({ read: isRead, locked }) => [isRead, locked])).toEqual([
    [false, false],
    [false, true],
    [true, false],
  ]);

  // The first step has two modules, "light" and "service". Finishing one does not raise the rank;
  // finishing the other does, and that opens "posing" in the next step.
  expect((await finish("light")).rankUp).toBe(false);
  expect(await finish("service")).toMatchObject({
    rankUp: true,
    newRank: 2,
    profile: { rank: 2, rankTitle: "Практик" },
  });
  expect((await refusal(`module?id=${moduleCoded("posing")}`))[1]).toBe(true);
});

/**
 * Collects the field names at every depth. An array adds its indexes as names, which cannot match
 * the words searched for. `null` needs its own check, since its `typeof` is "object".
 */
function keysWithin(value: unknown): string[] {
  if (typeof value !== "object" || value === null) return [];
  return Object.entries(value).flatMap(([key, member]) => [key, ...keysWithin(member)]);
}

test("no read tells a right answer, nor a learner's an explanation; a preview gets no lease and leaves no trace", async () => {
  const { api, academy, testOf, moduleCoded, lessonsOf, finish } = start();
  // Without a finished module there would be no certificate to read, and the test would still be
  // locked.
  await finish("service");
  // A deep copy, because the learners are live objects: a mere reference would change along with
  // them and the comparison at the end would prove nothing.
  const learnt = structuredClone([...academy.learners]);
  const paths = [
    "overview",
    "progress",
    "learning-profile",
    "knowledge",
    "quiz",
    "social",
    "league",
    "leaderboard",
    `module?id=${moduleCoded("service")}`,
    `lesson?id=${lessonsOf("service")[0]?.id}`,
    `test?id=${testOf("service")}`,
    "certificate?scope=service",
  ];
  for (const path of paths) {
    // These reads come with a lease for the learner. "learning-profile", "league" and
    // "leaderboard" begin alike but do not match.
    const isLeased = /^(overview|module|lesson|test|certificate)/.test(path);
    const own = (await api(NEWCOMER).get(`/api/academy/${path}`)).body;
    const preview = (await api("manager").get(`/api/academy/${path}${path.includes("?") ? "&" : "?"}as=102`)).body;
    expect([path, own.ok, preview.ok]).toEqual([path, true, true]);
    expect([path, "offlineOperations" in own, "offlineOperations" in preview]).toEqual([path, isLeased, false]);
    // Any name that merely contains "correct" or "explan" fails this. For the owner's catalogue
    // below, only a field named exactly "correct" is ruled out.
    expect(keysWithin([own, preview])).not.toEqual(expect.arrayContaining([expect.stringMatching(/correct|explan/)]));
  }
  expect(keysWithin(await catalogueFor(api("owner")))).not.toContain("correct");
  expect((await api("manager").post("/api/academy/lesson/read?as=102", { lessonId: "1" })).status).toBe(403);
  expect([...academy.learners]).toEqual(learnt);
});

test("a queued submission counts once, and not for questions that have changed since", async () => {
  const { own, api, get, academy, lessonsOf, testOf, read, rightAnswers } = start();
  for (const { id } of lessonsOf("checks")) await read(id);
  const testId = testOf("checks");
  const opened = await get<AcademyTestRead>(`test?id=${testId}`);
  const queue = (source: AcademyTestRead) =>
    command(source, "academy.test.submit", `academy-test:102:${testId}`, { testId, answers: rightAnswers(testId) });
  // Built before the owner's edit, so it carries the state of the questions as they were when the
  // test was opened.
  const queued = queue(opened);

  const owner = api("owner");
  const source = await catalogueFor(owner);
  const question = source.questions.find((each) => each.testId === testId);
  // The catalogue does not give the right answers, so an edit has to name them itself.
  const changed = { ...question, correct: [0] };
  expect((await owner.post("/api/academy/admin/question", edit(source, "question", changed))).status).toBe(200);
  const [logged] = shownEvents((await owner.get<AuditFeedReply>("/api/audit")).body.events);
  expect(logged).toMatchObject({ action: "academy.update", entity_id: question?.id });
  expect(await own.post("/api/academy/test/submit", queued)).toMatchObject({
    status: 409,
    body: { conflict: true, code: "ACADEMY_TEST_CHANGED" },
  });

  // Both halves are fresh: the state comes from reopening the test, and `rightAnswers` looks up
  // the answer that the owner has just set.
  const again = queue(await get<AcademyTestRead>(`test?id=${testId}`));
  const { body } = await own.post("/api/academy/test/submit", again);
  expect(body).toMatchObject({ scorePercent: 100, passed: true, xpGained: 15, certificates: [{ scope: "checks" }] });
  expect(body.offlineReceipt).toMatchObject({ accepted: true, operation: "academy.test.submit" });
  // The same object has the same `clientKey`, and the first reply comes back whole, with its 15
  // points. Those are not paid twice: the learner's award for this test is still 15.
  expect((await own.post("/api/academy/test/submit", again)).body).toEqual(body);
  expect(academy.learners.get("102")?.awards.get(`test:${testId}`)?.xp).toBe(15);
  // Studying outdates nobody's test.
  expect((await get<AcademyTestRead>(`test?id=${testId}`)).offlineCurrent).toEqual(again.expectedCurrent);
});

test("of two editors of one module the second is told, and nobody's studying comes in their way", async () => {
  const { api, lessonsOf, read } = start();
  const [one, other] = [api("owner"), api("owner")];
  // Both catalogues are read before either edit, so both editors start from the same state. The
  // lesson read next must not make them stale.
  const [source, stale] = [await catalogueFor(one), await catalogueFor(other)];
  await read(lessonsOf("service")[0]?.id);
  const [module] = source.modules;
  // The blank code stands for no change: after the rename the module is still "service". A new
  // module, in contrast, is refused without a code.
  const rename = (from: AcademyCatalogue, title: string) => edit(from, "module", { ...module, code: "", title });
  expect((await one.post("/api/academy/admin/module", rename(source, "Знакомство"))).status).toBe(200);
  const late = await other.post("/api/academy/admin/module", rename(stale, "Общение"));
  expect([late.status, late.body.code]).toEqual([409, "ACADEMY_CONFLICT"]);
  const now = await catalogueFor(one);
  expect(now.modules[0]).toMatchObject({ code: "service", title: "Знакомство" });
  // The import is offered against the same state as the edits, so an edit made after this read
  // would outdate it as well.
  expect(now.offlineImport.current).toEqual(now.offlineCurrent);
  // An edit without the envelope says nothing of the state it was based on, and is turned away as
  // a conflict too.
  expect((await other.post("/api/academy/admin/module", { ...module, title: "Мимо очереди" })).status).toBe(409);
});

// Each row spoils one thing in a body that is otherwise good enough for its kind. The last field
// is a part of the refusal's text, enough to tell that it was refused for the intended reason and
// not for another.
test.each([
  ["question", { options: ["один"], correct: [0] }, "Вариантов ответа"],
  ["question", { options: ["а", "б"], correct: [] }, "Укажи номера верных"],
  ["question", { options: ["а", "б"], correct: [2] }, "Верного ответа нет"],
  ["module", { title: "Ещё один", code: "light" }, "уже занят"],
  ["module", { title: "Ещё один", code: "" }, "Код"],
  ["lesson", { title: "Урок", media: {} }, "Медиа"],
  ["lesson", { id: "0", title: "Урок" }, "больше нет"],
])("a %s with %j is refused and changes nothing", async (kind, fields, words) => {
  const { api, moduleCoded, testOf } = start();
  const owner = api("owner");
  const source = await catalogueFor(owner);
  // Serves all three kinds at once. `fields` comes last, so a row's values win over the common
  // ones.
  const body = { text: "Вопрос?", testId: testOf("light"), moduleId: moduleCoded("light"), ...fields };
  const { status, body: reply } = await owner.post(`/api/academy/admin/${kind}`, edit(source, kind, body));
  expect([status >= 400 && status < 500, reply.error]).toEqual([true, expect.stringContaining(words)]);
  expect((await catalogueFor(owner)).offlineCurrent).toEqual(source.offlineCurrent);
});

test("what was earned outlives its content, and the import adds its course once", async () => {
  const { api, get, finish, moduleCoded } = start();
  await finish("light");
  const owner = api("owner");
  // Reads the catalogue anew for each step, as the edit before has changed the state; a command
  // built on the older one would be refused with 409.
  async function apply(kind: string, body = {}) {
    const { status, body: reply } = await owner.post(
      `/api/academy/admin/${kind}`,
      edit(await catalogueFor(owner), kind, body),
    );
    expect(status).toBe(200);
    return reply;
  }
  const earned = await get<AcademyOverview>("overview");
  await apply("module", { id: moduleCoded("light"), delete: true });
  // It was the first step's only other module, and now holds nobody back.
  await apply("module", { id: moduleCoded("service"), delete: true });
  const { profile, certificates, modules } = await get<AcademyOverview>("overview");
  // The deleted modules leave the list, but their points and certificates stay as earned.
  expect([profile.points, certificates, modules.length]).toEqual([earned.profile.points, earned.certificates, 4]);
  expect(profile.rank).toBe(2);

  expect(await apply("import")).toMatchObject({ modules: 1, lessons: 2, tests: 1 });
  const imported = await catalogueFor(owner);
  await apply("import");
  // An unchanged state shows that the second import added nothing. The profile is equal as well: a
  // course added later takes no rank away.
  expect((await catalogueFor(owner)).offlineCurrent).toEqual(imported.offlineCurrent);
  expect((await get<AcademyOverview>("overview")).profile).toEqual(profile);
});

test("a lesson's manifests tell the true size, type and hash, and its version changes only with it", async () => {
  const content = new TextEncoder().encode("a picture");
  // Stands in for the site's files: each .jpg has the same known bytes, and other paths find
  // nothing. The expected size and hash are reckoned from those bytes.
  const serve = async (path: string) =>
    path.endsWith(".jpg") ? new Response(content, { headers: { "Content-Type": "image/jpeg" } }) : undefined;
  const { get, academy, lessonsOf } = start({ site: { serve, text: async () => "" } });
  const [lesson] = lessonsOf("light");
  const facts = { mime: "image/jpeg", bytes: content.length, sha256: await sha256Hex(content) };
  const outside = { mime: "video/mp4", bytes: 5, sha256: "a".repeat(64) };
  // Put straight into the live lesson, behind its own picture, so they get the indexes 1, 2 and 3.
  // The expected lists have one entry each and `toMatchObject` compares an array's length, so the
  // path with `..` and the file of 0 bytes must both be left out, though the first would be
  // served.
  lesson?.media.push(
    { type: "image", url: "/assets/../secret.jpg" },
    { type: "video", url: "https://media.example.com/a.mp4", offline: outside },
    { type: "video", url: "https://media.example.com/b.mp4", offline: { ...outside, bytes: 0 } },
  );
  const { lesson: shown } = await get<AcademyLessonRead>(`lesson?id=${lesson?.id}`);
  expect(shown.mediaOffline?.files).toMatchObject([{ key: "0:url", url: "/assets/academy/soft-light.jpg", ...facts }]);
  expect(shown.mediaExternalOffline?.files).toMatchObject([{ key: "2:url", ...outside, version: outside.sha256 }]);
  expect(shown.media.map(({ offline }) => offline?.url)).toEqual([
    undefined,
    undefined,
    "https://media.example.com/a.mp4",
    undefined,
  ]);

  const version = async () =>
    (await get<AcademyLessonRead>(`lesson?id=${lesson?.id}`)).lesson.mediaOffline?.lessonVersion;
  // A change in other lessons must leave this version alone, or each edit would make every saved
  // lesson out of date.
  for (const other of academy.lessons) if (other !== lesson) other.title += "!";
  expect(await version()).toBe(shown.mediaOffline?.lessonVersion);
  if (lesson) lesson.body += "!";
  expect(await version()).not.toBe(shown.mediaOffline?.lessonVersion);
});

test("two cards of one person become one learner, and what both have learnt counts once", async () => {
  const { world, academy, get, lessonsOf, finish } = start();
  await finish("service");
  const [first, ...others] = lessonsOf("service").map(({ id }) => id);
  // Recorded directly, since the second card is only an id in the learners' state here. The first
  // lesson repeats one that 102 has read; the other is new, and both fall on earlier days.
  readLesson(academy, "duplicate", first ?? "", "2026-07-15");
  readLesson(academy, "duplicate", lessonsOf("light")[0]?.id ?? "", "2026-07-14");
  moveLearner(world, "duplicate", "102");
  const { profile, certificates } = await get<AcademyOverview>("overview");
  // The three lessons of "service" and one of "light" are four, not five: 4 × 5 = 20. With the
  // quest's 10 and the test's 20 that makes 50.
  const lessonXp = (others.length + 2) * 5;
  expect([profile.points, certificates.length]).toEqual([lessonXp + 10 + 20, 1]);
  // The 14th and 15th come from the duplicate and the day of `finish` from 102.
  expect((await get<LearningProfile>("learning-profile")).streak.current).toBe(3);
  expect(academy.learners.has("duplicate")).toBe(false);
});

test("a step whose modules were finished on two cards is behind the person once the cards are merged", async () => {
  const { world, academy, get, lessonsOf, testOf, finish } = start();
  await finish("service");
  // Neither card completes the step alone: 102 has "service" and the duplicate has "light". Only
  // the merge brings both together, so the rank has to follow from the joined record.
  for (const { id } of lessonsOf("light")) readLesson(academy, "duplicate", id, "2026-07-14");
  const passed = { testId: testOf("light"), pointsAward: 20, scorePercent: 100, passed: true };
  recordAttempt(academy, "duplicate", passed, "2026-07-14");
  moveLearner(world, "duplicate", "102");
  expect((await get<AcademyOverview>("overview")).profile.rank).toBe(2);
});
