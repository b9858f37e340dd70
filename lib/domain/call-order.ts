/**
 * Whom to call first: whoever was promised the earliest call, and so the overdue ones. Those without a time follow as they
 * are listed. `promised` answers "YYYY-MM-DD HH:MM".
 */
export function inCallOrder<Lead>(leads: readonly Lead[], promised: (lead: Lead) => string | null): Lead[] {
  const keyOf = (lead: Lead) => promised(lead) || "9999";
  return leads.toSorted((one, other) => Number(keyOf(one) > keyOf(other)) - Number(keyOf(one) < keyOf(other)));
}
