// Whose a task is: that of an employee's card, or of somebody who runs a city and has no card in any team.

import type { Account, World } from "../ground/world";
import { cardOf } from "../team/cards";

export function holderIdOf({ employeeId, id }: Pick<Account, "employeeId" | "id">): string {
  return employeeId || `account-${id}`;
}

export function accountWithoutCard({ accounts }: World, holderId: string): Account | undefined {
  return accounts.find((account) => !account.employeeId && holderIdOf(account) === holderId);
}

export function personOf(world: World, holderId: string) {
  const name = cardOf(world, holderId)?.employee.fullName ?? accountWithoutCard(world, holderId)?.fullName;
  return name === undefined ? null : { id: holderId, name };
}
