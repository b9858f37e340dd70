/*
 * Drives the transfers view as an owner against the in-process server and checks both the screen
 * and what the server was told. The cases cover marking days of a city, currencies and receipts
 * across cities, a city whose marks were refused, and debts of earlier months. Presses and reads
 * settle later, so most expectations poll until the state arrives. Where a test changes the
 * server's data or answers beforehand, it does so before opening the view, because opening starts
 * the reads.
 */
import { expect, test } from "vitest";
import type { ShipmentMarksRecord } from "../../../contracts/summary";
import { startInProcess } from "../../../server/in-process";
import { startClock } from "../../../tests/support/running-clock";
import { element, openView, press, textOf } from "../view.fixture";

const card = (city: string) => `.dirb-ship-card[data-key="${city}"]`;
const mark = (city: string, date: string) => `${card(city)} [data-ship-date="${date}"]`;

test("two days of another city are marked one after the other, as that city's own marks", async () => {
  const { server, toasts } = await openView("transfers", "owner");
  for (const date of ["2026-07-14", "2026-07-15"]) {
    await press(mark("primorsk", date));
    // The second day is pressed only after the first shows as marked, so the test covers the
    // marking of a day after the repaint that the first one caused.
    await expect.poll(() => element(mark("primorsk", date))?.ariaChecked).toBe("true");
  }
  const markedIn = async (city: string) => {
    const { body } = await server
      .api("owner")
      .get<ShipmentMarksRecord>(`/api/shipment-marks?city=${city}&month=2026-07`);
    // Marks before the 14th belong to the starting data and are left out, so the list holds just
    // the two days pressed here.
    return Object.keys(body.marks ?? {}).filter((date) => date >= "2026-07-14");
  };
  await expect.poll(() => markedIn("primorsk")).toEqual(["2026-07-14", "2026-07-15"]);
  // Sixteen days are listed and fifteen are sent after both presses, so one is still open.
  await expect.poll(() => textOf(`${card("primorsk")} header .note`)).toMatch(/^Отправлено 15\/16/);
  // The other city gained no mark from these dates on, and no message popped up on the way.
  expect([await markedIn("severogorsk"), toasts]).toEqual([[], []]);
});

test("a city's amounts are in its own currency, and its receipts open whichever city is current", async () => {
  // The current city is deliberately none of those pressed below, so a request that used it by
  // mistake would carry aksai.
  const { server, host } = await openView("transfers", "owner", { city: "aksai" });
  await expect.poll(() => element(`${card("severogorsk")} .ship-review`)?.dataset.hint).toMatch(/₽ → .+₽$/);
  expect(textOf(card("aksai"))).not.toContain("₽");
  expect(textOf(card("severogorsk"))).not.toContain("₸");
  await press(`${card("primorsk")} [data-ship-attach="2026-07-15"]`);
  const listings = () => server.switches.requests({ path: "/api/shipment-receipt" });
  // The request must name the city of the card, not the current one.
  await expect.poll(listings).toMatchObject([{ query: "?city=primorsk&date=2026-07-15" }]);
  await expect.poll(() => element(mark("primorsk", "2026-07-15"))).not.toBeNull();
  await press(`${card("zarechye")} [data-dirb-race-city]`);
  // The button in the card's header changes both the current city and the route.
  await expect.poll(() => [host.city.code(), host.state.route]).toEqual(["zarechye", "summary"]);
});

test("a city whose marks did not come shows dashes and no action, and the others stay usable", async () => {
  const server = startInProcess();
  // Refuses the marks of this one city; the pattern leaves the requests of the others alone.
  server.switches.refuse({ path: /shipment-marks.*kedrovsk/ }, 500);
  await openView("transfers", "owner", { server });
  // Waits for another city's control first. Without that, the dashes below could be those of a
  // board still loading.
  await expect.poll(() => element(mark("primorsk", "2026-07-15"))).not.toBeNull();
  expect(textOf(`${card("kedrovsk")} header .note`)).toBe("Отправлено — · чеков —");
  expect(element(`${card("kedrovsk")} :is(.ship-toggle, [data-ship-attach])`)).toBeNull();
  expect(textOf(".dirb-ship-review")).toContain("Неподтверждённые счётчики показаны прочерком.");
});

test("on the 1st, when the month has hardly begun, each earlier one that owes something is named", async () => {
  // The page's clock and the server get the same moment, so both take August as the running month.
  const now = Date.parse("2026-08-01T12:00:00+03:00");
  startClock(now);
  const server = startInProcess({ now });
  // Withdraws one mark in May, which makes that month owe a transfer again.
  await server.api("owner").post("/api/shipment-marks", { city: "primorsk", date: "2026-05-15", sent: false });
  await openView("transfers", "owner", { server });
  const lines = () =>
    Array.from(document.querySelectorAll("#dirbShip .notice-row .dotted"), (line) =>
      line.textContent?.replace(/\s+/g, " "),
    );
  // The list must match whole: May and July are named, and June, which lies between them, must not
  // appear.
  await expect
    .poll(lines)
    .toEqual([
      expect.stringMatching(/^Май 2026 · компании не отправлено [\d\s]+ ₽$/),
      expect.stringMatching(/^Июль 2026 · компании не отправлено [\d\s]+ ₽.* · руководителям не выплачено [\d\s]+ ₽/),
    ]);
});
