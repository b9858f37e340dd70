// What several of the actions are made of.
import type { World } from "../../../server/ground/world";
import type { Facts } from "../ledger";
import type { Person } from "../person";

export type Action = (me: Person, world: World) => Promise<void>;

/** Into a field that saves itself. Whoever notices a slip types anew while the first sum is still on its way. */
export async function typeSum(
  me: Person,
  field: string,
  draw: () => number,
  meant: (sum: number) => Facts,
  toldAt: string,
) {
  for (let isAgain = false, isSlip = true; isSlip; isAgain = true) {
    const sum = draw();
    await me.type(field, sum);
    // Whose page was loaded anew has to leave it.
    if (isAgain) me.takeBack();
    isSlip = me.chance(0.3);
    me.means(() => meant(sum), toldAt);
    await me.key(me.pick(["Tab", "Enter"]));
  }
}

const lastTouched = new WeakMap<Person, Map<string, string>>();

/** Half of the time the one of last time: people correct what they have just done. */
export async function anyOrSame(me: Person, selector: string, mark: string): Promise<{ row: string; id: string }> {
  const touched = lastTouched.get(me) ?? new Map<string, string>();
  lastTouched.set(me, touched);
  const any = await me.any(selector, mark);
  const id = touched.get(selector) ?? "";
  const row = `${selector}[${mark}="${id}"]`;
  const found = me.chance(0.5) && (await me.seen(row).isVisible()) ? { row, id } : any;
  touched.set(selector, found.id);
  return found;
}

/** Several times in a row, and what was done goes out only later. */
export const inATunnel =
  (action: Action): Action =>
  async (me, world) => {
    const network = me.page.context();
    await network.setOffline(true);
    try {
      for (let times = me.pick([1, 2, 3]); times > 0; times--) {
        await action(me, world);
        await me.pause(500, 3000);
        await me.clear();
      }
      await me.pause(2000, 10_000);
    } finally {
      await network.setOffline(false);
    }
  };
