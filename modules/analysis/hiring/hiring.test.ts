/*
 * Runs the hiring tab in a real browser against an in-process server, and compares what is on the
 * page with what the server itself reports. The cases cover changing the filters, linking an
 * interview, read-only access, bursts of change events and failed reads. Server switches lose
 * replies, refuse requests and count them. The screen updates asynchronously, so figures that
 * follow a click or an event are polled rather than read once.
 */
import { beforeEach, expect, it } from "vitest";
import { page, userEvent } from "vitest/browser";
import type { HiringAttributionReport } from "../../../contracts/analysis";
import { interviewsOf } from "../../../server/hiring/records";
import { type InProcessServer, startInProcess } from "../../../server/in-process";
import { mountScreen } from "../../../tests/support/mount-screen";
import { lookIn } from "../../../tests/support/on-page";

const { find, textOf } = lookIn("#analysisPage");

const REPORT_READ = { path: /^\/api\/hiring\/attribution/ };
const LINK = { method: "POST", path: "/api/hiring/link" };

const candidates = () => Number(textOf(".hiring-funnel [data-key=candidates] .figure"));
const unlinked = () => document.querySelectorAll("#analysisPage .hiring-review > li").length;

async function reportOf(server: InProcessServer, login: string, query: string): Promise<HiringAttributionReport> {
  return (await server.api(login).get<HiringAttributionReport>(`/api/hiring/attribution?${query}`)).body;
}

beforeEach(() => page.viewport(1440, 900));

it("another period or city redraws at once, and leaves no field that would hold the live refresh", async () => {
  const { server } = await mountScreen("analysis?tab=hiring", "owner");
  const month = await reportOf(server, "owner", "from=2026-07-01&to=2026-07-31&city=all");
  expect(candidates()).toBe(month.summary.candidates);
  // The first stage is skipped because it has no earlier one to convert from.
  for (const { code, conversionFromPreviousPct: percent } of month.stages.slice(1))
    expect(textOf(`.hiring-funnel [data-key=${code}]`)).toContain(`${percent ?? "—"}%`);

  await userEvent.click(find('[data-hiring-period="90"]'));
  // Ninety days include the last one, so the range starts 89 days before 16 July, on 18 April.
  const longer = await reportOf(server, "owner", "from=2026-04-18&to=2026-07-16&city=all");
  // Were the two counts equal, the poll below would pass before anything was redrawn.
  expect(longer.summary.candidates).not.toBe(month.summary.candidates);
  await expect.poll(candidates).toBe(longer.summary.candidates);

  find("[data-hiring-city]").focus();
  await userEvent.selectOptions(find("[data-hiring-city]"), "primorsk");
  const { summary } = await reportOf(server, "owner", "from=2026-04-18&to=2026-07-16&city=primorsk");
  await expect.poll(candidates).toBe(summary.candidates);
  // Focus back on the body shows that the select was blurred, as the live refresh waits for anyone
  // in a field.
  expect(document.activeElement).toBe(document.body);
});

it("an interview is linked once, also when the first answer is lost", async () => {
  const { server, toasts } = await mountScreen("analysis?tab=hiring", "manager");
  const [before, hired] = [unlinked(), textOf(".hiring-funnel [data-key=hired] .figure")];
  // The request is sent but its answer is dropped, so the page cannot tell whether the link was
  // made.
  const lost = server.switches.dropReply(LINK);
  find("[data-hiring-link]").click();
  await expect.poll(() => toasts).toHaveLength(1);
  lost.off();
  // Nothing is known yet, so the row stays to be pressed again.
  expect(unlinked()).toBe(before);
  find("[data-hiring-link]").click();
  await expect.poll(() => toasts.at(-1)).toMatch(/^Связано: \S/);
  await expect.poll(unlinked).toBe(before - 1);
  // One more hire, not two, although the link was sent twice.
  await expect.poll(() => textOf(".hiring-funnel [data-key=hired] .figure")).toBe(String(Number(hired) + 1));
});

it("an observer sees the match, but links nothing", async () => {
  const server = startInProcess();
  const city = server.world.cities.find(({ code }) => code === "primorsk");
  const [employee, interview] = [
    city?.employees[0],
    city && interviewsOf(city).find(({ name }) => name === "Богдан Горелов"),
  ];
  // The shared phone has to be set before the screen is mounted, so that the first report already
  // contains the match. The condition also narrows both values for the compiler.
  if (employee && interview) employee.phone = interview.phone;
  await mountScreen("analysis?tab=hiring", "observer", { server });
  expect(textOf(".hiring-review")).toContain("точный телефон");
  expect(document.querySelector("[data-hiring-link]")).toBeNull();
});

it("a burst of changes elsewhere is counted by one read", async () => {
  const { server } = await mountScreen("analysis?tab=hiring", "manager");
  const before = candidates();
  const reads = () => server.switches.requests(REPORT_READ).length;
  const readsBefore = reads();
  const lead = { city: "severogorsk", name: "Новая Анна", phone: "+7 900 111-22-33", sourceCode: "avito" };
  expect((await server.api("manager").post("/api/leads", lead)).status).toBe(200);
  // Leads alone do not concern the report. The second event starts the settling timer, and the
  // later ones fall within its wait and are ignored, which leaves a single read.
  for (const resources of [["leads"], ["leads", "candidates"], ["interviews"], ["plans"]])
    globalThis.TarkelHiringSync?.publish({ source: "legacy", city: "severogorsk", resources });
  await expect.poll(candidates).toBe(before + 1);
  expect(reads()).toBe(readsBefore + 1);
});

it("a failed read keeps the choice and can be repeated; kept figures are marked as older", async () => {
  const server = startInProcess();
  const { reload } = await mountScreen("analysis?tab=hiring", "owner", { server });
  const refused = server.switches.refuse(REPORT_READ, 500);
  // The figures from mounting remain after this failure, because the choice has not changed.
  expect(await reload()).toBe(false);
  expect(textOf(".hiring-controls [role=status]")).toBe("Не обновлено · показаны предыдущие данные");
  expect(candidates()).toBeGreaterThan(0);

  await userEvent.selectOptions(find("[data-hiring-city]"), "primorsk");
  await expect.poll(() => textOf("[data-error-retry]")).toBe("Повторить");
  // Once another city is chosen, the old figures would belong to the wrong filter, so the funnel
  // goes while the select keeps the new value.
  expect(document.querySelector(".hiring-funnel")).toBeNull();
  expect(find<HTMLSelectElement>("[data-hiring-city]").value).toBe("primorsk");
  refused.off();
  find("[data-error-retry]").click();
  await expect.poll(candidates).toBeGreaterThan(0);
});
