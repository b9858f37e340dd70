/*
 * Checks the name, initials and detail line derived from accounts with blank, missing or oddly
 * written fields.
 */
import { expect, test } from "vitest";
import { accountMeta, accountName, initials } from "./markup";

test.each([
  [
    { fullName: "Анна Мария Ветрова", username: "vetrova", role: "employee", city: " Аксай " },
    "Анна Мария Ветрова",
    "АМ",
    "Фотограф · @vetrova · Аксай",
  ],
  [{ fullName: "", username: "@@vetrova", role: "recruiter", city: "" }, "@@vetrova", "V", "Аккаунт · @vetrova"],
  [{ fullName: " ", username: "", role: "admin" }, "Аккаунт", "А", "Главадмин"],
  [{ fullName: "@", role: "manager" }, "@", "··", "Руководитель"],
])("%j is shown as %s", (account, name, letters, detail) => {
  // The initials come from the resulting name, so an account whose name is only a space becomes
  // «Аккаунт» and gets «А».
  expect([accountName(account), initials(accountName(account)), accountMeta(account)]).toEqual([name, letters, detail]);
});
