// Whoever was overtaken hears who it was and what there is now, also where the form has no field that could show it.
import { expect, test } from "vitest";
import type { MergePreview } from "../../contracts/duplicates";
import type { InterviewRecord, LeadRecord } from "../../contracts/hiring";
import { type InProcessServer, startInProcess, TEST_DATE } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { at, explain, PATIENTLY, press, ready, tap, type } from "./hands";

/**
 * Where the colleague moves or books the meeting. The expected messages show it as 20.07.2026 and
 * 12:00.
 */
const NEW_DAY = { scheduledDate: "2026-07-20", time: "12:00" };
/**
 * Card 291 goes into card 201, while the owner has 291 open for editing.
 */
const CARDS = { keepId: "201", dropIds: ["291"], conflictResolutions: { photoGamif: "combine" } };

/**
 * One case of being overtaken. The colleague's action is handed back by begin instead of being run
 * there, so that the owner's screen has the old state before anything changes on the server.
 */
interface Overtaken {
  screen: string;
  city: string;
  /** Up to the last press. Answers what the colleague does meanwhile. */
  begin(server: InProcessServer): Promise<() => Promise<{ status: number }>>;
  press(): Promise<unknown>;
  /**
   * Matched against the toasts together with the visible text of the page, so either may carry the
   * message.
   */
  hears: RegExp;
}

/**
 * Takes the first meeting still planned for the test's day. Without one the test stops here, not
 * later on a selector with no id.
 */
async function meetingIn(server: InProcessServer, city: string) {
  const { body } = await server.api("admin").get<{ interviews: InterviewRecord[] }>(`/api/interviews?city=${city}`);
  const isPlanned = ({ status, scheduledDate }: InterviewRecord) => status === "planned" && scheduledDate === TEST_DATE;
  return body.interviews.find(isPlanned) ?? expect.unreachable();
}

/**
 * Takes the first button with this label among the interview rows. If there is none it clicks
 * nothing, and the test fails later, on the message that was not heard.
 */
async function pressNoShow(): Promise<void> {
  const buttons = [...document.querySelectorAll<HTMLElement>("[data-interview-row] button")];
  buttons.find(({ textContent }) => textContent?.trim() === "Не пришёл")?.click();
}

const refusedMark = (city: string): Overtaken => ({
  screen: "interviews",
  city,
  // The row is unfolded and its buttons awaited before the colleague moves the meeting, so the
  // mark is pressed on a row that shows the old time.
  async begin(server) {
    const { id } = await meetingIn(server, city);
    await tap(`[data-ivb-toggle="${id}"]`);
    await ready(`[data-interview-row="${id}"] button`);
    return () => server.api("admin").send("PATCH", `/api/interviews/${id}`, { action: "reschedule", ...NEW_DAY });
  },
  press: pressNoShow,
  hears: /Дата собеседования — 20\.07\.2026 · Время — 12:00 · Оксана Селезнёва/,
});

/**
 * The expected message is a parameter, since the two cities word it differently for the same
 * steps.
 */
const bookedLead = (city: string, hears: RegExp): Overtaken => ({
  screen: "leads",
  city,
  async begin(server) {
    const { body } = await server.api("admin").get<{ leads: LeadRecord[] }>(`/api/leads?city=${city}`);
    const leadId = body.leads.find(({ status }) => status === "new")?.id;
    await tap(`[data-lead-id="${leadId}"][data-lead-action=convert]`);
    // The owner picks 21:00 and the colleague 12:00, so the hour in the message tells whose
    // booking it speaks of.
    await type("#interviewForm [name=time]", "21:00");
    return () => server.api("admin").post("/api/interviews", { city, leadId, ...NEW_DAY });
  },
  press: () => press("#interviewForm [type=submit]"),
  hears,
});

const OVERTAKEN: Record<string, Overtaken> = {
  "a mark on a leased interview that a colleague has moved": refusedMark("severogorsk"),
  "a mark on an interview that a colleague has moved": refusedMark("primorsk"),
  "a leased lead that a colleague has booked": bookedLead(
    "severogorsk",
    /Дата собеседования — 20\.07\.2026 · Время — 12/,
  ),
  "a lead that a colleague has booked": bookedLead("primorsk", /уже записан на собеседование: 20\.07\.2026 в 12:00/),
  "a card that a colleague has merged into another": {
    screen: "team",
    city: "primorsk",
    async begin(server) {
      await press('[data-emp-id="291"] [data-team-action=edit]');
      // Leaves the form with an unsaved change when the card is merged away.
      await type("#employeeForm [name=telegram]", "denis");
      const api = server.api("admin");
      // The preview comes first because the merge sends the token that it returns.
      return async () => {
        const { body } = await api.post<MergePreview>("/api/employees/merge/preview", CARDS);
        return api.post("/api/employees/merge", { ...CARDS, previewToken: body.previewToken });
      };
    },
    press: () => press("#employeeSubmit"),
    hears: /объединили с другой: теперь это «Денис Панин, \+7 900 555-02-01»/,
  },
  "a discrepancy that a colleague has closed": {
    screen: "integrity",
    city: "severogorsk",
    async begin(server) {
      await tap("[data-integrity-issue] [data-integrity-toggle]");
      // The key is read off the screen, so that the colleague closes the very discrepancy that the
      // owner has open.
      const targetKey = at("[data-integrity-issue]")?.dataset.integrityIssue;
      await tap("[data-integrity-resolve]");
      return () => server.api("director").post("/api/audit-review/resolve", { targetKey, reason: "Нашли на складе" });
    },
    // The owner's reason differs from the colleague's, and the message has to give the
    // colleague's.
    press: () => explain("Списали"),
    hears: /Решение — разобрано · Причина — Нашли на складе · /,
  },
};

// The case's own press is renamed to send, as press is already the imported helper.
test.each(Object.entries(OVERTAKEN))("%s", async (_name, { screen, city, begin, press: send, hears }) => {
  const server = startInProcess();
  const { toasts } = await mountScreen(screen, "owner", { server, city });
  const meanwhile = await begin(server);
  // If the colleague's write failed, nobody would have been overtaken and the rest would prove
  // nothing.
  expect((await meanwhile()).status).toBe(200);
  await send();
  // biome-ignore lint/performance/useDomNodeTextContent: what is hidden tells nobody anything
  await expect.poll(() => `${toasts.join(" ")} ${document.body.innerText}`, PATIENTLY).toMatch(hears);
});
