/*
 * Checks that a problem report is stored trimmed and with its pictures, that its notice reaches
 * the owner and not a manager, and that a bad report leaves nothing behind. The reports are read
 * straight from the world, since there is no route that lists them.
 */
import { expect, test } from "vitest";
import type { NotificationsReply } from "../../contracts/notifications";
import { startInProcess } from "../in-process";
import { problemReports } from "./routes";

const PNG =
  "data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";
const PATH = "/api/my/bug-report";
/**
 * The spaces around the message are there to show that it is stored trimmed.
 */
const report = { message: " Не закрывается день ", route: "today", appVersion: "1209", city: "severogorsk" };

test("anybody may report a problem; it is stored with its pictures, and only who manages users hears of it", async () => {
  const { api, world } = startInProcess();
  for (const login of ["observer", "photographer", "recruiter"])
    expect((await api(login).post(PATH, { ...report, shots: [PNG, PNG] })).status).toBe(200);
  // One report from each of the three logins.
  expect(problemReports(world)).toHaveLength(3);
  expect(problemReports(world)[0]).toMatchObject({
    message: "Не закрывается день",
    route: "today",
    appVersion: "1209",
    city: "severogorsk",
    shots: [{ type: "image/png" }, { type: "image/png" }],
  });

  const heardBy = async (login: string) => {
    const { items } = (await api(login).get<NotificationsReply>("/api/notifications")).body;
    // Title and route are joined so that one comparison covers both: the bare title matches only
    // if the route is empty.
    return items.filter(({ kind }) => kind === "problem_report").map(({ title, linkRoute }) => title + linkRoute);
  };
  expect(await heardBy("owner")).toContain("Проблема: Павел Демидов");
  expect(await heardBy("manager")).toEqual([]);
});

// Each row spoils one field of a good report. " Упал " has six characters but four once trimmed,
// one short of the minimum. The last row labels SVG text as PNG, so the label alone must not
// decide the type.
test.each([
  ["a short text", { message: " Упал " }],
  ["a fifth picture", { shots: [PNG, PNG, PNG, PNG, PNG] }],
  ["what is no picture", { shots: [`data:image/png;base64,${btoa("<svg onload='alert(1)'/>")}`] }],
])("%s is refused, and nothing is stored", async (_what, fields) => {
  const { api, world } = startInProcess();
  expect((await api("manager").post(PATH, { ...report, ...fields })).status).toBe(422);
  expect(problemReports(world)).toEqual([]);
});
