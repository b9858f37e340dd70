// The live blocks under the day's checks. Each has its own read, and hides without a word when that fails.
import type { PortalChallenge, PortalEarningsLive } from "../../../contracts/portal-today";
import type { Reply } from "../../../contracts/reply";
import { defineEntry } from "../../../lib/define-entry";
import { findElements } from "../../../lib/dom/elements";
import { gamifReduceMotion } from "../../../lib/dom/less-motion";
import { patch } from "../../../lib/dom/patch";
import { createRead, type Read } from "../../../lib/screen/read";
import { cabinetHost, myUrl } from "../cabinet";
import { ownPay, parseEarnings, showBlock } from "../figures";
import { askGame } from "../game-feedback";
import { animateMoney, restartMark } from "../motion";
import {
  arenaHtml,
  challengesHtml,
  holdsRecord,
  leaderHtml,
  monthHtml,
  planHtml,
  rankProgressHtml,
  rateHtml,
  recordHtml,
} from "./markup";
import { parseArena, parseChallenges, parseLeader, parsePayslip } from "./replies";

/**
 * The part of a read that does not depend on its data, so that renew can take the earnings and the
 * other blocks alike.
 */
type Renewable = Pick<Read<unknown>, "status" | "reload" | "refresh">;

export default defineEntry({
  offersQuietly: ["loadCheckExtras", "refreshCheckExtras"],
  mount(appHost) {
    const host = cabinetHost(appHost);
    const blocks = findElements({
      earnLiveCard: "element",
      earnLiveAmount: "element",
      earnLiveRate: "element",
      earnRecordWrap: "element",
      earnPlanWrap: "element",
      rankProgressBar: "element",
      monthEarnChip: "element",
      leaderMeCard: "element",
      challengesWrap: "element",
      arenaWrap: "element",
    });
    /** Only a write is celebrated: what a plain read sees first is never celebrated later. */
    let isAnimated = false;
    // What was painted last. It gives the sum that the money animation starts from, tells whether
    // the record is new, and shows refreshCheckExtras whether anything was painted.
    let shownEarnings: PortalEarningsLive | undefined;
    let shownChallenges: readonly PortalChallenge[] = [];

    // The element may be null, as renderChallenges looks it up in the page. The mark and the
    // confetti come together or not at all.
    function celebrate(element: HTMLElement | null, mark: string): void {
      if (!element || !isAnimated) return;
      restartMark(element, mark);
      askGame((game) => game.confetti?.());
    }

    function renderEarningsLive(live: PortalEarningsLive): void {
      blocks.earnLiveCard.hidden = false;
      // At the first paint nothing has been shown yet, so the sum starts from itself and has
      // nowhere to climb.
      animateMoney(blocks.earnLiveAmount, ownPay(shownEarnings ?? live), ownPay(live), isAnimated);
      patch(blocks.earnLiveRate, rateHtml(live));
      showBlock(blocks.earnRecordWrap, recordHtml(live));
      showBlock(blocks.earnPlanWrap, planHtml(live));
      showBlock(blocks.rankProgressBar, rankProgressHtml(live));
      blocks.earnRecordWrap.classList.toggle("is-record", holdsRecord(live));
      // A record is celebrated when it appears, not at each later paint while it still holds.
      if (holdsRecord(live) && !(shownEarnings && holdsRecord(shownEarnings)))
        celebrate(blocks.earnRecordWrap, "flash");
      // This must stay last. Set earlier, the animation would start at its own end and no record
      // would look new.
      shownEarnings = live;
    }

    function renderChallenges(challenges: readonly PortalChallenge[]): void {
      showBlock(blocks.challengesWrap, challengesHtml(challenges));
      for (const { key, done } of challenges) {
        // Passes over what is not done and what was done at the last paint. The keys tie the two
        // lists together, so a changed order celebrates nothing twice.
        if (!done || shownChallenges.some((before) => before.key === key && before.done)) continue;
        // The key comes from the reply and may hold quotes or backslashes, which would break the
        // selector without CSS.escape.
        celebrate(blocks.challengesWrap.querySelector(`[data-chkey="${CSS.escape(key)}"]`), "just-done");
      }
      shownChallenges = challenges;
    }

    function blockRead<Data>(
      block: HTMLElement,
      url: () => string,
      parse: (reply: Reply) => Data,
      render: (data: Data) => void,
    ) {
      return createRead(host, {
        url,
        parse,
        // Without data nothing is rendered, and what stands there stays.
        paint: (data) => data && render(data),
        // A live refresh that fails leaves what stands there.
        onStatus: ({ failure }) => failure && failure.mode !== "quiet" && block.toggleAttribute("hidden", true),
        failure: "Не удалось загрузить",
      });
    }

    const { earnLiveCard, leaderMeCard, challengesWrap, arenaWrap, monthEarnChip } = blocks;
    // The first seven characters of the business date are the month: "2026-08-03" gives "2026-08".
    // It is a function, so the month is worked out when the address is needed and not at mount.
    const payslipUrl = () => myUrl("/api/my/payslip", { month: host.city.businessDate().slice(0, 7) });
    // Kept apart from the others because refreshCheckExtras asks it first and lets its answer
    // decide about them.
    const earnings = blockRead(earnLiveCard, () => myUrl("/api/my/earnings-live"), parseEarnings, renderEarningsLive);
    const others = [
      blockRead(
        leaderMeCard,
        () => myUrl("/api/my/leaderboard-live"),
        parseLeader,
        (leader) => showBlock(leaderMeCard, leaderHtml(leader)),
      ),
      blockRead(challengesWrap, () => myUrl("/api/my/challenges"), parseChallenges, renderChallenges),
      blockRead(
        arenaWrap,
        () => myUrl("/api/my/arena", { limit: "20" }),
        parseArena,
        (items) => showBlock(arenaWrap, arenaHtml(items)),
      ),
      blockRead(monthEarnChip, payslipUrl, parsePayslip, (payslip) => showBlock(monthEarnChip, monthHtml(payslip))),
    ];

    return {
      loadCheckExtras({ animate = false } = {}) {
        // Set before the reads start, since their painting looks at it. Somebody who asked for
        // less motion gets no celebration, even after a write.
        isAnimated = animate && !gamifReduceMotion();
        return Promise.all([earnings, ...others].map((read) => read.reload()));
      },
      /** The other blocks are asked only once the day's earnings have changed, or what is `settled`. */
      async refreshCheckExtras(context) {
        // A write's own reads are under way, and may have something to celebrate.
        if (earnings.status.loading) return;
        // Comes after the check for a running read: cleared before it, the flag would take the
        // celebration away from a write whose answers are still on their way.
        isAnimated = false;
        // Each paint of the earnings puts a new object into shownEarnings. The same object after
        // the wait means that nothing was painted, because the figures were the same or the read
        // failed, and the other blocks are then left alone.
        const before = shownEarnings;
        // A refresh paints nothing when the figures are those of before the failure that has hidden the block.
        const renew = ({ status, reload, refresh }: Renewable) =>
          status.failure?.mode === "load" ? reload() : refresh(context);
        await renew(earnings);
        if (shownEarnings !== before) await Promise.all(others.map(renew));
      },
    };
  },
});
