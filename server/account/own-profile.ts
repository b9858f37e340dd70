import { b64urlToBuf } from "../../lib/net/base64url";
import { asText } from "../../lib/parse";
import { randomHex } from "../ground/bytes";
import { readText } from "../ground/fields";
import { fileResponse } from "../ground/files";
import { Refusal } from "../ground/http";
import { profileOf } from "../ground/profile";
import { isSignedIn, isStaff, noCity } from "../ground/rights";
import { read, write } from "../ground/route";
import type { Account } from "../ground/world";

/** Never SVG: it can carry a script. */
const PICTURE =
  /^data:(image\/(?:jpeg|png|webp));base64,((?:[A-Za-z0-9+/]{4})+(?:[A-Za-z0-9+/]{2}==|[A-Za-z0-9+/]{3}=)?)$/;

/** The photo travels inside the colleagues' presence replies. */
const MAX_PICTURE_LENGTH = 300 * 1024;

export function readFullName(value: unknown): string {
  const name = readText(value, "Имя", 80).trim().replace(/\s+/g, " ");
  if (name.length < 2) throw new Refusal(400, "Укажи имя и фамилию");
  return name;
}

/** Left out, the photo stays; null removes it. */
function readAvatar(value: unknown, current: Account["avatar"]): Account["avatar"] {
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

export const ownProfileRoutes = [
  // A photographer's name is the one in the city's team, by which checks find their shift.
  write("POST /api/profile", {
    who: isStaff,
    find: noCity,
    apply({ world, account, body }) {
      Object.assign(account, {
        fullName: readFullName(body.full_name),
        avatar: readAvatar(body.avatar, account.avatar),
      });
      return { ok: true, user: profileOf(world, account) };
    },
  }),
  read("GET /api/profile/avatar", { who: isSignedIn, find: noCity, reply: ({ account }) => pictureResponse(account) }),
];
