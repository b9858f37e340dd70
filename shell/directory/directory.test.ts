/*
 * Checks the reading of employees and points, the lookup by typed text and the camera suggestions,
 * with `fetch` replaced. Each request waits until the test answers it, so a test can change the
 * city or reverse the order of answers in between. The modules keep their own state from test to
 * test, so each test begins with `openDirectory`, which resets the app state and the lists.
 */
import { afterEach, describe, expect, test, vi } from "vitest";
import { employeeById, employeeByIdentity } from "../../lib/domain/roster";
import { blankRow } from "../../lib/domain/workday-row";
import { elements, state } from "../state";
import { cameraOptions, rememberCamera } from "./cameras";
import { ensureDirectory, invalidateEmployeeRoster, readEmployeeRoster } from "./roster";

/**
 * Two people share a name, one is fired and one has neither phone nor telegram; the lookup table
 * below depends on these differences.
 */
const STAFF = [
  { id: 1, full_name: "Анна Ветрова", phone: "+7 900 000-14-22", telegram: "@Vetrova", avatar_version: 3 },
  { id: 2, full_name: "Глеб Орлов", phone: "900 111-22-33", telegram: "gleb" },
  { id: 3, full_name: "Глеб Орлов", phone: "", telegram: "orlov" },
  { id: 4, full_name: "Олег Тихонов", status: "fired" },
  { id: 5, full_name: "Вера Зимина" },
];

/**
 * Copied before any test changes the state, and cloned again for each test so that the blank
 * itself stays blank.
 */
const blankState = structuredClone(state);
const host = document.body.appendChild(document.createElement("div"));

afterEach(() => {
  host.replaceChildren();
  localStorage.clear();
  vi.unstubAllGlobals();
});

/** A directory whose requests wait until the test answers them. */
function openDirectory() {
  const requests: { url: string; answer(body: object, status?: number): void }[] = [];
  const list = () => host.appendChild(document.createElement("datalist"));
  Object.assign(elements, { employeeNamesList: list(), traineeNamesList: list(), pointNamesList: list() });
  Object.assign(state, structuredClone(blankState));
  // The profile is a new object each time, which `employeeRosterContext` notices by identity: it
  // clears the roster and disowns reads left from the previous test.
  Object.assign(state, { profile: { id: 7, role: "manager" }, summaryCity: "a", route: "today" });
  vi.stubGlobal("hydrateEmployeeAvatars", () => {});
  vi.stubGlobal(
    "fetch",
    (url: string) =>
      new Promise<Response>((resolve) => {
        requests.push({
          url,
          // `ok` follows the status, but the body is spread after it and can override it.
          answer: (body, status = 200) => resolve(Response.json({ ok: status === 200, ...body }, { status })),
        });
      }),
  );

  async function load(roster: object = { employees: STAFF }, status = 200): Promise<void> {
    const loading = ensureDirectory();
    // Taking the requests out of the queue also answers those begun before `load`, and leaves the
    // queue holding only what is asked later.
    for (const { url, answer } of requests.splice(0)) {
      if (url.includes("points")) answer({ points: ["Причал", "", "причал"] });
      else answer(roster, status);
    }
    await loading;
  }
  const offered = (list?: HTMLDataListElement) => [...(list?.options ?? [])].map((option) => option.value);
  return { requests, load, offered };
}

