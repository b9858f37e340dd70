/*
 * Checks in a real browser how a message from showToast behaves: its layer above dialogs, its
 * place among controls, its turn after other messages, its time on screen and what a tap on it
 * does. A test first replaces the whole body and hands its own popover to elements.toast, through
 * which showToast finds it. Timers, queues and the time of arrival live in the toast module and
 * outlast a test. Tests of turn and time count fake milliseconds, while tests of place wait in
 * real time for frames and layout.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { askDangerAction } from "../kit/safety-dialogs/danger";
import { liveRefresh } from "../live/live-refresh";
import { elements } from "../state";
import { showToast } from "./toast";

test("a message that says why a dialog opens stands above that dialog", async () => {
  document.body.innerHTML = `<div id="toast" popover="manual"></div><dialog></dialog>`;
  const [toast, dialog] = [document.querySelector("div"), document.querySelector("dialog")];
  if (!toast || !dialog) throw new Error("The page was not built");
  elements.toast = toast;
  const enteredOver: boolean[] = [];
  // The event comes before the popover changes, so dialog.open tells what stood open when the
  // message entered the top layer. Closing the popover fires it too, hence the check of newState.
  toast.addEventListener("beforetoggle", ({ newState }) => {
    if (newState === "open") enteredOver.push(dialog.open);
  });
  showToast("Впиши план города", "error");
  dialog.showModal();
  // The first entry comes from showToast, the second from closing and reopening the popover after
  // the dialog's toggle event. That event arrives in a later task, so the result is polled.
  await expect.poll(() => enteredOver).toEqual([false, true]);
});

test("a message is said within the dialog that is open, also when that opens over it, and outside once it has closed", async () => {
  document.body.innerHTML = `<div id="toast" popover="manual"></div><dialog></dialog><p id="spokenLine" aria-live="polite"></p>`;
  const dialog = document.querySelector("dialog");
  elements.toast = document.querySelector("div") ?? undefined;
  /** What a live region says that is not behind a dialog. */
  const heard = () => {
    const lines = [...document.querySelectorAll("[aria-live], [role=status]")];
    // A modal dialog makes the page outside it inert, so while it is open a line counts only if
    // the dialog contains it.
    return lines.filter((line) => !dialog?.open || dialog.contains(line)).map((line) => line.textContent);
  };
  showToast("Впиши план города", "error");
  dialog?.showModal();
  await expect.poll(heard).toEqual(["Впиши план города"]);
  showToast("Нет сети", "error");
  await expect.poll(heard).toEqual(["Нет сети"]);
  dialog?.close();
  showToast("Сохранено");
  await expect.poll(heard).toEqual(["Сохранено"]);
  expect(document.querySelector("dialog [aria-live]")).toBeNull();
});

test("messages are heard over a question that opens above a later dialog, and again when it is asked anew", async () => {
  document.body.innerHTML = `<div id="toast" popover="manual"></div><dialog id="dangerActionDialog"></dialog><dialog></dialog>
    <p id="spokenLine" aria-live="polite"></p>`;
  elements.toast = document.querySelector("div") ?? undefined;
  const [question, form] = document.querySelectorAll("dialog");
  // The later dialog in the markup opens first, so the question lies above it against document
  // order.
  form?.showModal();
  for (const _time of ["first", "second"]) {
    const answer = askDangerAction();
    // The dialog is empty in the markup, so there is a form to submit only after askDangerAction
    // has run. No reason was filled in, which is what the message asks for.
    question?.querySelector("form")?.requestSubmit();
    await expect.poll(() => question?.querySelector("[aria-live]")?.textContent).toBe("Укажи причину изменения");
    question?.querySelector<HTMLElement>("[data-dialog-cancel]")?.click();
    expect(await answer).toBeNull();
  }
});

// In fake milliseconds: the news comes at 0 with a key just pressed and waits 700. The key at 500
// means the check at 700 finds hands that rested for 200, so it waits until 1400. The plain
// message at 1000 cancels that timer but not the news, and stands until 3200. Hiding it tells the
// news, which is still there at 4000.
test("news waits until nobody types and for a message that came meanwhile, which does not wait", () => {
  vi.useFakeTimers();
  document.body.innerHTML = `<div id="toast" popover="manual"></div>`;
  const toast = document.querySelector("div");
  elements.toast = toast ?? undefined;
  const type = () => Object.assign(liveRefresh, { editedAt: Date.now() });
  type();
  showToast("Анна: чек 500 ₽", "news");
  vi.advanceTimersByTime(500);
  type();
  vi.advanceTimersByTime(500);
  expect(toast?.textContent).toBe("");
  showToast("Сохранено");
  expect(toast?.textContent).toBe("Сохранено");
  vi.advanceTimersByTime(3000);
  expect(toast?.textContent).toBe("Анна: чек 500 ₽");
  vi.useRealTimers();
});

