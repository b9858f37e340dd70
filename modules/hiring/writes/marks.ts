// One's own marks on a card, each on what the last one has left: whoever corrects a mark at once is no colleague of their own.
import type { HiringCard, HiringEntity } from "../../../contracts/hiring";
import type { Host } from "../../../contracts/host";
import { globals } from "../../../lib/globals";
import { endingOf } from "../../../lib/screen/answer";
import { tellDone } from "../../../lib/screen/ending";
import { isFailed, type Outcome } from "../../../lib/screen/outcome";
import { askBeforeUnload } from "../../../lib/screen/unload";

interface Mark {
  sending: Promise<Outcome>;
  /** False where it was refused: a colleague has changed the record, and nobody here has seen that yet. */
  taken: Promise<boolean>;
}

async function wasTaken(host: Host, outcome: Outcome): Promise<boolean> {
  const ending = outcome.kind === "queued" ? await endingOf(host, outcome.key) : undefined;
  return !isFailed(outcome) && ending?.state !== "refused";
}

/** `held` finds a card as the list has it by now. */
export function createMarks<Card extends HiringCard>(
  host: Host,
  entity: HiringEntity,
  held: (id: string) => Card | undefined,
) {
  /** By card, the last one that is on its way. */
  const underWay = new Map<string, Mark>();
  /** Neither on the device nor on the server, though the page shows them as chosen. */
  let unsent = 0;
  askBeforeUnload(host, () => unsent > 0);

  /** `done` is told of the last one alone: of two marks the earlier may be answered later. */
  return function mark(seen: Card, fields: object, done: string, write: (card: Card) => Promise<Outcome>): Mark {
    const { id } = seen;
    const before = underWay.get(id);
    let isNoted = false;

    async function send(): Promise<Outcome> {
      await before?.sending;
      // Behind one that waits it is on the device at once, and not in this page alone.
      // Where the device cannot be read it is a write like any other, or one failure would refuse all later marks of the card.
      const offline = await globals.hiringOffline?.();
      const key = await offline?.noteNextMark(entity, id, { ...fields }).catch(() => undefined);
      isNoted = key !== undefined;
      if (key) return { kind: "queued", key };
      return write(((await before?.taken) && held(id)) || seen);
    }

    async function end(): Promise<boolean> {
      const outcome = await sending;
      // What it stood on was refused, and so is this.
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
  };
}
