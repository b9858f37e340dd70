import { expect, test, vi } from "vitest";
import { tellRefused } from "./refused-writes";

test("what is refused within moments is told in one message, and what comes later in its own", () => {
  vi.useFakeTimers();
  const toast = vi.fn();
  tellRefused({ toast }, "Анна не отвечает");
  for (const what of ["", "Имя", "Срок", "Имя"]) tellRefused({ toast }, "Запись изменена", what);
  expect(toast.mock.lastCall).toEqual(["Анна не отвечает\nИмя, Срок:\nЗапись изменена", "error"]);
  vi.advanceTimersByTime(5000);
  tellRefused({ toast }, "Егор не отвечает");
  expect(toast.mock.lastCall).toEqual(["Егор не отвечает", "error"]);
  vi.useRealTimers();
});
