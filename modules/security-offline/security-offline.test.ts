/*
 * Exercises offline account security in a real browser page: how passwords are sealed, bound to a
 * command and delivered, how intents expire, and how the dialog queues proposals. Most tests start
 * from `openSecurity`, which primes the context while there is a network and then leaves it.
 * Proposals wait in the outbox until `deliver` or `setOnline` brings the device back. The tests
 * about other people's accounts open the device as the owner instead.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { loadSecurityOffline } from "../../lib/net/security-offline";
import { find } from "../../page/page.fixture";
import { openDevice } from "../../tests/support/offline-device";
import hints from "./hints.entry";

/**
 * `prime` has to come before `leaveWith`, which needs the read path it returns. `propose` fixes
 * operation and target, so that a test varies the password alone.
 */
async function openSecurity() {
  const device = await openDevice();
  const security = await loadSecurityOffline();
  const { readPath } = await security.prime("credential", "self");
  await device.leaveWith(readPath);
  const propose = (password: string) =>
    security.request(
      "/api/me/password",
      { body: { password } },
      { operation: "security.password", kind: "credential", target: "self" },
    );
  return { ...device, security, propose };
}

test("a password rests on the device only encrypted, arrives in plain, and leaves no secret behind", async () => {
  const { propose, storedRows, waiting, deliver, ledger } = await openSecurity();
  await propose("тайна-123");
  await propose("тайна-123");
  // Two equal proposals must stay one waiting command, although a second encryption would give
  // different bytes.
  expect(await waiting()).toHaveLength(1);
  // Searches the stored rows as one text, so a plain password fails the test in whichever row it
  // turns up.
  expect(JSON.stringify(await storedRows())).not.toContain("тайна");
  await deliver();
  expect(ledger.password).toBe("тайна-123");
  // Polled, because the sealed row may still be there when `deliver` returns.
  await expect.poll(async () => (await storedRows()).map(({ type }) => type)).not.toContain("security-secret");
  expect(JSON.stringify(await storedRows())).not.toContain("тайна");
});

test("a secret belongs to its command, and a key takes no second one", async () => {
  const { security } = await openSecurity();
  const body = { offlineOperation: "security.login", clientKey: "key-00001", entityKey: "a", currentPassword: "раз" };
  const sealed = await security.protect(body);
  // Item and body are the same here, so the data bound to the ciphertext match and the password
  // comes back.
  expect(await security.wireBody({ body: sealed }, sealed)).toEqual(body);
  // Key, IV and ciphertext are intact, but `entityKey` was "a" at sealing and is "b" now, so the
  // tag check fails.
  await expect(security.wireBody({ body: sealed }, { ...sealed, entityKey: "b" })).rejects.toThrow("повреждено");
  // The clientKey is still "key-00001", so the row kept for "раз" comes back and does not equal
  // the body with "два".
  await expect(security.protect({ ...body, currentPassword: "два" })).rejects.toThrow(
    "уже сохранено другое предложение",
  );
});

test("without its key a proposal fails where the person can remove it", async () => {
  const { security, propose, deliver, waiting } = await openSecurity();
  await propose("тайна-123");
  // Called without arguments it deletes the rows of the present actor, the key among them. The
  // waiting command outlives that and carries the error.
  await security.forget();
  await deliver();
  expect(await waiting()).toMatchObject([
    { status: "failed", lastError: expect.stringContaining("Ключ защищённого предложения недоступен") },
  ]);
});

test("an intent is remembered for a day", async () => {
  const { security } = await openSecurity();
  // A leading zero is refused, while the number 12 is accepted and comes back as the text "12".
  await expect(security.intent("vk-bind", false, { vkUserId: "012" })).rejects.toThrow("Некорректный ID VK");
  await security.intent("vk-bind", false, { vkUserId: 12 });
  expect(await security.pendingIntent("vk-bind")).toMatchObject({ vkUserId: "12" });
  // A day has 86,400,000 ms; one more puts the intent past its end.
  vi.setSystemTime(Date.now() + 86_400_001);
  expect(await security.pendingIntent("vk-bind")).toBeNull();
});

test("a passkey asked for without a network is offered beside one, until the person answers", async () => {
  const { security, host, setOnline } = await openSecurity();
  const offer = page.getByText("Есть интернет — можно добавить ключ доступа на это устройство.");
  await hints.mount(host).start?.();
  await security.intent("passkey-create");
  // The intent is stored, but the device is still offline, so the offer has to wait for
  // `setOnline`.
  await expect.element(offer).not.toBeInTheDocument();
  setOnline(true);
  await expect.element(offer).toBeVisible();
  // "Later" counts as an answer too: the intent is dropped, and with it the offer.
  await page.getByRole("button", { name: "Позже" }).click();
  await expect.poll(() => security.pendingIntent("passkey-create")).toBeNull();
  await expect.element(offer).not.toBeInTheDocument();
});

