/*
 * Starts the server in-process, gives the first employee of the second city a photo, and asks for
 * it under two logins: one gets the picture, the other an empty 204.
 */
import { expect, test } from "vitest";
import { startInProcess } from "../in-process";

test("a photo is shown within its city; to others there is none, and no error", async () => {
  const server = startInProcess();
  const employee = server.world.cities[1]?.employees[0];
  if (employee) employee.photo = { type: "image/png", content: new Uint8Array([1, 2, 3]), version: 1 };
  const statusFor = async (login: string) =>
    (await server.connect(login)(`/api/employees/${employee?.id}/avatar`)).status;
  expect([await statusFor("admin"), await statusFor("manager")]).toEqual([200, 204]);
});
