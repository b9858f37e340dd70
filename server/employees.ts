/*
 * Answers with a city's staff list, its points and the outcome of a photo sync. Each handler first
 * gets its city from managedCity, by the query or, for the sync, by the body, and none of them
 * changes the city's data.
 */
import { Hono } from "hono";
import { readBody, type Scope } from "./http";
import { managedCity } from "./rights";
import type { City, Employee } from "./world";

const AVATAR_BATCH = 60;

function rosterEntry(city: City, { id, fullName, level, phone, telegram, camera, status }: Employee) {
  return { id, city: city.code, full_name: fullName, level, phone, telegram, camera, status, avatar_version: 0 };
}

export const employeeRoutes = new Hono<Scope>()
  .get("/employees", (call) => {
    const city = managedCity(call, call.req.query("city"));
    // Whoever is not active counts as fired in the reply: 12 cards with 9 active give 3.
    const active = city.employees.filter(({ status }) => status === "active").length;
    return call.json({
      ok: true,
      city: city.code,
      employees: city.employees.map((employee) => rosterEntry(city, employee)),
      counts: { active, fired: city.employees.length - active },
    });
  })
  // This server talks to no messenger, so it never finds a photo.
  .post("/employees/sync-tg-avatars", async (call) => {
    const city = managedCity(call, (await readBody(call)).city);
    const batch = city.employees.filter(({ status }) => status === "active").slice(0, AVATAR_BATCH);
    // Splits the batch in two by whether a telegram is filled in: of 60 people with 45 filled in,
    // 45 are reported as no_photo and 15 as no_id.
    const known = batch.filter(({ telegram }) => telegram).length;
    return call.json({ ok: true, updated: 0, no_photo: known, no_id: batch.length - known, batch: batch.length });
  })
  .get("/points", (call) => {
    const { code, points } = managedCity(call, call.req.query("city"));
    return call.json({ ok: true, city: code, points });
  });
