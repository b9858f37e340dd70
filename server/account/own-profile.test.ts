/*
 * Saves profiles through the in-process server and checks that a refused save changes nothing, and
 * that an accepted one touches only the name and photo it was given.
 */
import { expect, test } from "vitest";
import { startInProcess } from "../in-process";

// The 400,000 base64 characters decode to 300,000 bytes, too much for a photo, hence 413 and not
// 400.
test.each<[login: string, fields: object, status: number]>([
  ["photographer", {}, 403],
  ["manager", { full_name: "  " }, 400],
  ["manager", { avatar: `data:image/svg+xml;base64,${btoa("<svg onload='alert(1)'/>")}` }, 400],
  ["manager", { avatar: "https://elsewhere.example/pixel.png" }, 400],
  ["manager", { avatar: `data:image/jpeg;base64,${"A".repeat(400_000)}` }, 413],
])("refusal %#: nothing of the profile is stored", async (login, fields, status) => {
  const api = startInProcess().api(login);
  const before = await api.get("/api/me");
  expect((await api.post("/api/profile", { full_name: "Новое Имя", ...fields })).status).toBe(status);
  expect(await api.get("/api/me")).toEqual(before);
});

test("a save without a photo keeps it, null removes it, and no right comes along", async () => {
  const server = startInProcess();
  const save = (fields: object) => server.api("manager").post("/api/profile", { full_name: "Ольга Белова", ...fields });
  const photo = async () => (await server.connect("manager")("/api/profile/avatar")).text();
  await save({ avatar: `data:image/png;base64,${btoa("picture")}` });
  // Sends no `avatar`, so the photo must survive, while the `is_admin` slipped into the body must
  // be ignored.
  expect((await save({ is_admin: true })).body.user).toMatchObject({ full_name: "Ольга Белова", is_admin: false });
  expect(await photo()).toBe("picture");
  await save({ avatar: null });
  expect(await photo()).toBe("");
});
