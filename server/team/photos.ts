import { asRecord, asText } from "../../lib/parse";
import type { Call } from "../ground/call";
import { fileResponse, MEGABYTE, PICTURE_TYPES, readUpload, type Upload } from "../ground/files";
import { Refusal } from "../ground/http";
import { newId } from "../ground/records";
import { demandCity, isManagement, isSignedIn, namedCity, noCity, seesCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { Employee, World } from "../ground/world";
import { accountWithoutCard } from "../tasks/holders";
import { type Card, demandCard, employeeTrail, namedCard } from "./cards";

const AVATAR_BATCH = 60;
const CARD_PHOTO_BYTES = 650_000;
const PHOTO_RULES = {
  maxBytes: MEGABYTE,
  only: { types: PICTURE_TYPES, refusal: "Нужно фото в формате JPEG, PNG или WebP" },
};

export function readPhoto(data: unknown): Promise<Upload> {
  return readUpload("", data, PHOTO_RULES);
}

/** A card that waited on a device brings its photo along. */
export async function readCardPhoto(photos: unknown): Promise<Upload | undefined> {
  const [photo] = Array.isArray(photos) ? photos : [];
  return photo === undefined ? undefined : readUpload("", photo, { ...PHOTO_RULES, maxBytes: CARD_PHOTO_BYTES });
}

export function photoOf(world: World, { type, content }: Upload): Employee["photo"] {
  return { type, content, version: Number(newId(world)) };
}

/** The client asks for everybody's photo. "No content" keeps the initials without an error in its console. */
export function photoResponse({ photo }: Employee): Response {
  return photo ? fileResponse({ name: "", ...photo }) : new Response(null, { status: 204 });
}

function ownCard({ world, account }: Call, id: string): Card {
  const card = demandCard(world, id);
  demandCity(account, card.city);
  return card;
}

export const photoRoutes = [
  read("GET /api/employees/:id/avatar", {
    who: isSignedIn,
    find: noCity,
    reply(call) {
      // A city's leader may have tasks but no card.
      if (accountWithoutCard(call.world, asText(call.input.id))) return new Response(null, { status: 204 });
      const { city, employee } = namedCard(call);
      // The arena's tables name people of every city. Those of another keep their initials.
      if (!seesCity(call.account, city)) return new Response(null, { status: 204 });
      const response = photoResponse(employee);
      // Only an address with the version changes with the photo. Uncached, a day of sixty shifts would ask sixty times.
      response.headers.set("Cache-Control", call.input.v === undefined ? "no-store" : "private, max-age=86400");
      return response;
    },
  }),
  write("POST /api/employees/set-avatars", {
    who: isManagement,
    find: noCity,
    prepare(call) {
      const sent = Object.entries(asRecord(call.input.avatars));
      if (!sent.length || sent.length > AVATAR_BATCH) throw new Refusal(400, "Не выбрано фото");
      for (const [id] of sent) ownCard(call, id);
      return Promise.all(sent.map(async ([id, data]) => ({ id, picture: await readPhoto(data) })));
    },
    apply(call, _network, pictures) {
      const changes = pictures.map(({ id, picture }) => ({ card: ownCard(call, id), picture }));
      for (const { card, picture } of changes) {
        employeeTrail.changed(call, card, { action: "employee.update" }, () => {
          card.employee.photo = photoOf(call.world, picture);
        });
      }
      return { ok: true, updated: changes.length };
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
