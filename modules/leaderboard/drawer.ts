// One photographer's card over the board. Its read is its own: a reload of the board takes nothing from it.
import type { Host } from "../../contracts/host";
import { findElements } from "../../lib/dom/elements";
import { html } from "../../lib/dom/html";
import { gamifReduceMotion } from "../../lib/dom/less-motion";
import { paint } from "../../lib/dom/paint";
import { cityFacts } from "../../lib/domain/city";
import { withQuery } from "../../lib/net/api";
import { parsePeriodCard } from "../../lib/screen/game/parse";
import { renderGamifCard } from "../../lib/screen/game/period-card";
import { createModal } from "../../lib/screen/modal";
import { createRead } from "../../lib/screen/read";
import { lbCityTitle, moneyIn } from "./pieces";

/**
 * The period comes as a function, so each load reads the one chosen at that moment rather than the
 * one at creation.
 */
export function createDrawer(host: Host, period: () => string) {
  const { gamifDrawer, gamifDrawerCity, gamifDrawerNotice, gamifDrawerBody } = findElements({
    gamifDrawer: "dialog",
    gamifDrawerCity: "element",
    gamifDrawerNotice: "element",
    gamifDrawerBody: "element",
  });
  // Whose card is open. It drives the address and the painting; while it is undefined there is no
  // address to read and the body is painted empty.
  let shown: { employee_id: string; city: string } | undefined;

  const card = createRead(host, {
    url: () => shown && withQuery("/api/gamification/me", { ...shown, period: period() }),
    parse: parsePeriodCard,
    paint(reply) {
      if (!reply || !shown) return void paint(gamifDrawerBody, html``);
      // The currency is that of the card's own city, which may differ from the board's.
      const money = moneyIn(cityFacts(host.state.cities, shown.city).currency);
      renderGamifCard(gamifDrawerBody, reply, { money, reduce: gamifReduceMotion() });
    },
    notice: () => gamifDrawerNotice,
    failure: "Не удалось загрузить карточку достижений",
  });
  const modal = createModal(host, gamifDrawer, {
    closed() {
      // Forgotten before the clear, so that a paint set off by it finds nobody to draw and empties
      // the body.
      shown = undefined;
      card.clear();
    },
  });

  function openGamifDrawer(employeeId: string, city: string): Promise<boolean> {
    // Must be set before the reload, because the address is built from it. The answer is that of
    // the reload.
    shown = { employee_id: employeeId, city };
    // The card's place is among the people of this city, whatever the board behind it spans.
    gamifDrawerCity.textContent = lbCityTitle(host, city);
    modal.open();
    return card.reload();
  }

  return { openGamifDrawer, closeGamifDrawer: modal.close };
}
