import { b64urlToBuf } from "../../lib/net/base64url";
import { asText } from "../../lib/parse";
import { randomHex } from "../ground/bytes";
import { correctionIn, readPhone, readText } from "../ground/fields";
import { fileResponse } from "../ground/files";
import { type Body, Refusal } from "../ground/http";
import { leaseOf } from "../ground/offline/leases";
import { profileOf } from "../ground/profile";
import { isSignedIn, isStaff, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { Account } from "../ground/world";

/** Never SVG: it can carry a script. */
const PICTURE =
  /^data:(image\/(?:jpeg|png|webp));base64,((?:[A-Za-z0-9+/]{4})+(?:[A-Za-z0-9+/]{2}==|[A-Za-z0-9+/]{3}=)?)$/;

/** The photo travels inside the colleagues' presence replies. */
const MAX_PICTURE_BYTES = 290_000;
const MAX_PICTURE_LENGTH = "data:image/jpeg;base64,".length + Math.ceil(MAX_PICTURE_BYTES / 3) * 4;

export function readFullName(value: unknown): string {
  const name = readText(value, "Имя", 80).trim().replace(/\s+/g, " ");
  if (name.length < 2) throw new Refusal(400, "Укажи имя и фамилию");
  return name;
}

/** Left out, the photo stays; null removes it. What waited on a device has it in `photos`. */
function readAvatar({ avatar, photos, clearAvatar }: Body, current: Account["avatar"]): Account["avatar"] {
  const [photo] = Array.isArray(photos) ? photos : [];
  const value = photo ?? (clearAvatar === true ? null : avatar);
  if (value === undefined) return current;
  if (value === null) return undefined;
  const dataUrl = asText(value);
  if (dataUrl.length > MAX_PICTURE_LENGTH) throw new Refusal(413, "Фото слишком большое");
  if (!PICTURE.test(dataUrl)) throw new Refusal(400, "Нужно фото в формате JPEG, PNG или WebP");
  return { dataUrl, version: randomHex(6) };
}

/** "No content" for an account without a photo: a page that still asks for it gets no error. */
export function pictureResponse(account: Account): Response {
  const [, type, base64] = PICTURE.exec(account.avatar?.dataUrl ?? "") ?? [];
  if (!type || !base64) return new Response(null, { status: 204 });
  return fileResponse({ name: "", type, content: b64urlToBuf(base64) });
}

function readContacts({ phone, contact_telegram, email }: Body, current: Account["contacts"]): Account["contacts"] {
  const known = contactsOf(current);
  const address = readText(email ?? known.email, "Email", 120).trim();
  if (address && !/^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(address)) throw new Refusal(400, "Проверь адрес почты");
  const telegram = readText(contact_telegram ?? known.telegram, "Telegram", 80)
    .trim()
    .replace(/^@+/, "");
  return { phone: readPhone(phone ?? known.phone, known.phone), telegram, email: address };
}

function contactsOf(contacts: Account["contacts"]) {
  return contacts ?? { phone: "", telegram: "", email: "" };
}

/** What a change that waits on a device stands on, and its form begins with. */
function profileBaseline({ fullName, avatar, contacts }: Account) {
  const { phone, telegram, email } = contactsOf(contacts);
  const row = { full_name: fullName, phone, contact_telegram: telegram, email, avatar_version: avatar?.version ?? "" };
  return { row };
}

export const ownProfileRoutes = [
  read("GET /api/profile/offline-context", {
    who: isStaff,
    find: noCity,
    reply: (call) => ({
      ok: true,
      offlineCurrent: profileBaseline(call.account),
      offlineOperations: leaseOf(call, "personal"),
    }),
  }),
  // A photographer's name is the one in the city's team, by which checks find their shift.
  write("POST /api/profile", {
    who: isStaff,
    find: noCity,
    offline: {
      name: "profile.edit",
      entityKey: () => "profile:self",
      baseline: (_found, { account }) => profileBaseline(account),
      conflictCode: "PROFILE_CONFLICT",
    },
    apply({ world, account, body }) {
      const { full_name = account.fullName } = correctionIn({ full_name: body.full_name }, body.before);
      Object.assign(account, {
        fullName: readFullName(full_name),
        avatar: readAvatar(body, account.avatar),
        contacts: readContacts(body, account.contacts),
      });
      return { ok: true, user: profileOf(world, account) };
    },
  }),
  read("GET /api/profile/avatar", { who: isSignedIn, find: noCity, reply: ({ account }) => pictureResponse(account) }),
];
