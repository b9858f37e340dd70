import { expect, test } from "vitest";
import type { NotificationItem, NotificationReadReply, NotificationsReply } from "../../contracts/notifications";
import type { WorkDayReply } from "../../contracts/workday-api";
import { type ApiClient, startInProcess, TEST_DATE } from "../in-process";

async function bell(api: ApiClient): Promise<NotificationItem[]> {
  return (await api.get<NotificationsReply>("/api/notifications?limit=50")).body.items;
}

async function closeDay(api: ApiClient, city: string) {
  const day = `city=${city}&date=${TEST_DATE}`;
  const { body } = await api.get<WorkDayReply>(`/api/work-day?${day}`);
  const plan = await api.get<{ plan: { rows: { id: string }[] } }>(`/api/work-day?${day}`);
  expect(plan.status).toBe(200);
  const closed = await api.post("/api/work-day/commit", {
    city,
    date: TEST_DATE,
    status: "closed",
    plan: body.day.plan || 50_000,
    expectedRevision: body.revision,
  });
  return { closed, takings: body.finance.sum };
}

test("closing a day tells its takings to the colleagues who have the city, and to nobody else", async () => {
  const { api, switches } = startInProcess();
  const { closed, takings } = await closeDay(api("manager"), "severogorsk");
  expect(closed.body).toMatchObject({ ok: true });
  const isNews = ({ kind, body }: NotificationItem) => kind === "shift_closed" && body.startsWith("16.07.2026");
  const sum = takings.toLocaleString("ru-RU");
  const told = (await bell(api("admin"))).find(isNews);
  expect(told).toMatchObject({ city: "severogorsk", linkRoute: "today", read: false });
  expect(told?.body).toContain(sum);
  for (const login of ["manager", "manager2", "regional2", "recruiter", "photographer"])
    expect((await bell(api(login))).filter(isNews), login).toEqual([]);

  switches.takeCity("admin", "severogorsk");
  expect((await bell(api("admin"))).filter(({ city }) => city === "severogorsk")).toEqual([]);
  const { status } = await api("admin").post<NotificationReadReply>(`/api/notifications/${told?.id}/read`);
  expect(status).toBe(404);
});