test("the dialog queues a new password, and locks with what is typed when offline access goes off", async () => {
  const { security, waiting } = await openSecurity();
  // The switch is global to the page, so it is turned back on even when the test fails, or later
  // tests would find the dialog locked.
  onTestFinished(() => void globalThis.TarkelOfflineAccess?.setEnabled(true));
  expect(await security.open()).toBe(true);
  const dialog = page.getByRole("dialog", { name: "Доступ и безопасность" });
  const save = dialog.getByRole("button", { name: "Сохранить предложение" });
  // Saving with no action chosen must explain itself in the alert and queue nothing.
  await save.click();
  await expect.element(dialog.getByRole("alert")).toHaveTextContent("Выбери действие");
  await userEvent.selectOptions(dialog.getByLabelText("Действие"), "Мой пароль · manager");
  await userEvent.fill(dialog.getByLabelText("Текущий пароль"), "demo");
  await userEvent.fill(dialog.getByLabelText("Новый пароль"), "тайна-123");
  // The repeat field is still empty, which counts as a mismatch.
  await save.click();
  await expect.element(dialog.getByText("Пароли не совпадают")).toBeVisible();
  await userEvent.fill(dialog.getByLabelText("Повтор пароля"), "тайна-123");
  await save.click();
  await expect.element(dialog.getByRole("status")).toHaveTextContent("Сохранено на устройстве");
  expect(await waiting()).toMatchObject([{ path: "/api/me/password", meta: { title: "Мой пароль · manager" } }]);

  // Starts a second draft after the first was queued, to see that locking disables the field
  // without erasing what was typed. Closing must still work then.
  await userEvent.fill(dialog.getByLabelText("Новый пароль"), "ещё");
  globalThis.TarkelOfflineAccess?.setEnabled(false);
  await expect.element(dialog.getByLabelText("Новый пароль")).toBeDisabled();
  await expect.element(dialog.getByLabelText("Новый пароль")).toHaveValue("ещё");
  await dialog.getByRole("button", { name: "Закрыть" }).click();
  await expect.element(dialog).not.toBeInTheDocument();
});

test("other people's sign-ins begin with nobody chosen, tell namesakes apart, and ask before a login changes", async () => {
  const { server, leaveWith, waiting } = await openDevice("owner");
  const security = await loadSecurityOffline();
  // Gives two accounts the same full name, so that the options can differ only by what stands
  // beside it.
  server.account("manager2").fullName = server.account("manager").fullName;
  await leaveWith("/api/admin/staff-credentials");
  await security.open();
  const dialog = page.getByRole("dialog", { name: "Доступ и безопасность" });
  const choice = dialog.getByLabelText("Действие");
  const options = [...(choice.element() as HTMLSelectElement).options].map(({ text }) => text);
  expect(options.slice(0, 2)).toEqual(["Выбери действие", "Создать аккаунт"]);
  // A set drops repeats, so equal sizes mean that no two options read alike.
  expect(new Set(options).size).toBe(options.length);
  await expect.element(dialog.getByLabelText("Логин", { exact: true })).not.toBeInTheDocument();

  await userEvent.selectOptions(choice, "Ольга Громова · Северогорск · @manager · Логин/пароль");
  await userEvent.fill(dialog.getByLabelText("Логин", { exact: true }), "newcomer");
  await userEvent.fill(dialog.getByLabelText("Новый пароль"), "тайна-123");
  // Declines first and accepts second with the same filled form: after the refusal the queue is
  // still empty and the typed values are still there, so the second round needs no typing.
  for (const [answer, queued] of [
    ["#confirmCancelBtn", 0],
    ["#confirmOkBtn", 1],
  ] as const) {
    await dialog.getByRole("button", { name: "Сохранить предложение" }).click();
    await expect.poll(() => find("#confirmDialog").textContent).toContain("Ольга Громова · Северогорск · @manager");
    find(answer).click();
    await expect.poll(async () => (await waiting()).length).toBe(queued);
  }
});

test("whoever takes somebody's last city hears what that does, and the proposal then waits", async () => {
  const { leaveWith, waiting } = await openDevice("owner");
  const security = await loadSecurityOffline();
  await leaveWith("/api/admin/staff-credentials");
  await security.open();
  const dialog = page.getByRole("dialog", { name: "Доступ и безопасность" });
  await userEvent.selectOptions(dialog.getByLabelText("Действие"), "Ольга Громова · Северогорск · @manager · Доступ");
  // Unticks this manager's one city, which is why the queued body has an empty `cities`.
  await dialog.getByRole("checkbox", { name: "Северогорск" }).click();
  await dialog.getByRole("button", { name: "Сохранить предложение" }).click();
  await expect
    .poll(() => find("#confirmDialog").textContent)
    .toMatch(/Без руководителя останется: Северогорск.*аккаунт закроется/);
  // The question is still open here, so nothing may be queued before the answer.
  expect(await waiting()).toEqual([]);
  find("#confirmOkBtn").click();
  await expect.poll(waiting).toMatchObject([{ body: { cities: [], role: "manager" } }]);
});