describe("reading", () => {
  test("callers share one read of each list, and a fresh directory is not read again", async () => {
    const { requests, load, offered } = openDirectory();
    ensureDirectory();
    ensureDirectory();
    expect(requests.map(({ url }) => url)).toEqual([
      "/api/employees?city=a&projection=directory",
      "/api/points?city=a",
    ]);
    // The first person is left out. The shared name is offered once, though both telegram names
    // appear, and the fired employee is not offered at all.
    await load({ employees: STAFF.slice(1) });
    await ensureDirectory();
    expect(requests).toEqual([]);
    expect(offered(elements.traineeNamesList)).toEqual(["Вера Зимина", "Глеб Орлов", "gleb", "900 111-22-33", "orlov"]);
    expect(offered(elements.pointNamesList)).toEqual(["Причал"]);
  });

  test("an answer for the previous city reaches its caller as not current and is not admitted", async () => {
    const { requests } = openDirectory();
    const reading = readEmployeeRoster();
    // The city changes while the request is still waiting, so the data returns to the caller but
    // never enters `state.empDir`.
    state.summaryCity = "b";
    requests[0]?.answer({ employees: STAFF });
    const { data, isCurrent } = await reading;
    expect([data?.employees, isCurrent(), state.empDir]).toEqual([STAFF, false, []]);
  });

  test("an older read that answers last does not replace the newer roster", async () => {
    const { requests } = openDirectory();
    // The directory read must come first: a running full read would serve both callers, and there
    // would be no second request.
    const older = readEmployeeRoster({ directoryOnly: true });
    const newer = readEmployeeRoster();
    requests[1]?.answer({ employees: STAFF });
    await newer;
    requests[0]?.answer({ employees: [] });
    await older;
    expect(state.empDir).toHaveLength(STAFF.length);
  });

  test("a stale roster keeps serving through a failed read, and a denial empties everything", async () => {
    const { load, offered } = openDirectory();
    await load();
    // Without this the roster would count as fresh and `load` would send no request for it.
    invalidateEmployeeRoster();
    await load({}, 500);
    expect(employeeById(state.empDir, 1)?.full_name).toBe("Анна Ветрова");
    await load({}, 403);
    expect([state.empDir, offered(elements.employeeNamesList), offered(elements.pointNamesList)]).toEqual([[], [], []]);
  });

  test("a saved copy is dropped once the server fails to confirm it", async () => {
    const { load } = openDirectory();
    await load({ employees: STAFF, offlineSavedAt: 1 });
    expect(state.empDir).toHaveLength(STAFF.length);
    // No invalidation is needed here: while a saved copy is held, `ensureDirectory` asks again
    // even for the same city.
    await load({}, 500);
    expect(state.empDir).toEqual([]);
  });

  test("a recruiter's page asks for nothing", async () => {
    const { requests } = openDirectory();
    state.profile = { id: 8, role: "manager", access_role: "recruiter" };
    // The two differ for a forbidden profile: `ensureDirectory` quietly resolves, while
    // `readEmployeeRoster` rejects.
    await ensureDirectory();
    await expect(readEmployeeRoster()).rejects.toThrow("Профиль не подтверждён");
    expect(requests).toEqual([]);
  });
});

// A phone matches whether it starts with 8 or +7, but not with a digit missing. A name shared by
// two people, a fired employee and a lone "@" find nobody. The ids are expected as strings
// although the replies hold numbers.
test.each([
  [" анна ВЕТРОВА ", "1"],
  ["vetrova", "1"],
  ["8 (900) 000 14 22", "1"],
  ["900 000 14 2", undefined],
  ["Глеб Орлов", undefined],
  ["@orlov", "3"],
  ["Олег Тихонов", undefined],
  ["@", undefined],
])("the typed text %j is the employee %s", async (typed, id) => {
  await openDirectory().load();
  expect(employeeByIdentity(state.empDir, typed)?.id).toBe(id);
});

test("cameras are offered once each, in the order of their numbers", () => {
  openDirectory();
  state.rows = [{ ...blankRow("1", ""), camera: "Nikon  D90" }];
  for (const camera of [" sony  a58 ", "Canon 60D", "canon 60d"]) rememberCamera(camera);
  // Only one name is stored: the Sony is built in, and "canon 60d" repeats the Canon before it.
  // "Nikon D90" is offered below because a row uses it.
  expect(Object.values(localStorage)).toEqual(['["Canon 60D"]']);
  const canons = cameraOptions().filter((camera) => /60D|250D|7D|D90/.test(camera));
  expect(canons).toEqual(["Canon 7D", "Canon 60D", "Canon 250D", "Nikon D90"]);
});
