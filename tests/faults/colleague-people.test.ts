// Those who are hired, employed and booked.
import type { InterviewRecord, LeadRecord } from "../../contracts/hiring";
import { globals } from "../../lib/globals";
import type { InProcessServer } from "../../server/in-process";
import { mountScreen } from "../support/mount-screen";
import { type SharedForms, testSharedForms } from "./colleague";
import { press, tap } from "./hands";

/** The first city's candidates change through the outbox, the third's directly. */
const [CITY, DIRECT] = ["severogorsk", "kedrovsk"];
const GONE = /Этой записи больше нет/;
const colleague = (server: InProcessServer) => server.api("owner");

async function leadIn(server: InProcessServer, city: string) {
  const { body } = await colleague(server).get<{ leads: LeadRecord[] }>(`/api/leads?city=${city}`);
  return body.leads.find(({ status }) => status === "new");
}

const lead = (city: string): SharedForms[string] => {
  const change = (fields: object) => async (server: InProcessServer) =>
    colleague(server).post("/api/leads", { id: (await leadIn(server, city))?.id, city, ...fields });
  return {
    async open(server) {
      const mounted = await mountScreen("leads", "owner", { server, city });
      const id = (await leadIn(server, city))?.id;
      await tap(`[data-lb-toggle="${id}"]`);
      await tap(`[data-lead-id="${id}"][data-lead-action=edit]`);
      return mounted;
    },
    field: "#leadForm [name=comment]",
    mine: { text: "Звонить после шести", held: "Звонить после шести" },
    save: () => press("#leadForm [type=submit]"),
    async held(server) {
      const now = await leadIn(server, city);
      return [now?.comment, now?.telegram];
    },
    same: {
      change: change({ comment: "Занят до пятницы" }),
      held: "Занят до пятницы",
      shown: "Коллега: Занят до пятницы",
    },
    other: { change: change({ telegram: "@zoya" }), held: "@zoya" },
    gone: {
      change: async (server) => colleague(server).send("DELETE", `/api/leads/${(await leadIn(server, city))?.id}`),
      said: GONE,
    },
  };
};

async function interviewIn(server: InProcessServer, city: string) {
  const { body } = await colleague(server).get<{ interviews: InterviewRecord[] }>(`/api/interviews?city=${city}`);
  return body.interviews.find(({ status }) => status === "planned");
}

const interview = (city: string): SharedForms[string] => {
  const change = (fields: object) => async (server: InProcessServer) => {
    const id = (await interviewIn(server, city))?.id;
    return colleague(server).send("PATCH", `/api/interviews/${id}`, { action: "edit", ...fields });
  };
  return {
    async open(server) {
      const mounted = await mountScreen("interviews", "owner", { server, city });
      await globals.openInterviewEditDialog((await interviewIn(server, city)) ?? ({} as InterviewRecord));
      return mounted;
    },
    field: "#interviewEditForm [name=comment]",
    mine: { text: "Придёт с камерой", held: "Придёт с камерой" },
    save: () => press("#interviewEditForm [type=submit]"),
    async held(server) {
      const now = await interviewIn(server, city);
      return [now?.comment, now?.telegram];
    },
    same: { change: change({ comment: "Опоздает" }), held: "Опоздает", shown: "Коллега: Опоздает" },
    other: { change: change({ telegram: "@zoya" }), held: "@zoya" },
    gone: "an interview is only called off",
  };
};

const FORMS: SharedForms = {
  "a lead's card that is saved through the outbox": lead(CITY),
  "a lead's card that is saved directly": lead(DIRECT),
  "an interview's card that is saved through the outbox": interview(CITY),
  "an interview's card that is saved directly": interview(DIRECT),
};

testSharedForms(FORMS);
