import { correctionIn, readChoice, readText, readWhole } from "../../ground/fields";
import { Refusal } from "../../ground/http";
import { read, write } from "../../ground/route";
import { cabinetRead, cabinetWrite } from "../photographer";
import { earningsLive } from "./earnings";
import { saveGear } from "./gear";
import { homeReply } from "./home";
import { ownGoals } from "./records";
import { gearOf, menteesOf, presentDay } from "./shift";
import { weekStats } from "./week";

export const todayRoutes = [
  read("GET /api/my/home", {
    ...cabinetRead,
    reply: ({ input }, cabinet) => homeReply(cabinet, readChoice(input.mode ?? "full", "Режим", ["full", "live"])),
  }),
  read("GET /api/my/earnings-live", {
    ...cabinetRead,
    reply: (_call, { city, employee }) => earningsLive(presentDay(city), employee),
  }),
  read("GET /api/my/mentees-live", {
    ...cabinetRead,
    reply: (_call, { city, employee }) => ({ ok: true, items: menteesOf(presentDay(city), employee) }),
  }),
  read("GET /api/my/week-stats", {
    ...cabinetRead,
    reply: (_call, { city, employee }) => ({ ok: true, ...weekStats(city, employee) }),
  }),
  write("POST /api/my/goal", {
    ...cabinetWrite,
    apply({ input }, { city, employee }) {
      if (input.monthly === null) ownGoals(city, employee.id).delete(employee.id);
      else ownGoals(city, employee.id).set(employee.id, readWhole(input.monthly, "Цель месяца", 1));
      return { ok: true, goal: weekStats(city, employee).goal };
    },
  }),
  read("GET /api/my/gear", {
    ...cabinetRead,
    reply: (_call, { city, employee }) => ({ ok: true, ...gearOf(presentDay(city), employee) }),
  }),
  write("POST /api/my/gear", {
    ...cabinetWrite,
    apply(call, { city, employee }) {
      const { input } = call;
      const camera = readText(input.camera, "Камера").trim();
      if (!camera) throw new Refusal(400, "Укажи камеру");
      saveGear(call, city, employee, correctionIn({ camera, powerbank: input.powerbank === true }, input.before));
      return { ok: true, ...gearOf(presentDay(city), employee) };
    },
  }),
];
