/**
 * Quick marks on a candidate's card. A recruiter marks Oleg as "no answer" and a second later as "call back". The server refuses a
 * write that names an outdated card, as if a colleague had changed it. So the second mark waits for the first one, and names
 * the card as that has left it.
 */
import type { HiringCard, HiringEntity } from "../../../contracts/hiring";
import type { Host } from "../../../contracts/host";
import { globals } from "../../../lib/globals";
import { endingOf } from "../../../lib/screen/answer";
import { tellDone } from "../../../lib/screen/ending";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { askBeforeUnload } from "../../../lib/screen/unload";

interface Mark {
  sending: Promise<Outcome>;
  /** False if it was refused: a colleague has changed the card, and this person has not seen that yet. */
  taken: Promise<boolean>;
}

async function wasTaken(host: Host, outcome: Outcome): Promise<boolean> {
  const ending = outcome.kind === "queued" ? await endingOf(host, outcome.key) : undefined;
  return !isFailed(outcome) && ending?.state !== "refused";
}

/** `held` finds the card as the list shows it now. */
export function createMarks<Card extends HiringCard>(
  host: Host,
  entity: HiringEntity,
  held: (id: string) => Card | undefined,
) {
  /** By the card's id, its newest mark until the server has answered. */
  const underWay = new Map<string, Mark>();
  /** How many marks exist in this page only: a reload would lose them, though they show as chosen. */
  let unsent = 0;
  askBeforeUnload(host, () => unsent > 0);

  /**
   * The card as one's own mark that is under way leaves it; nothing where there is none, or it was refused. Whoever begins
   * something else about the card asks at once, and stands on that: one's own change is no colleague's.
   */
  async function left(id: string): Promise<Card | undefined> {
    return (await underWay.get(id)?.taken) ? held(id) : undefined;
  }

  /** `done` is the message for a mark that was saved. Of several marks on one card only the newest shows it. */
  function mark(seen: Card, fields: object, done: string, write: (card: Card) => Promise<Outcome>): Mark {
    const { id } = seen;
    const [before, earlier] = [underWay.get(id), left(id)];
    let isNoted = false;

    async function send(): Promise<Outcome> {
      await before?.sending;
      // If the first mark waits on the device for a network, this one is stored with it and follows it, even without this page.
      // If the device's storage fails, it is sent like any other write.
      const offline = await globals.hiringOffline?.();
      const key = await offline?.noteNextMark(entity, id, { ...fields }).catch(() => undefined);
      isNoted = key !== undefined;
      if (key) return { kind: "queued", key };
      return write((await earlier) ?? seen);
    }

    async function end(): Promise<boolean> {
      const outcome = await sending;
      // The mark that it was to follow was refused, so this one has never been sent. Sent now, it gets an answer of its own.
      const isOvertaken = isNoted && (await before?.taken) === false;
      return wasTaken(host, isOvertaken ? await write(seen) : outcome);
    }

    unsent += 1;
    const sending = send().finally(() => (unsent -= 1));
    const own = { sending, taken: end() };
    underWay.set(id, own);
    void own.taken.then(async (isTaken) => {
      if (underWay.get(id) !== own) return;
      underWay.delete(id);
      const outcome = await sending;
      if (isTaken && "key" in outcome) tellDone(host, outcome.key, done);
    });
    return own;
  }

  return { mark, left };
}
