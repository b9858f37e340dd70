import { afterEach, describe, expect, test, vi } from "vitest";
import type { AppState } from "../../contracts/state";
import { escapeHtml } from "../../lib/dom/html";
import { blankRow } from "../../lib/domain/workday-row";
import { state as startingState } from "../state";
import { workdayDirectoryFields as directory } from ".";

const STAFF = [
  { id: 1, full_name: "Анна Ветрова", phone: "+7 900 000-14-22", telegram: "@Vetrova", avatar_version: 3 },
  { id: 2, full_name: "Глеб Орлов", phone: "900 111-22-33", telegram: "gleb" },
  { id: 3, full_name: "Глеб Орлов", phone: "", telegram: "orlov" },
  { id: 4, full_name: "Олег Тихонов", status: "fired" },
  { id: 5, full_name: "Вера Зимина" },
];

const host = document.body.appendChild(document.createElement("div"));

afterEach(() => {
  host.replaceChildren();
  localStorage.clear();
});

/** A directory whose requests wait until the test answers them. */
function openDirectory() {
  const state: AppState = {
    ...structuredClone(startingState),
    profile: { id: 7, role: "manager" },
    summaryCity: "a",
    route: "today",
  };
  const list = () => host.appendChild(document.createElement("datalist"));
  const elements = { employeeNamesList: list(), traineeNamesList: list(), pointNamesList: list() };
  const requests: { url: string; answer(body: object, status?: number): void }[] = [];
  const bridge = {
    state,
    elements,
    escapeHtml,
    storage: localStorage,
    currentCity: () => state.summaryCity,
    getDefaultCameras: () => ["Sony A58", "Canon 250D", "Canon 7D"],
    getCameraStorageKey: () => "cameras",
    renderCameraOptions: vi.fn(),
    readJsonSafe: (response: Response) => response.json(),
    request: (url: string) =>
      new Promise<Response>((resolve) => {
        requests.push({
          url,
          answer: (body, status = 200) => resolve(Response.json({ ok: status === 200, ...body }, { status })),
        });
      }),
  };
  directory.bind(bridge);

  async function load(roster: object = { employees: STAFF }, status = 200): Promise<void> {
    const loading = directory.ensureDirectory();
    for (const { url, answer } of requests.splice(0)) {
      if (url.includes("points")) answer({ points: ["Причал", "", "причал"] });
      else answer(roster, status);
    }
    await loading;
  }
  const offered = (options: HTMLDataListElement) => [...options.options].map((option) => option.value);
  return { state, elements, requests, bridge, load, offered };
}

describe("reading", () => {
  test("callers share one read of each list, and a fresh directory is not read again", async () => {
    const { requests, load, elements, offered } = openDirectory();
    directory.ensureDirectory();
    directory.ensureDirectory();
    expect(requests.map(({ url }) => url)).toEqual([
      "/api/employees?city=a&projection=directory",
      "/api/points?city=a",
    ]);
    await load({ employees: STAFF.slice(1) });
    await directory.ensureDirectory();
    expect(requests).toEqual([]);
    expect(offered(elements.traineeNamesList)).toEqual(["Глеб Орлов", "gleb", "900 111-22-33", "orlov", "Вера Зимина"]);
    expect(offered(elements.pointNamesList)).toEqual(["Причал"]);
  });

  test("an answer for the previous city reaches its caller as not current and is not admitted", async () => {
    const { state, requests } = openDirectory();
    const reading = directory.readEmployeeRoster();
    state.summaryCity = "b";
    requests[0]?.answer({ employees: STAFF });
    const { data, isCurrent } = await reading;
    expect([data?.employees, isCurrent(), state.empDir]).toEqual([STAFF, false, []]);
  });

  test("an older read that answers last does not replace the newer roster", async () => {
    const { state, requests } = openDirectory();
    const older = directory.readEmployeeRoster({ directoryOnly: true });
    const newer = directory.readEmployeeRoster();
    requests[1]?.answer({ employees: STAFF });
    await newer;
    requests[0]?.answer({ employees: [] });
    await older;
    expect(state.empDir).toHaveLength(STAFF.length);
  });

  test("a stale roster keeps serving through a failed read, and a denial empties everything", async () => {
    const { state, load, elements, offered } = openDirectory();
    await load();
    directory.invalidateEmployeeRoster();
    await load({}, 500);
    expect(directory.findEmployeeById(1)?.full_name).toBe("Анна Ветрова");
    await load({}, 403);
    expect([state.empDir, offered(elements.employeeNamesList), offered(elements.pointNamesList)]).toEqual([[], [], []]);
  });

  test("a saved copy is dropped once the server fails to confirm it", async () => {
    const { state, load } = openDirectory();
    await load({ employees: STAFF, offlineSavedAt: 1 });
    expect(state.empDir).toHaveLength(STAFF.length);
    await load({}, 500);
    expect(state.empDir).toEqual([]);
  });

  test("a recruiter's page asks for nothing", async () => {
    const { state, requests } = openDirectory();
    state.profile = { id: 8, role: "manager", access_role: "recruiter" };
    await directory.ensureDirectory();
    await expect(directory.readEmployeeRoster()).rejects.toThrow("Профиль не подтверждён");
    expect(requests).toEqual([]);
  });
});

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
  expect(directory.findEmployeeByIdentity(typed)?.id).toBe(id);
});

test("cameras are offered once each, in the order of their numbers", () => {
  const { state, bridge } = openDirectory();
  state.rows = [{ ...blankRow("1", ""), camera: "Nikon  D90" }];
  for (const camera of [" sony  a58 ", "Canon 60D", "canon 60d"]) directory.rememberCamera(camera);
  expect(localStorage.getItem("cameras")).toBe('["Canon 60D"]');
  expect(bridge.renderCameraOptions).toHaveBeenCalledTimes(3);
  expect(directory.cameraOptions()).toEqual(["Canon 7D", "Canon 60D", "Canon 250D", "Nikon D90", "Sony A58"]);
});

test("a card's photo is asked for once, even when it fails, and goes with its photographer", async () => {
  const { state, load } = openDirectory();
  await load();
  const row = { ...blankRow("r", ""), employee_id: "1" };
  state.rows = [row];
  host.insertAdjacentHTML(
    "beforeend",
    '<div id="betaList"><p class="beta-row" data-row-id="r"><i class="beta-ava"><b></b></i></p></div>',
  );
  const hydrate = () => directory.hydrateEmployeeAvatars();
  const photo = () => host.querySelector("img");
  expect([hydrate(), photo()?.getAttribute("src")]).toEqual([1, "/api/employees/1/avatar?v=3"]);
  photo()?.dispatchEvent(new Event("error"));
  expect([hydrate(), photo()]).toEqual([0, null]);
  row.employee_id = "2";
  expect([hydrate(), photo()?.getAttribute("src")]).toEqual([1, "/api/employees/2/avatar?v=0"]);
  row.employee_id = "";
  expect([hydrate(), photo()]).toEqual([0, null]);
});
