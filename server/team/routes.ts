import type { EmployeeRosterEntry } from "../../contracts/directory";
import { leaseOf } from "../ground/offline/leases";
import { recordById } from "../ground/records";
import { isManagement, isSignedIn, namedCity, noCity, seesCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { City, Employee } from "../ground/world";
import { photoResponse } from "./photos";

const AVATAR_BATCH = 60;
/** Remembered by the browser, or a day of sixty shifts would ask sixty times at every visit. */
const NO_PHOTO = { status: 204, headers: { "Cache-Control": "private, max-age=86400" } };

function rosterEntry(
  city: City,
  { id, fullName, level, phone, telegram, camera, status, photo }: Employee,
): EmployeeRosterEntry {
  return {
    id,
    city: city.code,
    full_name: fullName,
    level_code: level,
    phone,
    telegram,
    camera,
    status,
    avatar_version: photo?.version ?? 0,
  };
}

export const routes = [
  read("GET /api/employees", {
    who: isManagement,
    find: namedCity,
    reply(call, { city }) {
      const active = city.employees.filter(({ status }) => status === "active").length;
      return {
        ok: true,
        city: city.code,
        employees: city.employees.map((employee) => rosterEntry(city, employee)),
        counts: { active, fired: city.employees.length - active },
        offlineOperations: leaseOf(call, city, { readOnly: true }),
      };
    },
  }),
  read("GET /api/employees/:id/avatar", {
    who: isSignedIn,
    find: noCity,
    reply(call) {
      const { city, record } = recordById(call, ({ employees }) => employees, "Сотрудник не найден");
      // The arena's tables name people of every city. Those of another keep their initials.
      if (!seesCity(call.account, city)) return new Response(null, { status: 204 });
      return record.photo ? photoResponse(record) : new Response(null, NO_PHOTO);
    },
  }),
  // This server talks to no messenger, so it never finds a photo.
  write("POST /api/employees/sync-tg-avatars", {
    who: isManagement,
    find: namedCity,
    apply(_call, { city }) {
      const batch = city.employees.filter(({ status }) => status === "active").slice(0, AVATAR_BATCH);
      const known = batch.filter(({ telegram }) => telegram).length;
      return { ok: true, updated: 0, no_photo: known, no_id: batch.length - known, batch: batch.length };
    },
  }),
];
