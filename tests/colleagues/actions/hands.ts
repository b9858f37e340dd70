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