// The plain message stands from 0 to 2200, and hiding it brings the first cheer, read at 2300. The
// error replaces that at once and stays 5000, until 7300, since its 8 letters at 60 ms would need
// less. The second cheer follows and is read at 7400.
test("a celebration covers no other message, and all of it can be read", () => {
  vi.useFakeTimers();
  document.body.innerHTML = `<div id="toast" popover="manual"></div>`;
  const toast = document.querySelector("div") ?? undefined;
  elements.toast = toast;
  showToast("Чек сохранён");
  showToast("Новый уровень 4!", "cheer");
  showToast("Пробил 5к!", "cheer");
  const seen = [toast?.textContent];
  vi.advanceTimersByTime(2300);
  seen.push(toast?.textContent);
  showToast("Нет сети", "error");
  seen.push(toast?.textContent);
  vi.advanceTimersByTime(5100);
  seen.push(toast?.textContent);
  expect(seen).toEqual(["Чек сохранён", "Новый уровень 4!", "Нет сети", "Пробил 5к!"]);
  vi.useRealTimers();
});

test("news is not held up until the old time has come when the device's clock was set back after a key", () => {
  vi.useFakeTimers();
  document.body.innerHTML = `<div id="toast" popover="manual"></div>`;
  elements.toast = document.querySelector("div") ?? undefined;
  // An edit one hour ahead of the clock. If the pause were counted from it as it stands, the news
  // would wait for that hour.
  liveRefresh.editedAt = Date.now() + 3_600_000;
  showToast("Олег: чек 700 ₽", "news");
  expect(elements.toast?.textContent).toBe("Олег: чек 700 ₽");
  vi.useRealTimers();
});

test("a message leaves a colleague's value in sight", async () => {
  // The message starts in the same corner as the colleague's value, which is 300px wide and 90px
  // high, so it has to move left by that width to uncover it.
  document.body.innerHTML = `<div id="toast" popover="manual" style="inset: 4px 0 auto auto; margin: 0">Проверь поля</div>
    <p class="field-theirs" style="position: fixed; top: 0; right: 0; width: 300px; height: 90px; margin: 0">Ольга: 26000</p>`;
  const toast = document.querySelector("div") ?? undefined;
  elements.toast = toast;
  showToast("Проверь поля", "error");
  // Until the property is set, parseFloat gives NaN, which fails the comparison and keeps the poll
  // going.
  await expect
    .poll(() => Number.parseFloat(toast?.style.getPropertyValue("--toast-right") ?? ""))
    .toBeGreaterThanOrEqual(300);
});

/**
 * The inline style reads the two custom properties that placing sets, so the element really moves.
 * Until they are set it stands 4px from the top and 12px from the right.
 */
const MESSAGE = `<div id="toast" popover="manual" style="inset: var(--toast-top, 4px) var(--toast-right, 12px) auto auto; margin: 0"></div>`;

test("over an open menu a message stands on the button that closes it, which has the focus, and on none of its links", async () => {
  // Forty links of 48px make 1920px, more than the 844px of the phone's height, so no free strip
  // is left below the button.
  const links = Array.from({ length: 40 }, () => `<a href="#" style="display: block; height: 48px">Чеки</a>`).join("");
  document.body.innerHTML = `${MESSAGE}<nav style="position: fixed; inset: 0"><button style="display: block; width: 44px; height: 56px">×</button>${links}</nav>`;
  const toast = document.querySelector("div") ?? expect.unreachable();
  elements.toast = toast;
  // Registered before the viewport shrinks, so that the wide one returns for later tests even if a
  // check fails.
  onTestFinished(() => page.viewport(1440, 900));
  await page.viewport(390, 844);
  // 390px less 12px on either side: the message spans nearly the whole width and cannot stand
  // beside the button.
  toast.style.width = "366px";
  await userEvent.click(document.querySelector("button") ?? expect.unreachable());
  showToast("Чек сохранён на устройстве", "warn");
  await expect.poll(() => toast.style.getPropertyValue("--toast-top")).toBe("4px");
  // The button is 56px high, so a bottom edge below 57 keeps the message off the first link.
  expect(toast.getBoundingClientRect().bottom).toBeLessThan(57);
});

