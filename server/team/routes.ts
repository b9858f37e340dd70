import { Hono } from "hono";
import { Refusal, readBody, type Scope } from "../ground/http";
import { demandCity, managedCity } from "../ground/rights";
import type { City, Employee } from "../ground/world";

const AVATAR_BATCH = 60;

function rosterEntry(city: City, { id, fullName, level, phone, telegram, camera, status }: Employee) {
  return {
    id,
    city: city.code,
    full_name: fullName,
    level_code: level,
    phone,
    telegram,
    camera,
    status,
    avatar_version: 0,
  };
}

export const employeeRoutes = new Hono<Scope>()
  .get("/employees", (call) => {
    const city = managedCity(call, call.req.query("city"));
    const active = city.employees.filter(({ status }) => status === "active").length;
    return call.json({
      ok: true,
      city: city.code,
      employees: city.employees.map((employee) => rosterEntry(city, employee)),
      counts: { active, fired: city.employees.length - active },
    });
  })
  // The client asks for everybody's photo. "No content" keeps the initials without an error in its console.
  .get("/employees/:id/avatar", (call) => {
    const city = call.var.world.cities.find(({ employees }) => employees.some(({ id }) => id === call.req.param("id")));
    if (!city) throw new Refusal(404, "Сотрудник не найден");
    demandCity(call, city);
    return call.body(null, 204, { "Cache-Control": "private, max-age=86400" });
  })
  // This server talks to no messenger, so it never finds a photo.
  .post("/employees/sync-tg-avatars", async (call) => {
    const city = managedCity(call, (await readBody(call)).city);
    const batch = city.employees.filter(({ status }) => status === "active").slice(0, AVATAR_BATCH);
    const known = batch.filter(({ telegram }) => telegram).length;
    return call.json({ ok: true, updated: 0, no_photo: known, no_id: batch.length - known, batch: batch.length });
  })
  .get("/points", (call) => {
    const { code, points } = managedCity(call, call.req.query("city"));
    return call.json({ ok: true, city: code, points });
  });
