// Phones are kept as somebody has typed them. Whoever compares two lists by eye needs one way of writing.
import { expect, test, vi } from "vitest";
import { globals } from "../../lib/globals";
import { act } from "../../modules/hiring/leads/leads.fixture";
import { cityByCode } from "../../server/ground/rights";
import { interviewsOf, leadsOf } from "../../server/hiring/records";
import { startInProcess } from "../../server/in-process";
import { seeEveryTab } from "../support/every-tab";
import { mountScreen } from "../support/mount-screen";
import { find } from "../support/on-page";

test("every screen shows phones in one way", async () => {
  const server = startInProcess();
  for (const city of server.world.cities)
    for (const record of [...city.employees, ...leadsOf(city), ...interviewsOf(city)])
      record.phone = record.phone.replace(/\D/g, "").replace(/^7/, "8");
  vi.stubGlobal("TarkelEnsureMapAssets", () => new Promise(() => {}));
  const { open } = await mountScreen("home", "owner", { server });
  const [raw, shown] = [new Set<string>(), new Set<string>()];
  await seeEveryTab(open, (lines, route, tab) => {
    for (const line of lines) {
      if (/(?<!\d)(\+?7|8)900\d{7}(?!\d)/.test(line)) raw.add(`${route}, ${tab}: ${line}`);
      if (/\+7 900 \d{3}-\d\d-\d\d/.test(line)) shown.add(route);
    }
  });
  expect([...raw]).toEqual([]);
  expect([...shown]).toEqual(["recruiting", "interviews", "hiring", "leads", "regional"]);
}, 180_000);

test.each(["912 345-67-89", "спросить у Анны"])(
  "%s, kept from before in a city where phones are written otherwise, holds up no other change",
  async (phone) => {
    const server = startInProcess();
    const city = cityByCode(server.world, "severogorsk");
    city.countryCode = "UZ";
    const [[lead], [employee]] = [leadsOf(city), city.employees];
    const interview = interviewsOf(city).find(({ status }) => status === "planned");
    if (!lead || !interview || !employee) throw new Error("The seed lacks somebody");
    for (const record of [lead, interview, employee]) record.phone = phone;
    const { open } = await mountScreen("home", "manager", { server });
    const { body } = await server
      .api("manager")
      .get<{ interviews: { id: string }[] }>("/api/interviews?city=severogorsk");
    const shown = body.interviews.find(({ id }) => id === interview.id);
    const forms = [
      ["leads", "#leadForm", lead, () => act(lead.id, "edit")],
      [
        "interviews",
        "#interviewEditForm",
        interview,
        () => Reflect.apply(globals.openInterviewEditDialog, null, [shown]),
      ],
      ["team", "#employeeForm", employee, () => globals.openEmpCardByName(employee.fullName)],
    ] as const;
    for (const [route, form, record, edit] of forms) {
      await open(route);
      await edit();
      find<HTMLInputElement>(`${form} [name=telegram]`).value = "nick_of_theirs";
      find<HTMLFormElement>(form).requestSubmit();
      await expect
        .poll(() => record, { timeout: 20_000 })
        .toMatchObject({ telegram: expect.stringContaining("nick_of_theirs"), phone });
    }
  },
);