test("a message makes way for what comes under it or is scrolled there, and else stays where it is being read", async () => {
  document.body.innerHTML = MESSAGE;
  const toast = document.querySelector("div") ?? expect.unreachable();
  elements.toast = toast;
  const place = async () => {
    // Longer than the 120 ms for which the page must be quiet before a standing message is placed
    // again.
    await new Promise((resolve) => setTimeout(resolve, 300));
    return toast.getBoundingClientRect().top;
  };
  const bar = `<button style="position: fixed; top: 0; left: 0; width: 100vw; height: 60px">Закрыть смену</button>`;
  toast.insertAdjacentHTML("afterend", bar);
  showToast("Сохранено");
  const top = await place();
  expect(top).toBeGreaterThanOrEqual(60);
  toast.nextElementSibling?.remove();
  // Room above is no reason to move: a message being read stays until something lies under it.
  expect(await place()).toBe(top);
  toast.insertAdjacentHTML("afterend", bar.replace("height: 60px", "height: 160px"));
  expect(await place()).toBeGreaterThanOrEqual(160);

  toast.nextElementSibling?.remove();
  // The list starts one screen down, so the new message first finds an empty page and stands at
  // the top.
  const list = `<p style="height: 100vh"></p><button style="width: 100%; height: 50vh">Анна</button><p style="height: 100vh"></p>`;
  document.body.insertAdjacentHTML("beforeend", list);
  showToast("Сохранено ещё раз", "error");
  expect(await place()).toBeLessThan(60);
  // At a height of 900px, margins aside, the button now reaches from 100px above the screen to
  // 350px down it. A message below it is well past the quarter, 225px.
  scrollTo(0, innerHeight + 100);
  expect(await place()).toBeGreaterThan(innerHeight / 4);
});

test("where a list leaves no place, a message stands over the top bar, also when the list goes on behind that", async () => {
  // Sixty rows without a gap: wherever the message stands below the bar, it covers a row.
  const row = `<button style="display: block; width: 100%; height: 60px">Анна</button>`;
  document.body.innerHTML = `${MESSAGE}<header class="topbar" style="position: sticky; top: 0; height: 60px; background: white">
      <button style="width: 100%">Меню</button></header><main class="screens">${row.repeat(60)}</main>`;
  const toast = document.querySelector("div") ?? expect.unreachable();
  elements.toast = toast;
  scrollTo(0, 500);
  showToast("Не удалось сохранить", "error");
  await expect.poll(() => toast.getBoundingClientRect().bottom).toBeLessThanOrEqual(60);
});

// Rows come every 120px with gaps of 80px, so steps of 50px keep carrying them under the message.
// A pause of 200 ms lets it settle before its place is noted.
test("a message that is read while a list is scrolled moves once, and not from gap to gap", async () => {
  const row = `<button style="display: block; width: 100%; height: 40px; margin-bottom: 80px">Анна</button>`;
  document.body.innerHTML = `${MESSAGE}<header class="topbar" style="position: sticky; top: 0; height: 60px; background: white">
      <button style="width: 100%; height: 60px">Меню</button></header><main class="screens">${row.repeat(60)}</main>`;
  const toast = document.querySelector("div") ?? expect.unreachable();
  elements.toast = toast;
  showToast("Не удалось сохранить", "error");
  const places = new Set<number>();
  for (let step = 0; step < 10; step++) {
    await new Promise((resolve) => setTimeout(resolve, 200));
    places.add(toast.getBoundingClientRect().top);
    scrollBy(0, 50);
  }
  // One place before the list reached it and one after. A third would mean that it moved again
  // during the scrolling.
  expect(places.size).toBe(2);
});

test("a tap that was on its way when a message came presses what it was meant for; a later one only puts the message away", async () => {
  document.body.innerHTML = `${MESSAGE}<button style="position: fixed; inset: 0; width: 100vw">Подтвердить</button>`;
  const toast = document.querySelector("div") ?? expect.unreachable();
  elements.toast = toast;
  const pressed = vi.fn();
  document.querySelector("button")?.addEventListener("click", pressed);
  // The spy is shared by both rounds: the tap at once makes the one press, and the tap after 600
  // ms must leave the count at 1.
  for (const waitMs of [0, 600]) {
    showToast("Сохранено", "warn");
    await new Promise((resolve) => setTimeout(resolve, waitMs));
    const { x: clientX, y: clientY } = toast.getBoundingClientRect();
    // The event goes to the message itself, but its point also lies on the button beneath, where
    // the press is to be passed on.
    toast.dispatchEvent(new MouseEvent("click", { bubbles: true, clientX: clientX + 5, clientY: clientY + 5 }));
    expect([toast.matches(".visible"), pressed.mock.calls.length]).toEqual([false, 1]);
  }
});

