/*
 * Drives the offline switch through its API, through clicks on a checkbox and through a storage
 * event, then reads back the preference, the guards and the texts shown. The preference and its
 * generation live in the imported module, so they carry over from test to test.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { offerWorkspacePreference } from "../outbox/workspace-preference";
import { offlineAccess } from "./index";

// Earlier tests end with the switch off, so each one starts by turning it on again.
beforeEach(() => void offlineAccess.setEnabled(true));

test("a guard does not outlive a turn of the switch, here or in another tab", () => {
  const close = vi.fn();
  vi.stubGlobal("TarkelOfflineReads", { close });
  const guard = offlineAccess.capture();
  // Setting the value it already has is no turn, so the guard survives.
  offlineAccess.setEnabled(true);
  expect(guard()).toBe(true);
  offlineAccess.setEnabled(false);
  localStorage.removeItem("tk:offline-access");
  // A null key means that the whole storage may have changed, so the preference is read again; the
  // missing entry counts as on. That is a second turn: the guard stays false though access is
  // back, and close ran only for the turn off.
  dispatchEvent(new StorageEvent("storage", { key: null }));
  expect([offlineAccess.isEnabled(), guard(), close.mock.calls.length]).toEqual([true, false, 1]);
});

test("the switch says what happened, and goes back when the device cannot keep the choice", () => {
  document.body.innerHTML = `<input type="checkbox" id="lookOfflineAccess" checked><p id="lookOfflineAccessStatus"></p>`;
  const control = document.querySelector("input");
  control?.click();
  expect(document.body.textContent).toBe("Офлайн-доступ выключен. Очередь сохранена");
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("", "QuotaExceededError");
  });
  // The write throws before the preference is applied, so it stays off and the box, just ticked by
  // the click, is unticked again.
  control?.click();
  expect([control?.checked, offlineAccess.isEnabled()]).toEqual([false, false]);
  expect(document.body.textContent).toBe("Не удалось сохранить настройку на устройстве. Повтори");
});

test("whoever has no settings turns it off elsewhere, and is told in a message", () => {
  const showToast = vi.fn();
  vi.stubGlobal("showToast", showToast);
  document.body.innerHTML = `<input type="checkbox" data-offline-access>`;
  // The markup has no checked attribute, so the tick comes from the preference.
  offlineAccess.syncControl();
  const control = document.querySelector("input");
  expect(control?.checked).toBe(true);
  control?.click();
  expect([offlineAccess.isEnabled(), ...showToast.mock.calls]).toEqual([
    false,
    ["Офлайн-доступ выключен. Очередь сохранена"],
  ]);
});

test("an open workspace is frozen with its text and its way out", () => {
  document.body.innerHTML = `<textarea>Дождь</textarea><button data-close></button>`;
  offerWorkspacePreference(document.body, offlineAccess.capture());
  offlineAccess.setEnabled(false);
  offlineAccess.setEnabled(true);
  // The close button must stay usable, and turning access back on doesn't thaw the text.
  expect([...document.querySelectorAll(":disabled")].map(({ textContent }) => textContent)).toEqual(["Дождь"]);
  expect(document.querySelectorAll("[data-offline-preference-status]")).toHaveLength(1);
});
