import { expect, test, vi } from "vitest";
import { tellRefused } from "./refused-writes";

test("what is refused within moments is told in one message, and what comes later in its own", () => {
  vi.useFakeTimers();
  const toast = vi.fn();
  for (const text of ["Анна: не сохранено", "Вера: не сохранено", "Анна: не сохранено"]) tellRefused({ toast }, text);
  expect(toast.mock.lastCall).toEqual(["Анна: не сохранено\nВера: не сохранено", "error"]);
  vi.advanceTimersByTime(5000);
  tellRefused({ toast }, "Егор: не сохранено");
  expect(toast.mock.lastCall).toEqual(["Егор: не сохранено", "error"]);
  vi.useRealTimers();
});