test("a tap that was on its way when a message made way for a list presses what it was meant for", async () => {
  // Nowhere among them is a place, and in the gap it covers least.
  const rows = `<button style="height: 60vh; margin-bottom: 10px">Анна</button><button style="height: 100vh">Борис</button>`;
  document.body.innerHTML = `${MESSAGE}<p style="height: 100vh; margin: 0"></p><main style="display: grid">${rows}</main>`;
  const toast = document.querySelector("div") ?? expect.unreachable();
  elements.toast = toast;
  const pressed = vi.fn();
  document.querySelector("button")?.addEventListener("click", pressed);
  scrollTo(0, 0);
  showToast("Не удалось сохранить", "error");
  // By now the message's first arrival is too long ago to pass a tap on, so the press below can
  // come only from its move.
  await new Promise((resolve) => setTimeout(resolve, 600));
  scrollTo(0, innerHeight);
  // Polled every 5 ms, because the tap has to follow while the move is still fresh.
  await expect.poll(() => toast.getBoundingClientRect().top, { interval: 5 }).toBeGreaterThan(innerHeight / 4);
  // The gap is 10px high and the message is higher, so its upper edge lies over the first button,
  // the one with the spy.
  const { x, y } = toast.getBoundingClientRect();
  toast.dispatchEvent(new MouseEvent("click", { bubbles: true, clientX: x + 5, clientY: y + 5 }));
  expect([toast.matches(".visible"), pressed.mock.calls.length]).toEqual([false, 1]);
});

test("whoever puts a message away that another has just replaced presses nothing beneath", async () => {
  document.body.innerHTML = `${MESSAGE}<button style="position: fixed; inset: 0; width: 100vw">Подтвердить</button>`;
  const toast = document.querySelector("div") ?? expect.unreachable();
  elements.toast = toast;
  const pressed = vi.fn();
  document.querySelector("button")?.addEventListener("click", pressed);
  showToast("Нет сети", "error");
  await new Promise((resolve) => setTimeout(resolve, 600));
  // The message is still visible, so its time of arrival is not renewed, and the tap counts from
  // the first one, 600 ms ago.
  showToast("Сохранено");
  const { x: clientX, y: clientY } = toast.getBoundingClientRect();
  toast.dispatchEvent(new MouseEvent("click", { bubbles: true, clientX: clientX + 5, clientY: clientY + 5 }));
  expect([toast.matches(".visible"), pressed.mock.calls.length]).toEqual([false, 0]);
});

test("what has failed behind a locked screen is still there when somebody looks, and for its whole time", () => {
  vi.useFakeTimers();
  document.body.innerHTML = `<div id="toast" popover="manual"></div>`;
  const toast = document.querySelector("div") ?? undefined;
  elements.toast = toast;
  const isHidden = vi.spyOn(document, "hidden", "get").mockReturnValue(true);
  // A mocked getter fires nothing by itself, so the event is sent by hand.
  const look = (hidden: boolean) => {
    isHidden.mockReturnValue(hidden);
    document.dispatchEvent(new Event("visibilitychange"));
  };
  onTestFinished(() => {
    isHidden.mockRestore();
    vi.useRealTimers();
  });
  // While the page is hidden, an error starts no timer, so the hour below does not use up its
  // time.
  showToast("Файл не загружен", "error");
  vi.advanceTimersByTime(3_600_000);
  // Good news that comes while nobody looks is dropped rather than put over the error.
  showToast("Сохранено", "success");
  // The 5000 ms start here, are stopped after 4000 by hiding the page, and start anew in full at
  // the next look. Then 4000 leave the message standing, and 2000 more end it.
  look(false);
  vi.advanceTimersByTime(4000);
  look(true);
  vi.advanceTimersByTime(60_000);
  look(false);
  vi.advanceTimersByTime(4000);
  expect([toast?.textContent, toast?.matches(".visible")]).toEqual(["Файл не загружен", true]);
  vi.advanceTimersByTime(2000);
  expect(toast?.matches(".visible")).toBe(false);
});
