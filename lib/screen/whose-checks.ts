// Another name is typed over a shift that holds checks. They would leave the first person's phone and pay the second one, and
// whether they are his, or he works a shift of his own, only the one who types the name can say.
import type { Host } from "../../contracts/host";
import { nameKey } from "../domain/checks";

interface Person {
  id: string;
  name: string;
}

/** A name without a card may only be completed by the new one. */
export function isSomebodyElse(former: Person, next: Person): boolean {
  return former.id ? former.id !== next.id : !nameKey(next.name).startsWith(nameKey(former.name));
}

interface Handover {
  from: string;
  to: string;
  /** What the checks come to, with its currency. */
  sum: string;
}

/** "apart": the new person gets a shift of their own. Nothing when the question is closed without an answer. */
export async function askWhoseChecks(
  { confirm }: Pick<Host, "confirm">,
  { from, to, sum }: Handover,
): Promise<"over" | "apart" | undefined> {
  let isApart = false;
  const goOver = await confirm(`Чеки на ${sum} перейдут другому фотографу?\n${from} → ${to}`, {
    okLabel: "Да, перейдут",
    cancelLabel: "Нет, добавить выход",
    declined() {
      isApart = true;
    },
  });
  if (goOver) return "over";
  return isApart ? "apart" : undefined;
}
